import type { CalendarEvent } from "./calendar.ts";
import type { LocalTranscriptionProvider } from "./inference.ts";
import type { CaptureSource } from "./transcript.ts";

/** Live transcription of a meeting, recordings that are transcribed at their end, and meeting detection. */
export interface MeetingStreamingOptions {
	provider: "local" | "openai-realtime" | "assemblyai-realtime" | "deepgram-realtime";
	model?: string;
	/** The user's own key, or the account's cloud. */
	mode?: "byok" | "orvasi";
	language?: string;
	localProvider?: LocalTranscriptionProvider;
	localModel?: string;
}
export interface MeetingStartOptions extends MeetingStreamingOptions {
	noteId?: number | null;
	/** Of a recording that is open already. */
	token?: string;
}
/** The one other person of a note's participants. */
export interface OneOnOneAttendee {
	displayName: string;
	email: string | null;
}

/** A partial replaces the one before of its source; a retract takes back the final of the same text and time. */
export interface MeetingSegmentEvent {
	text: string;
	source: CaptureSource;
	type: "partial" | "final" | "retract";
	timestamp?: number;
}
export interface SpeakerIdentified {
	speakerId: string;
	displayName?: string | null;
	startTime: number;
	endTime: number;
}
/** Speaker `remove` is now `keep`. */
export interface SpeakerMerge {
	keep: string;
	remove: string;
	displayName?: string | null;
	similarity: number;
}

export type RecordingKind = "note" | "meeting";
/** What a window records right now. */
export interface RunningRecording {
	id: number;
	noteId: number | null;
	by: "overlay" | "controlPanel";
	/** What is meant for a single sentence leaves it alone: the keys of dictation, for one. */
	isConversation: boolean;
	startedAt: number;
}
/** What goes wrong with a recording, as a notice tells it. */
export interface RecordingTrouble {
	title?: string;
	description?: string;
	/** 0 for as long as it lasts. */
	duration: number;
	/** The control panel's own notice has a button to go on: while that is in sight, nothing may lie over it. */
	hasButton?: boolean;
}
type VadScope = "noteRecording" | "meeting";
export interface BatchTranscriptionOptions {
	provider: "local" | "cloud";
	localProvider?: LocalTranscriptionProvider;
	localModel?: string;
	mode?: "byok" | "orvasi";
	cloudProvider?: string;
	cloudModel?: string;
	cloudBaseUrl?: string;
	language?: string;
	/** False keeps the recording out of the stored transcriptions. */
	persistRecording?: boolean;
	initialPrompt?: string;
}
export interface BatchOpenOptions {
	kind: RecordingKind;
	noteId?: number | null;
	/** For whoever transcribes it after a crash. The request at its end may choose others. */
	transcriptionOptions: BatchTranscriptionOptions;
	/** Its words are for one place: if that note is gone, the window offers them. Those of a conversation get a new note. */
	isDictation?: boolean;
	/** With it the recording has a live transcript, too. */
	live?: {
		transcriptionOptions: BatchTranscriptionOptions;
		vadScope: VadScope;
		/** Takes the live transcript only when no other recording holds it. */
		onlyIfIdle?: boolean;
	};
}
export interface BatchSessionFiles {
	sessionDir: string;
	micPath: string;
	systemPath: string;
	startedAt: number;
}
export interface ClosedBatchSession extends BatchSessionFiles {
	micBytes: number;
	systemBytes: number;
	micDurationSeconds: number;
	systemDurationSeconds: number;
	kind: RecordingKind;
	noteId: number | null;
}
export interface BatchAudio {
	token: string;
	source: CaptureSource;
	/** 16-bit PCM. */
	buffer: Uint8Array;
}
export interface BatchTranscribeOptions {
	token: string;
	chunkSeconds?: number;
	transcriptionOptions?: BatchTranscriptionOptions;
	vadScope?: VadScope;
}
export interface BatchSegment {
	text: string;
	source: CaptureSource;
	timestamp?: number;
	endTimestamp?: number;
	/** Only the beginning of its chunk is known. */
	approximate?: boolean;
}

export interface MeetingDetectionPreferences {
	processDetection: boolean;
	audioDetection: boolean;
}
export interface CallDetectedEvent {
	app: string;
	appName: string;
	/** A call without a planned meeting. */
	adHoc: boolean;
	/** Of the program, as the listener reported it. */
	identity: string;
	pid: number;
	detectedAt: number;
}
/** Shaped like a calendar event, for a capture that has none; never stored. */
export type SyntheticMeetingEvent = Pick<
	CalendarEvent,
	| "id"
	| "calendar_id"
	| "summary"
	| "start_time"
	| "end_time"
	| "is_all_day"
	| "status"
	| "hangout_link"
	| "conference_data"
	| "organizer_email"
	| "attendees_count"
>;
export type MeetingEvent = CalendarEvent | SyntheticMeetingEvent;

export type MeetingDetection = { detectionId: string; imminentEvent: CalendarEvent | null } & (
	| { source: "call"; data: CallDetectedEvent }
	| { source: "calendar"; data: { event: CalendarEvent } }
);
/** Asks the control panel to open a note and to record a meeting into it. */
export interface MeetingNoteNavigation {
	noteId: number;
	folderId: number | null;
	event: MeetingEvent;
	trigger: "hotkey" | "calendar-join" | "calendar-auto";
	/** Nobody has left the window: a dialog of ours has the keyboard. */
	isBehindDialog?: boolean;
}
