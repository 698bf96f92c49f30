import type { DashboardStats } from "./activity.ts";
import type { AgentMessageRole } from "./chat.ts";
import type { InferenceScope } from "./inference.ts";

/**
 * Rows as the store reads them: columns under their names, dates as UTC text ("2026-01-31 09:05:07"),
 * flags as 0 or 1, lists and records as JSON text.
 */
export type Flag = 0 | 1;
export type SyncStatus = "pending" | "synced" | "error";

// ---- recordings

/** "processing": recorded, the text isn't there yet. */
export type TranscriptionStatus = "pending" | "processing" | "completed" | "failed";
/** Named by whatever failed: a speech engine, a provider or the capture. */
export type TranscriptionErrorCode = string;

export interface TranscriptionItem {
	id: number;
	/** Empty while processing and after a failure. */
	text: string;
	timestamp: string;
	created_at: string;
	/** Before cleanup. */
	raw_text: string | null;
	has_audio: Flag;
	audio_duration_ms: number | null;
	provider: string | null;
	model: string | null;
	status: TranscriptionStatus;
	error_message: string | null;
	error_code: TranscriptionErrorCode | null;
	group_id: number | null;
	note_id: number | null;
	client_transcription_id: string;
	cloud_id: string | null;
	sync_status: SyncStatus;
	deleted_at: string | null;
	is_invalid: Flag;
}

export type GroupStatus = "active" | "completed" | "archived";
export interface TranscriptionGroup {
	id: number;
	title: string | null;
	/** A JSON record. */
	attributes: string;
	ai_scope_instructions: string | null;
	inference_scope: InferenceScope;
	auto_cleanup: Flag;
	status: GroupStatus;
	client_group_id: string;
	cloud_id: string | null;
	sync_status: SyncStatus;
	created_at: string;
	updated_at: string;
	closed_at: string | null;
	deleted_at: string | null;
	/** Live recordings of the group; reads count them, writes answer the bare row. */
	transcription_count?: number;
}

export type TranscriptionJobKind = "retranscribe" | "retry" | "initial" | "diarize";
export type TranscriptionJobStatus = "queued" | "processing" | "completed" | "failed";
export type TranscriptionJobEngine = "cloud" | "local";

export interface TranscriptionJob {
	id: number;
	transcription_id: number | null;
	note_id: number | null;
	kind: TranscriptionJobKind;
	status: TranscriptionJobStatus;
	engine: TranscriptionJobEngine;
	/** The settings of the moment it was queued. */
	settings_json: string | null;
	progress_current: number;
	progress_total: number;
	error_message: string | null;
	notice: string | null;
	created_at: string;
	started_at: string | null;
	finished_at: string | null;
	attempts: number;
}

// ---- notes

export type NoteType = "personal" | "meeting" | "upload";

export interface NoteItem {
	id: number;
	title: string;
	/** Markdown. */
	content: string;
	note_type: NoteType;
	source_file: string | null;
	audio_duration_seconds: number | null;
	created_at: string;
	updated_at: string;
	/** The latest brew of the whole note; whoever wants the final text takes it in place of `content`. */
	enhanced_content: string | null;
	enhancement_prompt: string | null;
	enhanced_at_content_hash: string | null;
	cloud_id: string | null;
	parent_note_id: number | null;
	source_brew_id: number | null;
	folder_id: number | null;
	/** null: the default VeskTask. */
	attached_action_id: number | null;
	auto_generate_brews: Flag;
	last_brewed_transcription_at: string | null;
	/** null follows the setting, also when that changes later. */
	brew_context_mode: Flag | null;
	/** No longer set; cleared at start. */
	speaker_review_state: string | null;
	speaker_review_state_at: number | null;
	/** A JSON list of segments, or plain text, as dictations into a new note are stored. */
	transcript: string | null;
	calendar_event_id: string | null;
	/** A JSON list of `CalendarAttendee`. */
	participants: string | null;
	diarization_enabled: Flag | null;
	expected_speaker_count: number | null;
	client_note_id: string;
	sync_status: SyncStatus;
	deleted_at: string | null;
}
/** An hour of transcript is as long as a small book: lists only know whether there is one. */
export type ListedNote = Omit<NoteItem, "transcript"> & { has_transcript?: 0 | 1; has_brews?: 0 | 1 };
/** A note in which something was said, and the place where. */
export type SaidNote = Pick<NoteItem, "id" | "title" | "folder_id" | "updated_at"> & { excerpt: string };

/** What windows may change of a note. */
export type NoteUpdates = Partial<
	Pick<
		NoteItem,
		| "title"
		| "content"
		| "enhanced_content"
		| "enhancement_prompt"
		| "enhanced_at_content_hash"
		| "attached_action_id"
		| "auto_generate_brews"
		| "brew_context_mode"
		| "last_brewed_transcription_at"
		| "folder_id"
		| "transcript"
		| "calendar_event_id"
		| "participants"
		| "diarization_enabled"
		| "expected_speaker_count"
	>
>;

/** Why a note can't become a sub-note of another. */
export type NestRefusalReason = "generic" | "self" | "cycle" | "workspace" | "depth";

/** A folder; people read "workspace". */
export interface WorkspaceItem {
	id: number;
	name: string;
	is_default: Flag;
	sort_order: number;
	created_at: string;
	updated_at: string;
	client_folder_id: string;
	cloud_id: string | null;
	sync_status: SyncStatus;
	deleted_at: string | null;
}

export interface SpeakerMapping {
	note_id: number;
	/** "you" or "speaker_" and a number; means something only within its note. */
	speaker_id: string;
	profile_id: null;
	display_name: string;
}

// ---- VeskTasks and brews

export interface ActionItem {
	id: number;
	name: string;
	description: string;
	prompt: string;
	icon: string;
	is_builtin: Flag;
	sort_order: number;
	created_at: string;
	updated_at: string;
	/** Only on the ones that come with the application. */
	translation_key: string | null;
	is_default: Flag;
}

export type VeskTaskErrorCode =
	| "nameRequired"
	| "nameTooLong"
	| "descriptionTooLong"
	| "promptRequired"
	| "promptTooLong"
	| "invalidIcon"
	| "limitReached"
	| "notFound"
	| "cannotDeleteDefault";

export type VeskTaskMutationResult =
	| {
			success: true;
			action: ActionItem;
			/** The built-in VeskTask that the edit copied. */
			forkedFrom?: number;
	  }
	| {
			success: false;
			error: VeskTaskErrorCode;
			/** Placeholders of the error's text. */
			errorParams?: Record<string, number>;
	  };

export interface NoteBrew {
	id: number;
	note_id: number;
	action_id: number | null;
	/** As it was then; outlives the VeskTask. */
	action_name: string;
	content: string;
	source_content_hash: string | null;
	created_at: string;
	source_transcription_id: number | null;
	/** null: unread. */
	seen_at: string | null;
}

// ---- the rest

/** A message of the chats that belong to a note. */
export interface ChatContextMessage {
	role: AgentMessageRole;
	content: string;
	created_at: string;
}

/** What the store counts; the dashboard adds models and stored audio. */
export interface StoreStats extends Pick<DashboardStats, "modelUsage" | "recentNotes"> {
	summary: Omit<DashboardStats["summary"], "downloadedModels" | "storageBytes">;
}
