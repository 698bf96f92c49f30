import type { Failure } from "./result.ts";
import type {
	ActionItem,
	NestRefusalReason,
	NoteBrew,
	NoteItem,
	TranscriptionErrorCode,
	TranscriptionGroup,
	TranscriptionItem,
	TranscriptionStatus,
} from "./store.ts";
import type { SegmentRange, TranscriptSlice } from "./transcript.ts";

/** What the store takes and answers, where that is more than a row. */

// ---- recordings

export interface PendingTranscriptionOptions {
	noteId?: number | null;
	/** A new one when absent. */
	clientTranscriptionId?: string;
	groupId?: number | null;
}
export interface TranscriptionOutcome {
	text?: string;
	/** The text when absent. */
	rawText?: string | null;
	/** "completed" when absent. */
	status?: TranscriptionStatus;
	errorMessage?: string | null;
	errorCode?: TranscriptionErrorCode | null;
	/** Who recognised it; what is known stays when absent. */
	provider?: string | null;
	model?: string | null;
}
export type SaveTranscriptionOptions = PendingTranscriptionOptions &
	Omit<TranscriptionOutcome, "text" | "rawText">;

export interface StoredTranscription {
	id: number;
	success: true;
	transcription: TranscriptionItem;
}
export interface StoredGroup {
	id: number;
	success: true;
	group: TranscriptionGroup;
}
export interface GroupWithTranscriptions extends TranscriptionGroup {
	/** Newest first. */
	transcriptions: TranscriptionItem[];
}
export type GroupUpdates = Partial<
	Pick<
		TranscriptionGroup,
		"title" | "attributes" | "ai_scope_instructions" | "inference_scope" | "auto_cleanup"
	>
>;

export interface AudioMetadata {
	durationMs?: number | null;
	provider?: string | null;
	model?: string | null;
}

// ---- notes

/** Without a note when no row has the id, without success when nothing could be changed. */
export interface NoteUpdateResult {
	success: boolean;
	note?: NoteItem;
	/** Sub-notes that a move to another folder carried along. */
	cascaded?: NoteItem[];
	error?: string;
}
export interface NoteDeleteResult {
	success: boolean;
	id: number;
	/** Sub-notes that took the deleted note's place. */
	promoted?: NoteItem[];
}
export type NestResult = { success: true; note: NoteItem } | { success: false; reason: NestRefusalReason };

export interface SubnoteInput {
	/** "Untitled Note" when blank. */
	title: string;
	content?: string;
	/** The brew that it was made from. */
	sourceBrewId?: number | null;
}

export interface FolderNoteCount {
	folder_id: number | null;
	count: number;
}

export type TranscriptSlicesResult =
	| {
			success: true;
			transcript: string;
			/** False for plain text, as dictations into a note are stored first. */
			segmented: boolean;
			segmentCount: number;
			slices: TranscriptSlice[];
			/** Segments that belong to no recording. */
			orphanRanges?: SegmentRange[];
	  }
	| Failure;

export type MoveTranscriptionResult =
	| {
			success: true;
			transcription: TranscriptionItem;
			sourceNote: NoteItem | null;
			targetNote: NoteItem;
			movedSegmentCount: number;
			/** Speakers whose number was taken in the target note. */
			remappedSpeakers: number;
	  }
	| { success: false; error: string; reason?: string };

export interface TranscriptDegeneracy {
	degenerate: boolean;
	totalWords: number;
	distinctWords: number;
	distinctRatio: number;
	removedChars: number;
}
export type NoteRepairPreview =
	| {
			success: true;
			noteId: number;
			repairable: boolean;
			removedChars: number;
			diagnosis: TranscriptDegeneracy;
			/** Characters; null when the transcript stays as it is. */
			transcript: { before: number; after: number } | null;
			brewCount: number;
	  }
	| Failure;
export type NoteRepairResult =
	| {
			success: true;
			noteId: number;
			repaired: boolean;
			removedChars: number;
			brewsRepaired?: number;
			note?: NoteItem;
	  }
	| Failure;

// ---- VeskTasks and brews

export type ActionUpdates = Partial<
	Pick<ActionItem, "name" | "description" | "prompt" | "icon" | "sort_order">
>;
export type DefaultActionResult =
	| {
			success: true;
			action: ActionItem;
			/** The one that was the default before. */
			previous: ActionItem | null;
	  }
	| { success: false; error: "notFound" };
export type ActionDeleteResult =
	| {
			success: true;
			id: number;
			/** Notes that fall back to the default VeskTask. */
			detachedNoteCount: number;
	  }
	| { success: false; error: "notFound" | "cannotDeleteDefault" };

export type BrewCreateResult = { success: true; brew: NoteBrew } | Failure;
