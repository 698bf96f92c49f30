/** One line of a note's transcript. */
export type CaptureSource = "mic" | "system";
export type TranscriptSpeakerStatus = "provisional" | "confirmed" | "suggested" | "locked";
export type TranscriptSpeakerLockSource = "user" | "diarization" | "suggestion";

export interface TranscriptSegment {
	/** Unique within its list, never stored. */
	id: string;
	text: string;
	source: CaptureSource;
	/** The recording it was transcribed from. */
	transcriptionId?: number;
	/** When the line began: epoch milliseconds, one clock for both sources. */
	timestamp?: number;
	/** "you", or "speaker_" and a number. */
	speaker?: string;
	speakerName?: string;
	/** The name is a provisional label, not a person's. */
	speakerIsPlaceholder?: boolean;
	suggestedName?: string;
	suggestedProfileId?: number;
	speakerStatus?: TranscriptSpeakerStatus;
	speakerLocked?: boolean;
	speakerLockSource?: TranscriptSpeakerLockSource;
	/** Of lines placed from an engine's chunks; not stored. */
	endTimestamp?: number;
	/** Only the beginning of the chunk is known. */
	approximate?: boolean;
}

export type StoredSegment = Omit<TranscriptSegment, "id" | "endTimestamp" | "approximate">;

/** Half open: `end` is the first segment behind it. */
export interface SegmentRange {
	start: number;
	end: number;
}
/** A recording's lines in its note, and whether a summary has read them. */
export interface RecordingWords {
	lines: TranscriptSegment[];
	isSummarised: boolean;
}
/** What one recording contributed to its note's transcript. */
export interface TranscriptSlice {
	transcriptionId: number;
	matched: boolean;
	reason?: string;
	matchedBy?: "id" | "text";
	ranges?: SegmentRange[];
}
