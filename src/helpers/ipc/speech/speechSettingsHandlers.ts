/*
 * Reads and changes the settings for Whisper's voice detection and for transcription quality; both
 * setters answer with the configuration that `speechSettings` returns after the update, so a
 * window can show that instead of what it sent.
 */
import type { engines } from "#bridge/contract/engines.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { SpeechSettings } from "#helpers/speech/speechSettings.ts";

const done = { success: true } as const;

export const speechSettingsHandlers = ({ speechSettings }: { speechSettings: SpeechSettings }) =>
	({
		getWhisperVadConfig: () => ({ ...done, config: speechSettings.getWhisperVadSettings() }),
		setWhisperVadConfig: (update) => ({ ...done, config: speechSettings.setWhisperVadSettings(update) }),
		getSttQualityConfig: () => ({ ...done, config: speechSettings.getSttQualitySettings() }),
		setSttQualityConfig: (update) => ({ ...done, config: speechSettings.setSttQualitySettings(update) }),
	}) satisfies Partial<HandlersOf<typeof engines>>;
