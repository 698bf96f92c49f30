/*
 * Leads through the first run, one step at a time: sign-in, model set-up, permissions and
 * activation. The index of the step lives in local storage, and the steps change it only through
 * the callbacks they are given, so the order is decided here alone. While the flow is mounted the
 * main process is told that onboarding is active. The last step clears the stored index and hands
 * over to the caller.
 */
import "./onboarding.css";
import { Boxes, Keyboard, Shield } from "lucide-react";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import {
	FIRST_STEP,
	ONBOARDING_STEPS,
	readOnboardingStep,
	STEP_KEY,
} from "#renderer/account/onboardingState.ts";
import { useAuth } from "#renderer/account/useAuth.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { languageModelSkip } from "#renderer/catalogue/modelGate.ts";
import { takeUpPresetInstall } from "#renderer/catalogue/presetInstall.ts";
import { ACCESSIBILITY_SKIPPED_KEY, isAccessibilitySkipped } from "#renderer/dictation/permissionRules.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { AlertDialog } from "#renderer/ui/Dialog.tsx";
import { Stepper } from "#renderer/ui/Frames.tsx";
import { Tooltips } from "#renderer/ui/Tooltip.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { useLocalStorage } from "#renderer/ui/useLocalStorage.ts";
import { ForcedUpdateGate } from "#renderer/updates/ForcedUpdateGate.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { ActivationStep } from "./ActivationStep.tsx";
import { ModelSetupFlow } from "./modelSetup/ModelSetupFlow.tsx";
import { OnboardingTitleBar } from "./OnboardingTitleBar.tsx";
import { PermissionsStep } from "./PermissionsStep.tsx";
import { usePermissions } from "./permissions/usePermissions.ts";
import { SignInStep } from "./SignInStep.tsx";

/**
 * The sign-in step has no icon because the stepper leaves it out. That is also why the stepper's
 * position is one less than the index: 2 is shown as 1.
 */
const ICONS = { setup: Boxes, permissions: Shield, activation: Keyboard };

interface OnboardingFlowProps {
	/** Everything is stored; the control panel can take the window. */
	onComplete: () => void;
}
/** The first run. Its step is stored, so that it goes on where it was left. */
export default function OnboardingFlow({ onComplete }: OnboardingFlowProps) {
	const { t } = useTranslation();
	const { isSignedIn } = useAuth();
	const { alertDialog, showAlertDialog, hideAlertDialog } = useDialogs();
	const permissions = usePermissions(showAlertDialog);
	const [index, setIndex, forgetIndex] = useLocalStorage(STEP_KEY, FIRST_STEP, {
		serialize: String,
		deserialize: readOnboardingStep,
	});
	const step = ONBOARDING_STEPS[index];
	// Does not check the bounds, so a step may offer only directions that exist. Sign-in has no
	// way back, and activation ends the flow instead of going forward.
	const go = (by: 1 | -1) => {
		setIndex(index + by);
		// Computes the target again, since `index` still holds the old step in this call. The
		// overlay is wanted on activation, where dictation is tried.
		if (ONBOARDING_STEPS[index + by] === "activation")
			inBackground(logger, "Showing the overlay", bridge.showDictationPanel());
	};
	// The stored step is removed before the handover, so that a later first run does not resume at
	// the end of this one.
	const end = () => {
		forgetIndex();
		onComplete();
	};
	useEffect(() => {
		takeUpPresetInstall();
		const tell = (isActive: boolean) =>
			inBackground(logger, "Telling of the first run", bridge.syncOnboardingState(isActive));
		tell(true);
		// Runs on unmount, so the main process hears of the end whichever way the flow is left.
		return () => tell(false);
	}, []);

	const hasAccessibility = permissions.accessibilityPermissionGranted;
	// Access granted after the user had skipped it makes the stored skip untrue, so it is taken
	// back. It is written only if it was set.
	useEffect(() => {
		if (hasAccessibility && isAccessibilitySkipped())
			localStorage.setItem(ACCESSIBILITY_SKIPPED_KEY, "false");
	}, [hasAccessibility]);

	/** Whoever is signed in would come straight back, or past the set-up once the account has their settings. */
	const hasSignIn = index > FIRST_STEP && !isSignedIn;
	// Shared by permissions and activation. The set-up gets `onExit` instead, and only if there is
	// a sign-in to return to.
	const back = <Button onClick={() => go(-1)}>{t("common.back")}</Button>;
	return (
		<Tooltips>
			<div className="welcome">
				<OnboardingTitleBar hasSupport={isSignedIn} />
				{step !== "login" && (
					<Stepper
						label={t("onboarding.steps.welcome")}
						steps={(["setup", "permissions", "activation"] as const).map((name) => ({
							title: t(`onboarding.steps.${name}`),
							icon: ICONS[name],
						}))}
						current={index - 1}
					/>
				)}
				{step === "login" && <SignInStep onSignedIn={() => go(1)} onRestored={onComplete} />}
				{step === "setup" && (
					<ModelSetupFlow
						role="both"
						source="onboarding"
						onResult={({ skipped }) => {
							// Stored before moving on, so that the choice to do without a language
							// model is known to the steps after this one.
							if (skipped) languageModelSkip.set(true);
							go(1);
						}}
						onExit={hasSignIn ? () => go(-1) : undefined}
					/>
				)}
				{step === "permissions" && (
					<PermissionsStep permissions={permissions} back={back} onNext={() => go(1)} />
				)}
				{step === "activation" && <ActivationStep back={back} isSignedIn={isSignedIn} onFinished={end} />}
			</div>
			<AlertDialog {...alertDialog} onClose={hideAlertDialog} />
			<ForcedUpdateGate />
		</Tooltips>
	);
}
