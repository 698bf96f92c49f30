import { getCachedCapabilities } from "#renderer/app/platform.ts";
import type { SettingsValues } from "#renderer/settings/settingsState.ts";
import { canSpeakerDictationLabel } from "#utils/dictation/speakerDictationSupport.ts";

/** Nothing records the computer's own sound beside a dictation yet: words reach their note without speakers. */
const IS_SPEAKER_CAPTURE_BUILT: boolean = false;

/** Whether a dictation tells speakers apart. */
export function shouldUseSpeakerDictation(
	settings: Pick<
		SettingsValues,
		"speakerDiarizationEnabled" | "dictationDestination" | "dictationTargetNoteId"
	>,
): boolean {
	if (!IS_SPEAKER_CAPTURE_BUILT || !settings.speakerDiarizationEnabled) return false;
	if (settings.dictationDestination !== "note" || settings.dictationTargetNoteId === null) return false;
	return canSpeakerDictationLabel(getCachedCapabilities().audio.systemAudioStrategy);
}
