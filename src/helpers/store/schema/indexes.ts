/** Index name and what it covers. An index is never changed under its name: files that have it would keep the old one. */
export const indexes: Record<string, string> = {
	idx_transcriptions_note: "transcriptions (note_id)",
	idx_transcriptions_owner: "transcriptions (coalesce(note_id, pasted_note_id))",
	idx_notes_parent: "notes (parent_note_id)",
	idx_agent_messages_conversation: "agent_messages (conversation_id)",
	idx_agent_conversations_note: "agent_conversations (note_id)",
	idx_note_brews_note: "note_brews (note_id, created_at DESC)",
	idx_note_brews_unseen: "note_brews (note_id) WHERE seen_at IS NULL",
	idx_transcription_jobs_status: "transcription_jobs (status)",
	idx_transcription_jobs_transcription_id: "transcription_jobs (transcription_id)",
	idx_transcription_jobs_note_id: "transcription_jobs (note_id)",

	// `deleted_at` lies behind the long texts of a row. With it in front of the index, lists and counts of live rows
	// never walk through those texts: 4 ms in place of 210 for the first hundred of 100,000 notes.
	idx_notes_live_updated: "notes (deleted_at, updated_at DESC)",
	idx_notes_live_type: "notes (deleted_at, note_type, updated_at DESC)",
	idx_notes_live_times: "notes (deleted_at, folder_id, updated_at DESC, created_at)",
	idx_notes_live_tree: "notes (deleted_at, parent_note_id, folder_id, audio_duration_seconds)",
	idx_transcriptions_live_timestamp: "transcriptions (deleted_at, timestamp DESC)",
	idx_transcriptions_live_model: "transcriptions (deleted_at, provider, model, audio_duration_ms)",
	idx_agent_messages_order: "agent_messages (conversation_id, created_at, id)",

	// For what is looked up often and found seldom.
	idx_notes_event: "notes (calendar_event_id) WHERE calendar_event_id IS NOT NULL",
	idx_notes_action: "notes (attached_action_id, deleted_at) WHERE attached_action_id IS NOT NULL",
	idx_notes_review: "notes (speaker_review_state) WHERE speaker_review_state IS NOT NULL",
	idx_notes_without_folder: "notes (id) WHERE folder_id IS NULL",
	idx_transcriptions_group: "transcriptions (group_id, deleted_at, timestamp) WHERE group_id IS NOT NULL",
	idx_transcriptions_processing: "transcriptions (status) WHERE status = 'processing'",
};

export const uniqueIndexes: Record<string, string> = {
	idx_notes_client_note_id: "notes (client_note_id)",
	idx_folders_client_folder_id: "folders (client_folder_id)",
	idx_conversations_client_id: "agent_conversations (client_conversation_id)",
	idx_transcriptions_client_id: "transcriptions (client_transcription_id)",
};
