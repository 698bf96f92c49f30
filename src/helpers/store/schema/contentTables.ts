/** The columns of a table under their names, in the order a new file has them; `keys` closes the list. */
export interface Table {
	/**
	 * Each value is the SQL that follows the column's name: `word: "TEXT NOT NULL UNIQUE"` is
	 * written as `word TEXT NOT NULL UNIQUE`. `createTables` uses the same text for ALTER TABLE in
	 * an older file, so a column that comes later must be one SQLite can add: no UNIQUE or PRIMARY
	 * KEY, and NOT NULL only with a default other than null. Names are written in small letters,
	 * because they are looked up among the lower-cased names of the file; one with a capital would
	 * count as absent and be added a second time, which SQLite refuses.
	 */
	columns: Record<string, string>;
	/**
	 * A constraint over several columns, such as `PRIMARY KEY (note_id, speaker_id)`, which no
	 * single column can declare. It is written only when the table is created; a table that is
	 * already there keeps the keys it has.
	 */
	keys?: string;
}

/**
 * Another name for SQLite's rowid, which the search index uses to point at its note. AUTOINCREMENT
 * keeps the number of a deleted row from being given out again. That matters because references
 * aren't enforced: one that was left behind leads to nothing, not to a stranger's row.
 */
const id = "INTEGER PRIMARY KEY AUTOINCREMENT";
/**
 * Fills in UTC as `YYYY-MM-DD HH:MM:SS`. `createTables` cuts out exactly ` DEFAULT
 * CURRENT_TIMESTAMP` when it adds such a column to an older file, which leaves `DATETIME`; with
 * other spacing or spelling the cut would miss and SQLite would refuse the column.
 */
const now = "DATETIME DEFAULT CURRENT_TIMESTAMP";
/**
 * Spread into a table at the place where these two columns stand, which is not always its end:
 * `transcriptions` has three more behind them. A third entry here would therefore land in the
 * middle of some new tables, though at the end of older ones. `transcription_groups` names both
 * columns itself, because others stand between them. A row whose `deleted_at` is null is live.
 */
const sync = { sync_status: "TEXT DEFAULT 'pending'", deleted_at: "TEXT" };

/**
 * What the user owns. References only say what belongs together: they are not enforced, the operations move or clear
 * dependants themselves. A column is added at the end of its table and never changed or removed again.
 */
