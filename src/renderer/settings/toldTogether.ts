import type { AppBridge } from "#bridge/appBridge.ts";
import type { NotificationPreferences } from "#types/notices.ts";
import type { MicrophoneChoice } from "#types/settings.ts";
import type { WhisperVadConfig, WhisperVadSettings } from "#types/speech.ts";
import type { KeptSettings } from "#utils/settings/keptSettings.ts";

/** Options for the rows of settings that the main process takes as one record, whichever of them has changed. */
const together = <Group extends object>(
	failure: string,
	tell: (bridge: AppBridge, group: Group) => unknown,
) => ({
	isToldAtStart: true as const,
	failure,
	tellMain: (bridge: AppBridge, _value: unknown, group: Group) => tell(bridge, group),
});

/** What the main process only has to know, from its next start on without any window. */
export const kept = together<KeptSettings>("Failed to sync kept settings", (bridge, settings) =>
	bridge.syncKeptSettings(settings),
);

export const notifications = together<NotificationPreferences>(
	"Failed to sync notification preferences",
	(bridge, preferences) => bridge.syncNotificationPreferences(preferences),
);

export const microphone = {
	...together<MicrophoneChoice>("Failed to sync the microphone", (bridge, choice) =>
		bridge.notifyMicDeviceChanged(choice),
	),
	/** Other windows hear of it, and what this one knows at its start is no change. */
	isToldAtStart: undefined,
};

type MeetingDetection = Record<"meetingProcessDetection" | "meetingAudioDetection", boolean>;
export const meetingDetection = together<MeetingDetection>(
	"Failed to sync meeting detection preferences",
	(bridge, { meetingProcessDetection: processDetection, meetingAudioDetection: audioDetection }) =>
		bridge.meetingDetectionSetPreferences({ processDetection, audioDetection }),
);

type VoiceActivity = Omit<WhisperVadSettings, keyof WhisperVadConfig> &
	Record<`whisperVad${Capitalize<keyof WhisperVadConfig>}`, number>;
export const voiceActivity = together<VoiceActivity>("Failed to sync whisper VAD config", (bridge, group) => {
	const {
		whisperVadThreshold: threshold,
		whisperVadMinSpeechDurationMs: minSpeechDurationMs,
		whisperVadMinSilenceDurationMs: minSilenceDurationMs,
		whisperVadMaxSpeechDurationS: maxSpeechDurationS,
		whisperVadSpeechPadMs: speechPadMs,
		whisperVadSamplesOverlap: samplesOverlap,
		...places
	} = group;
	const numbers = { threshold, minSpeechDurationMs, minSilenceDurationMs, maxSpeechDurationS };
	return bridge.setWhisperVadConfig({ ...places, ...numbers, speechPadMs, samplesOverlap });
});
