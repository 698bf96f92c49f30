import { getCachedCapabilities } from "#renderer/app/platform.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";

/** Nothing records the computer's own sound beside a dictation yet: words reach their note without speakers. */
const IS_SPEAKER_CAPTURE_BUILT: boolean = false;

/** Whether a dictation tells speakers apart. Only where the main process can start that capture by itself. */
export function shouldUseSpeakerDictation(
	settings: Pick<
		SettingsValues,
		"speakerDiarizationEnabled" | "dictationDestination" | "dictationTargetNoteId"
	>,
): boolean {
	if (!IS_SPEAKER_CAPTURE_BUILT || !settings.speakerDiarizationEnabled) return false;
	if (settings.dictationDestination !== "note" || settings.dictationTargetNoteId === null) return false;
	return ["native", "portal-helper"].includes(getCachedCapabilities().audio.systemAudioStrategy);
}
