/*
 * Shows the last step of the first run, where the user picks a language, a hotkey and a way to
 * activate dictation, and tries them in a text field. The choices go through the settings hooks as
 * they are made, so the closing button only passes the hotkey and the sign-in state to
 * `finishOnboarding`. Its answer steers what follows: nothing in the way ends the flow, a cloud
 * problem opens a dialog with two ways to go on, and any other obstacle opens an alert and leaves
 * the user here. The hotkey takes a detour, as it must be registered before it is set.
 */
import type { ParseKeys } from "i18next";
import { Check } from "lucide-react";
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { usePlatformCapabilities } from "#renderer/app/platform.ts";
import { assignSpeech } from "#renderer/catalogue/assignSpeech.ts";
import { useSpeechReadiness } from "#renderer/catalogue/useSpeechReadiness.ts";
import { useDictationCaptureInFlight } from "#renderer/dictation/dictationCaptureStore.ts";
import { ActivationModeSelector } from "#renderer/hotkeys/ActivationModeSelector.tsx";
import { formatHotkeyLabel, getDefaultHotkey } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { HotkeyInput } from "#renderer/hotkeys/HotkeyInput.tsx";
import { LinuxPushToTalkSetup } from "#renderer/hotkeys/LinuxPushToTalkSetup.tsx";
import { Refusal } from "#renderer/hotkeys/Refusal.tsx";
import { useHoldToTalk } from "#renderer/hotkeys/useHoldToTalk.ts";
import { useHotkey } from "#renderer/hotkeys/useHotkey.ts";
import { useHotkeyRefusal } from "#renderer/hotkeys/useHotkeyRefusal.ts";
import { useHotkeyRegistration } from "#renderer/hotkeys/useHotkeyRegistration.ts";
import { useSettings } from "#renderer/settings/SettingsProvider.tsx";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { AlertDialog, Dialog } from "#renderer/ui/Dialog.tsx";
import { Field } from "#renderer/ui/Field.tsx";
import { WizardFrame } from "#renderer/ui/Frames.tsx";
import { LanguageSelector } from "#renderer/ui/LanguageSelector.tsx";
import { SettingRow } from "#renderer/ui/Rows.tsx";
import { Textarea } from "#renderer/ui/Textarea.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import { isGlobeLikeHotkey } from "#utils/hotkeys/hotkeyForms.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { joinSentences } from "#utils/lib/joinSentences.ts";
import { whoHearsHere } from "#utils/speech/whoHears.ts";
import { finishOnboarding } from "./finishOnboarding.ts";
import { OnboardingDownloadNotice } from "./OnboardingDownloadNotice.tsx";

interface ActivationStepProps {
	back: ReactNode;
	isSignedIn: boolean;
	/**
	 * Called when nothing stands in the way, and by either button of the cloud dialog. Closing
	 * that dialog otherwise does not call it, and the step stays open.
	 */
	onFinished: () => void;
}
/** How one dictates, and a place to try it. */
export function ActivationStep({ back, isSignedIn, onFinished }: ActivationStepProps) {
	const { t } = useTranslation();
	const { hotkey } = useHotkey();
	const { alertDialog, showAlertDialog, hideAlertDialog } = useDialogs();
	const [isBusy, setIsBusy] = useState(false);
	// Holds a translation key and not a text, so the cause is translated when it is drawn. Null
	// also means that the dialog is closed.
	const [cloudProblem, setCloudProblem] = useState<ParseKeys | null>(null);
	const finish = async () => {
		// The button shows that it is busy until the answer is there, and is released before a
		// dialog can open, so that the user can try again from this step.
		setIsBusy(true);
		const obstacle = await finishOnboarding(hotkey, isSignedIn);
		setIsBusy(false);
		if (!obstacle) onFinished();
		else if (obstacle.kind === "cloud") setCloudProblem(obstacle.cause);
		else
			showAlertDialog({
				title: t("onboarding.hotkey.couldNotRegisterTitle"),
				description: obstacle.message || t("onboarding.hotkey.couldNotRegisterDescription"),
			});
	};
	return (
		<WizardFrame
			title={t("onboarding.activation.title")}
			description={t("onboarding.activation.description")}
			notice={<OnboardingDownloadNotice />}
			back={back}
			next={
				<Button
					look="primary"
					icon={Check}
					isBusy={isBusy}
					disabled={!hotkey.trim()}
					onClick={() => void finish()}
				>
					{t("onboarding.openStudio")}
				</Button>
			}
		>
			<Choices />
			<AlertDialog {...alertDialog} onClose={hideAlertDialog} />
			<Dialog
				isOpen={cloudProblem !== null}
				onClose={() => setCloudProblem(null)}
				title={t("onboarding.connectivity.title")}
				description={cloudProblem && t("onboarding.connectivity.body", { cause: t(cloudProblem) })}
				footer={
					<>
						<Button onClick={onFinished}>{t("onboarding.connectivity.continue")}</Button>
						<Button
							look="primary"
							onClick={() => {
								// Comes before the end of the flow, so that speech is already
								// assigned when the next view takes over. The settings are read at
								// the click, not when the dialog was drawn. The other button goes
								// on without touching the assignment.
								assignSpeech(whoHearsHere(getSettings()));
								onFinished();
							}}
						>
							{t("onboarding.connectivity.useLocal")}
						</Button>
					</>
				}
			/>
		</WizardFrame>
	);
}

