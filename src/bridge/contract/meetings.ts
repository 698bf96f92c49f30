import { as, domain, event, pack, request, send, signal } from "#bridge/define.ts";
import type {
	BatchAudio,
	BatchOpenOptions,
	BatchSegment,
	BatchSessionFiles,
	BatchTranscribeOptions,
	ClosedBatchSession,
	MeetingDetectionPreferences,
	MeetingSegmentEvent,
	MeetingStartOptions,
	MeetingStreamingOptions,
	OneOnOneAttendee,
	RecordingTrouble,
	RunningRecording,
	SpeakerIdentified,
	SpeakerMerge,
} from "#types/meetings.ts";
import type { SystemAudioMode, SystemAudioStrategy } from "#types/platform.ts";
import type { Result } from "#types/result.ts";
import type { CaptureSource } from "#types/transcript.ts";

interface SystemAudioInForce {
	systemAudioMode: SystemAudioMode;
	systemAudioStrategy: SystemAudioStrategy;
}

export const meetings = domain({
	/** Of all windows. */
	getRunningRecordings: request("get-running-recordings", as<() => RunningRecording[]>()),
	onRunningRecordingsChanged: event("running-recordings-changed", as<RunningRecording[]>()),
	/** Its words follow. */
	stopRunningRecording: request("stop-running-recording", as<(id: number) => void>()),
	/** To the window that records. */
	onStopRecording: signal("stop-recording"),
	/** A conversation was cut off by a crash. Asking takes it: it is told once, however late a window can. Null without one. */
	takeInterruptedRecording: request(
		"take-interrupted-recording",
		as<() => { noteId: number | null } | null>(),
	),
	onRecordingInterrupted: signal("recording-interrupted"),
	/** For the overlay, since nobody looks at the window that records. Null once it is over. */
	tellRecordingTrouble: send("tell-recording-trouble", as<(trouble: RecordingTrouble | null) => void>()),
	onRecordingTrouble: event("recording-trouble", as<RecordingTrouble | null>()),

	meetingTranscriptionPrepare: request(
		"meeting-transcription-prepare",
		as<(options: MeetingStreamingOptions) => Result<{ alreadyPrepared?: true }>>(),
	),
	meetingTranscriptionStart: request(
		"meeting-transcription-start",
		as<
			(
				options: MeetingStartOptions,
			) => Result<SystemAudioInForce & { oneOnOneAttendee: OneOnOneAttendee | null }>
		>(),
	),
	/** 16-bit PCM, mono, 24000 samples a second. */
	meetingTranscriptionSend: send(
		"meeting-transcription-send",
		as<(buffer: Uint8Array, source: CaptureSource) => void>(),
	),
	meetingTranscriptionStop: request(
		"meeting-transcription-stop",
		as<() => Result<{ transcript: string; diarizationSessionId: string }>>(),
	),
	meetingTranscriptionCancel: request(
		"meeting-transcription-cancel",
		as<() => { success: true } | { success: false; reason: "recording-active" }>(),
	),
	onMeetingTranscriptionSegment: event("meeting-transcription-segment", as<MeetingSegmentEvent>()),
	onMeetingSpeakerIdentified: event("meeting-speaker-identified", as<SpeakerIdentified>()),
	onMeetingSpeakersMerged: event("meeting-speakers-merged", as<SpeakerMerge[]>()),
	onMeetingTranscriptionError: event("meeting-transcription-error", as<string>()),

	/** The token names the session from then on. */
	batchRecordingOpen: request(
		"batch-recording-open",
		as<(options: BatchOpenOptions) => Result<BatchSessionFiles & { token: string }>>(),
	),
	/** Its words are meant for another note. */
	batchRecordingMove: request(
		"batch-recording-move",
		as<(options: { token: string; noteId: number }) => Result<object>>(),
	),
	batchRecordingWrite: send("batch-recording-write", as<(payload: BatchAudio) => void>()),
	batchRecordingClose: request(
		"batch-recording-close",
		as<(options: { token: string }) => Result<ClosedBatchSession>>(),
	),
	/** Unless `systemAudioArmed`, the window must capture system audio itself. */
	batchRecordingStartSystemCapture: request(
		"batch-recording-start-system-capture",
		as<
			(options: {
				token: string;
			}) => Result<Partial<SystemAudioInForce> & { systemAudioArmed: boolean; alreadyActive?: true }>
		>(),
	),
	batchRecordingStopSystemCapture: request(
		"batch-recording-stop-system-capture",
		as<(options: { token: string }) => { success: true }>(),
	),
	/** Closes the session's files itself. `chunkErrors` without segments means that it failed. */
	batchRecordingTranscribe: request(
		"batch-recording-transcribe",
		as<
			(options: BatchTranscribeOptions) => Result<{
				segments: BatchSegment[];
				chunkErrors?: string[];
				diarizationSessionId: null;
				transcriptionId: number | null;
				/** The note that has the lines; null while none has. */
				noteId: number | null;
			}>
		>(),
	),
	onBatchRecordingProgress: event(
		"batch-recording-progress",
		as<{ token: string; completed: number; total: number }>(),
	),
	/** Nothing sends it. */
	onBatchRecordingSegment: event(
		"batch-recording-segment",
		as<BatchSegment & { token: string; type?: string }>(),
	),
	/** The recording goes on. Null: what was lost is there again. */
	onBatchRecordingError: event(
		"batch-recording-error",
		as<{ token: string; lost: "storage" | "systemAudio"; error: string | null }>(),
	),

	meetingDetectionGetPreferences: request(
		"meeting-detection-get-preferences",
		as<() => Result<{ preferences: MeetingDetectionPreferences }>>(),
	),
	meetingDetectionSetPreferences: request(
		"meeting-detection-set-preferences",
		as<(preferences: Partial<MeetingDetectionPreferences>) => Result>(),
	),
	setSpeakerDiarizationEnabled: pack(
		request("meeting-set-speaker-diarization-enabled", as<(enabled: boolean) => Result>()),
		(enabled): [{ enabled: boolean }] => [{ enabled }],
	),
	setMeetingSessionSpeakerConfig: request(
		"meeting-set-session-speaker-config",
		as<(config: { enabled: boolean; expectedCount: number }) => Result>(),
	),
});
