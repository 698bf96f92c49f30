/*
 * Signs the user in, then tries to fetch the settings kept with the account. The end of the
 * sign-in starts `restore`, which swaps the form for a spinner and calls exactly one of the two
 * callbacks: `onSignedIn` when there is still something to set up, `onRestored` when there isn't.
 */
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { AuthenticationStep } from "#renderer/account/AuthenticationStep.tsx";
import { isOnboardingCompleted } from "#renderer/account/onboardingState.ts";
import { settingsSyncService } from "#renderer/account/settingsSyncService.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { Mark } from "#renderer/ui/Icon.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

interface SignInStepProps {
	onSignedIn: () => void;
	/** The account had the settings of another computer, or this one has kept them: there is nothing left to set up. */
	onRestored: () => void;
}
export function SignInStep({ onSignedIn, onRestored }: SignInStepProps) {
	const { t } = useTranslation();
	// Isn't set back to false, as both outcomes hand over to the parent.
	const [isSyncing, setIsSyncing] = useState(false);
	// A ref and not state: a second answer before the next render would still see the old state
	// and start another pull.
	const isAnswered = useRef(false);
	const restore = async () => {
		if (isAnswered.current) return;
		isAnswered.current = true;
		setIsSyncing(true);
		// A failed pull is logged and then counts as an account without settings, so being offline
		// can't strand the user on the spinner.
		const { pulled } = await settingsSyncService.pullForLogin().catch((error: unknown) => {
			logger.error("Failed to pull synced settings on login", { error: errorMessage(error) }, "onboarding");
			return { pulled: false };
		});
		// With nothing pulled, a new computer goes on to the set-up, but one where onboarding was
		// completed before is treated as restored.
		if (!pulled && !isOnboardingCompleted()) return onSignedIn();
		// Not awaited: the user goes on while the keys are being written.
		inBackground(logger, "Keeping the API keys", bridge.saveAllKeysToEnv());
		onRestored();
	};
	return (
		<main className="grid place-items-center p-6 pb-20">
			<section className="grid w-full max-w-96 justify-items-center gap-5 rounded-xl border border-border bg-surface px-8 py-9 text-center">
				{isSyncing ? (
					<div role="status" className="grid justify-items-center gap-1">
						<Spinner size="lg" className="mb-3 text-primary" />
						<b className="text-lg font-semibold">{t("onboarding.login.syncingTitle")}</b>
						<span className="muted small">{t("onboarding.login.syncingDescription")}</span>
					</div>
				) : (
					<>
						<Mark size={56} />
						<h1 className="font-page text-2xl font-semibold text-balance">{t("onboarding.login.title")}</h1>
						<AuthenticationStep showBranding={false} onAuthComplete={() => void restore()} />
					</>
				)}
			</section>
		</main>
	);
}