export const contentTables: Record<string, Table> = {
	transcriptions: {
		columns: {
			id,
			text: "TEXT NOT NULL",
			timestamp: now,
			created_at: now,
			raw_text: "TEXT",
			has_audio: "INTEGER NOT NULL DEFAULT 0",
			audio_duration_ms: "INTEGER",
			provider: "TEXT",
			model: "TEXT",
			status: "TEXT NOT NULL DEFAULT 'completed'",
			error_message: "TEXT",
			error_code: "TEXT",
			group_id: "INTEGER REFERENCES transcription_groups(id)",
			note_id: "INTEGER REFERENCES notes(id) ON DELETE SET NULL",
			client_transcription_id: "TEXT",
			cloud_id: "TEXT",
			...sync,
			is_invalid: "INTEGER NOT NULL DEFAULT 0",
			is_summarised: "INTEGER NOT NULL DEFAULT 0",
			pasted_note_id: "INTEGER REFERENCES notes(id)",
		},
	},
	transcription_groups: {
		columns: {
			id,
			title: "TEXT",
			attributes: "TEXT NOT NULL DEFAULT '{}'",
			ai_scope_instructions: "TEXT",
			inference_scope: "TEXT DEFAULT 'dictationCleanup'",
			auto_cleanup: "INTEGER NOT NULL DEFAULT 1",
			status: "TEXT NOT NULL DEFAULT 'active'",
			client_group_id: "TEXT",
			cloud_id: "TEXT",
			sync_status: "TEXT DEFAULT 'pending'",
			created_at: now,
			updated_at: now,
			closed_at: "DATETIME",
			deleted_at: "TEXT",
		},
	},
	custom_dictionary: { columns: { id, word: "TEXT NOT NULL UNIQUE", created_at: now } },
	notes: {
		columns: {
			id,
			title: "TEXT NOT NULL DEFAULT 'Untitled Note'",
			content: "TEXT NOT NULL DEFAULT ''",
			note_type: "TEXT NOT NULL DEFAULT 'personal'",
			source_file: "TEXT",
			audio_duration_seconds: "REAL",
			created_at: now,
			updated_at: now,
			enhanced_content: "TEXT",
			enhancement_prompt: "TEXT",
			enhanced_at_content_hash: "TEXT",
			cloud_id: "TEXT",
			parent_note_id: "INTEGER REFERENCES notes(id) ON DELETE SET NULL",
			source_brew_id: "INTEGER REFERENCES note_brews(id) ON DELETE SET NULL",
			folder_id: "INTEGER REFERENCES folders(id)",
			attached_action_id: "INTEGER REFERENCES actions(id) ON DELETE SET NULL",
			auto_generate_brews: "INTEGER NOT NULL DEFAULT 1",
			last_brewed_transcription_at: "TEXT",
			brew_context_mode: "INTEGER",
			speaker_review_state: "TEXT",
			speaker_review_state_at: "INTEGER",
			transcript: "TEXT",
			calendar_event_id: "TEXT",
			participants: "TEXT",
			diarization_enabled: "INTEGER",
			expected_speaker_count: "INTEGER",
			client_note_id: "TEXT",
			...sync,
		},
	},
	folders: {
		columns: {
			id,
			name: "TEXT NOT NULL UNIQUE",
			is_default: "INTEGER NOT NULL DEFAULT 0",
			sort_order: "INTEGER NOT NULL DEFAULT 0",
			created_at: now,
			updated_at: now,
			client_folder_id: "TEXT",
			cloud_id: "TEXT",
			...sync,
		},
	},
	actions: {
		columns: {
			id,
			name: "TEXT NOT NULL",
			description: "TEXT NOT NULL DEFAULT ''",
			prompt: "TEXT NOT NULL",
			icon: "TEXT NOT NULL DEFAULT 'sparkles'",
			is_builtin: "INTEGER NOT NULL DEFAULT 0",
			sort_order: "INTEGER NOT NULL DEFAULT 0",
			created_at: now,
			updated_at: now,
			translation_key: "TEXT",
			is_default: "INTEGER NOT NULL DEFAULT 0",
		},
	},
	agent_conversations: {
		columns: {
			id,
			title: "TEXT NOT NULL DEFAULT 'Untitled'",
			created_at: now,
			updated_at: now,
			archived_at: "DATETIME",
			cloud_id: "TEXT",
			note_id: "INTEGER",
			client_conversation_id: "TEXT",
			...sync,
		},
	},
	agent_messages: {
		columns: {
			id,
			conversation_id: "INTEGER NOT NULL REFERENCES agent_conversations(id) ON DELETE CASCADE",
			role: "TEXT NOT NULL CHECK (role IN ('user', 'assistant', 'system'))",
			content: "TEXT NOT NULL",
			created_at: now,
			metadata: "TEXT",
		},
	},
	note_brews: {
		columns: {
			id,
			note_id: "INTEGER NOT NULL REFERENCES notes(id) ON DELETE CASCADE",
			action_id: "INTEGER REFERENCES actions(id) ON DELETE SET NULL",
			action_name: "TEXT NOT NULL",
			content: "TEXT NOT NULL",
			source_content_hash: "TEXT",
			created_at: now,
			source_transcription_id: "INTEGER REFERENCES transcriptions(id) ON DELETE SET NULL",
			seen_at: "DATETIME",
		},
	},
	app_meta: { columns: { key: "TEXT PRIMARY KEY", value: "TEXT" } },
	speaker_mappings: {
		columns: {
			note_id: "INTEGER NOT NULL REFERENCES notes(id) ON DELETE CASCADE",
			speaker_id: "TEXT NOT NULL",
			profile_id: "INTEGER",
			display_name: "TEXT NOT NULL",
		},
		keys: "PRIMARY KEY (note_id, speaker_id)",
	},
	transcription_jobs: {
		columns: {
			id,
			transcription_id: "INTEGER",
			note_id: "INTEGER",
			kind: "TEXT NOT NULL",
			status: "TEXT NOT NULL",
			engine: "TEXT NOT NULL DEFAULT 'cloud'",
			settings_json: "TEXT",
			progress_current: "INTEGER DEFAULT 0",
			progress_total: "INTEGER DEFAULT 0",
			error_message: "TEXT",
			notice: "TEXT",
			created_at: "TEXT DEFAULT (datetime('now'))",
			started_at: "TEXT",
			finished_at: "TEXT",
			attempts: "INTEGER NOT NULL DEFAULT 0",
		},
	},
};
