import type { AgentMessageRole } from "./chat.ts";
import type { NoteType, TranscriptionStatus } from "./store.ts";

/** Rows as the account's cloud sends them; a row is the same on every device by its client id. */
interface CloudRow {
	id: string;
	created_at: string;
	updated_at: string;
	/** Deleted in the cloud. */
	deleted_at?: string | null;
}

export interface CloudFolder extends CloudRow {
	client_folder_id: string;
	name: string;
	is_default?: boolean;
	sort_order?: number;
}

export interface CloudNote extends CloudRow {
	client_note_id: string;
	title: string;
	content: string;
	enhanced_content?: string | null;
	enhancement_prompt?: string | null;
	enhanced_at_content_hash?: string | null;
	note_type?: NoteType;
	source_file?: string | null;
	audio_duration_seconds?: number | null;
	transcript?: string | null;
	participants?: string | null;
	calendar_event_id?: string | null;
	diarization_enabled?: number | null;
	expected_speaker_count?: number | null;
	/** A folder of the cloud. */
	folder_id?: string | null;
}

export interface CloudMessage {
	role?: AgentMessageRole;
	content?: string;
	metadata?: Record<string, unknown> | null;
	created_at?: string;
}
export interface CloudConversation extends CloudRow {
	client_conversation_id: string;
	title?: string;
	note_id?: number | null;
	messages?: CloudMessage[];
}

export interface CloudTranscription extends CloudRow {
	client_transcription_id: string;
	text?: string;
	raw_text?: string | null;
	status?: TranscriptionStatus;
}
