import { as, domain, event, optional, request, send } from "#bridge/define.ts";
import type {
	BatchAudio,
	BatchOpenOptions,
	BatchSegment,
	BatchSessionFiles,
	BatchTranscribeOptions,
	ClosedBatchSession,
	MeetingSegmentEvent,
	MeetingStartOptions,
	MeetingStreamingOptions,
	OneOnOneAttendee,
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
	meetingTranscriptionPrepare: optional(
		request(
			"meeting-transcription-prepare",
			as<(options: MeetingStreamingOptions) => Result<{ alreadyPrepared?: true }>>(),
		),
	),
	meetingTranscriptionStart: optional(
		request(
			"meeting-transcription-start",
			as<
				(
					options: MeetingStartOptions,
				) => Result<SystemAudioInForce & { oneOnOneAttendee: OneOnOneAttendee | null }>
			>(),
		),
	),
	/** 16-bit PCM, mono, 24000 samples a second. */
	meetingTranscriptionSend: optional(
		send("meeting-transcription-send", as<(buffer: Uint8Array, source: CaptureSource) => void>()),
	),
	meetingTranscriptionStop: optional(
		request(
			"meeting-transcription-stop",
			as<() => Result<{ transcript: string; diarizationSessionId: string }>>(),
		),
	),
	meetingTranscriptionCancel: optional(
		request(
			"meeting-transcription-cancel",
			as<() => { success: true } | { success: false; reason: "recording-active" }>(),
		),
	),
	onMeetingTranscriptionSegment: optional(event("meeting-transcription-segment", as<MeetingSegmentEvent>())),
	onMeetingSpeakerIdentified: optional(event("meeting-speaker-identified", as<SpeakerIdentified>())),
	onMeetingSpeakersMerged: optional(event("meeting-speakers-merged", as<SpeakerMerge[]>())),
	onMeetingTranscriptionError: optional(event("meeting-transcription-error", as<string>())),

	batchRecordingConfigureRoots: optional(
		request(
			"batch-recording-configure-roots",
			as<
				(options: {
					noteFilesEnabled?: boolean;
					noteFilesPath?: string;
				}) => Result<{ roots: { notes: string; meetings: string } }>
			>(),
		),
	),
	/** null: not configured yet. */
	batchRecordingGetRoots: optional(
		request(
			"batch-recording-get-roots",
			as<() => { success: true; roots: { notes: string | null; meetings: string | null } }>(),
		),
	),
	/** The token names the session from then on. */
	batchRecordingOpen: optional(
		request(
			"batch-recording-open",
			as<(options: BatchOpenOptions) => Result<BatchSessionFiles & { token: string }>>(),
		),
	),
	batchRecordingWrite: optional(send("batch-recording-write", as<(payload: BatchAudio) => void>())),
	batchRecordingClose: optional(
		request("batch-recording-close", as<(options: { token: string }) => Result<ClosedBatchSession>>()),
	),
	/** Unless `systemAudioArmed`, the window must capture system audio itself. */
	batchRecordingStartSystemCapture: optional(
		request(
			"batch-recording-start-system-capture",
			as<
				(options: {
					token: string;
				}) => Result<Partial<SystemAudioInForce> & { systemAudioArmed: boolean; alreadyActive?: true }>
			>(),
		),
	),
	batchRecordingStopSystemCapture: optional(
		request("batch-recording-stop-system-capture", as<() => { success: true }>()),
	),
	/** Closes the session's files itself. `chunkErrors` without segments means that it failed. */
	batchRecordingTranscribe: optional(
		request(
			"batch-recording-transcribe",
			as<
				(options: BatchTranscribeOptions) => Result<{
					segments: BatchSegment[];
					chunkErrors?: string[];
					diarizationSessionId: null;
					transcriptionId: number | null;
				}>
			>(),
		),
	),
	onBatchRecordingProgress: optional(
		event("batch-recording-progress", as<{ token: string; completed: number; total: number }>()),
	),
	/** Nothing sends it. */
	onBatchRecordingSegment: optional(
		event("batch-recording-segment", as<BatchSegment & { token: string; type?: string }>()),
	),
	onBatchRecordingError: optional(event("batch-recording-error", as<string>())),
});
