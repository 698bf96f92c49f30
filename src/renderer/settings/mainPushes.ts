import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { SettingsState, StoredKey } from "./settingsState.ts";
import { tellMain } from "./settingsStore.ts";

/** One failing step leaves the window's own values in force, and the next step runs. */
export async function guarded(failure: string, step: () => unknown): Promise<void> {
	try {
		const answer = await step();
		if (answer instanceof Object && "success" in answer && answer.success === false) {
			throw new Error("error" in answer ? String(answer.error) : "Refused");
		}
	} catch (error) {
		logger.warn(failure, { error: errorMessage(error) }, "settings");
	}
}

interface Push {
	keys: readonly StoredKey[];
	push: (state: SettingsState) => unknown;
	failure: string;
}
export const pick = <K extends keyof SettingsState>(state: SettingsState, keys: readonly K[]) =>
	Object.fromEntries(keys.map((key) => [key, state[key]])) as Pick<SettingsState, K>;
const NOTIFICATIONS = [
	"notificationsEnabled",
	"notifyMeetingDetection",
	"notifyCalendarReminders",
	"notifyUpdates",
	"notifyBrewComplete",
	"notifyRecordingStarted",
	"speakRecordingNotice",
] as const;
const SILERO = ["dictationSileroEnabled", "noteRecordingSileroEnabled", "meetingSileroEnabled"] as const;

/** Where the window's copy wins: each is sent at the start, and after a restore that changed one of its keys. */
export const PUSHES: readonly Push[] = [
	{
		keys: ["meetingProcessDetection", "meetingAudioDetection"],
		push: (state) =>
			bridge.meetingDetectionSetPreferences({
				processDetection: state.meetingProcessDetection,
				audioDetection: state.meetingAudioDetection,
			}),
		failure: "Failed to sync meeting detection preferences on startup",
	},
	{
		keys: ["audioRetentionDays"],
		push: (state) => bridge.syncAudioRetention(state.audioRetentionDays),
		failure: "Failed to sync audio retention on startup",
	},
	{
		keys: ["liveTranscriptIntervalSeconds"],
		push: (state) => bridge.syncLiveTranscriptInterval(state.liveTranscriptIntervalSeconds),
		failure: "Failed to sync live transcript interval on startup",
	},
	{
		keys: NOTIFICATIONS,
		push: (state) => bridge.syncNotificationPreferences(pick(state, NOTIFICATIONS)),
		failure: "Failed to sync notification preferences on startup",
	},
	{
		keys: ["gcalPrimaryOnly"],
		push: (state) => bridge.gcalSetPrimaryOnly(state.gcalPrimaryOnly),
		failure: "Failed to sync gcal primary-only on startup",
	},
	{
		keys: ["speakerDiarizationEnabled"],
		push: (state) => bridge.setSpeakerDiarizationEnabled(state.speakerDiarizationEnabled),
		failure: "Failed to sync speaker diarization preference on startup",
	},
	{
		keys: [
			...SILERO,
			"whisperVadThreshold",
			"whisperVadMinSpeechDurationMs",
			"whisperVadMinSilenceDurationMs",
			"whisperVadMaxSpeechDurationS",
			"whisperVadSpeechPadMs",
			"whisperVadSamplesOverlap",
		],
		push: (state) =>
			bridge.setWhisperVadConfig({
				...pick(state, SILERO),
				threshold: state.whisperVadThreshold,
				minSpeechDurationMs: state.whisperVadMinSpeechDurationMs,
				minSilenceDurationMs: state.whisperVadMinSilenceDurationMs,
				maxSpeechDurationS: state.whisperVadMaxSpeechDurationS,
				speechPadMs: state.whisperVadSpeechPadMs,
				samplesOverlap: state.whisperVadSamplesOverlap,
			}),
		failure: "Failed to sync whisper VAD config on startup",
	},
	{
		keys: ["removeTranscriptionLoops"],
		push: (state) => bridge.setSttQualityConfig(pick(state, ["removeTranscriptionLoops"])),
		failure: "Failed to sync whisper VAD config on startup",
	},
];

/** Tells the main process of settings that were restored: by group where it takes them together. */
export function pushChanged(changed: readonly StoredKey[], state: SettingsState): void {
	const grouped = new Set<StoredKey>();
	for (const { keys, push, failure } of PUSHES) {
		for (const key of keys) grouped.add(key);
		if (keys.some((key) => changed.includes(key))) void guarded(failure, () => push(state));
	}
	for (const key of changed) if (!grouped.has(key)) tellMain(key, state);
}