/**
 * The mode chosen here and the platform decide together which rows appear and what the hint of the
 * test field says.
 */
function Choices() {
	const { t } = useTranslation();
	const { platform, hotkeys } = usePlatformCapabilities().capabilities;
	const { preferredLanguage, setPreferredLanguage, activationMode, setActivationMode } = useSettings();
	// Used only for the Linux set-up row; the hint below goes by the mode and the platform.
	const canListen = useHoldToTalk();
	const { hotkey } = useHotkey();
	const isLinux = platform === "linux";
	// Outside Linux a native shortcut counts as tapped whatever mode is stored, and the row for
	// choosing the mode is hidden in just that case. So a stored hold mode with a native shortcut
	// gives the start and stop hint on macOS or Windows, but the hold hint on Linux.
	const isTapped = activationMode === "tap" || (hotkeys.isUsingNativeShortcut && !isLinux);
	return (
		<>
			<div className="panel">
				<SettingRow label={t("onboarding.transcription.preferredLanguage")}>
					<LanguageSelector value={preferredLanguage} onChange={setPreferredLanguage} />
				</SettingRow>
				<HotkeyRow />
				{(isLinux || !hotkeys.isUsingNativeShortcut) && (
					<SettingRow
						label={t("onboarding.activation.mode")}
						description={t(`onboarding.activation.${activationMode === "tap" ? "tap" : "hold"}Description`)}
					>
						<ActivationModeSelector variant="compact" value={activationMode} onChange={setActivationMode} />
					</SettingRow>
				)}
				<LinuxPushToTalkSetup isAvailable={canListen} />
			</div>
			<TryIt
				hint={t(`onboarding.activation.${isTapped ? "hotkeyToStartStop" : "holdHotkey"}`, {
					hotkey: formatHotkeyLabel(hotkey),
				})}
			/>
		</>
	);
}

/**
 * A key can be turned down twice: `validate` checks it against the rules for dictation, and the
 * registration can still fail afterwards. Only the second kind of refusal is kept in this state
 * and shown below the field.
 */
function HotkeyRow() {
	const { t } = useTranslation();
	const { hotkey, setHotkey } = useHotkey();
	const { refuse } = useHotkeyRefusal();
	const [refusal, setRefusal] = useState<string | null>(null);
	// The hotkey is set only after a successful registration. If that fails, the field goes on
	// showing the former one beside the refusal.
	const { registerHotkey, isRegistering } = useHotkeyRegistration({
		onSuccess: setHotkey,
		onError: setRefusal,
	});
	const { supportsGlobeKey } = usePlatformCapabilities().capabilities.hotkeys;
	// As an effect event it sees the current values without being a dependency, so the effect
	// below can run on mount alone.
	const takeDefault = useEffectEvent(async () => {
		const { dictationKey } = getSettings();
		// A key that is already there stays, unless it is a globe-like one that this system does
		// not support. A blank one, or one of spaces only, gets the default.
		if (dictationKey.trim() && (supportsGlobeKey || !isGlobeLikeHotkey(dictationKey))) return;
		// An empty answer from the main process also falls back to the default computed here,
		// which `??` would not do.
		await registerHotkey((await bridge.getEffectiveDefaultHotkey()) || getDefaultHotkey());
	});
	useEffect(() => inBackground(logger, "Registering the default hotkey", takeDefault()), []);
	return (
		<div className="setting grid! gap-2">
			{t("onboarding.activation.hotkey")}
			<div>
				<HotkeyInput
					variant="hero"
					value={hotkey}
					isForDictation
					disabled={isRegistering}
					validate={(wanted) => refuse("dictation", wanted)}
					onChange={(wanted) => {
						// Success only sets the hotkey, so an old refusal would remain under a key
						// that works if it were not cleared first.
						setRefusal(null);
						void registerHotkey(wanted);
					}}
				/>
				{refusal && <Refusal>{refusal}</Refusal>}
			</div>
		</div>
	);
}

/** An ordinary field: words arrive in it as in any other program. */
function TryIt({ hint }: { hint: string }) {
	const { t } = useTranslation();
	const box = useRef<HTMLTextAreaElement>(null);
	const isRecording = useDictationCaptureInFlight();
	// While speech is not ready, its title and description take the place of the field's hint.
	const waiting = useSpeechReadiness();
	useEffect(() => {
		// The effect also runs when a recording ends, and must not take the focus then.
		if (!isRecording) return;
		// Whoever presses the key without having clicked here means this field.
		if (!document.activeElement?.matches("input, textarea")) box.current?.focus();
		// "nearest" does not move a field that is fully visible. The scroll margin on the textarea
		// keeps a gap beneath it when it does move.
		box.current?.scrollIntoView({ block: "nearest" }); // in a low window half of it is hidden
	}, [isRecording]);
	return (
		<Field
			label={
				<span className="cluster">
					{t("onboarding.activation.test")}
					<span className="muted small font-normal">{hint}</span>
				</span>
			}
			hint={waiting && joinSentences(waiting.title, waiting.description)}
		>
			{(control) => (
				<Textarea
					{...control}
					ref={box}
					rows={2}
					className="scroll-mb-4"
					placeholder={t("onboarding.activation.textareaPlaceholder")}
				/>
			)}
		</Field>
	);
}
