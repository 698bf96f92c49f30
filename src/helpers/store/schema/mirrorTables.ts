/*
 * Declares tables as SQLite fragments: each key of the record is a table name, each entry of
 * columns gives a column its type and constraints, and keys holds a constraint over several
 * columns, as where scope_type and scope_id identify a row only together. Nothing runs here; the
 * constants below are fragments shared by those entries. No column has a REFERENCES clause, so
 * SQLite neither refuses nor removes calendar_events whose calendar is gone.
 */
import type { Table } from "./contentTables.ts";

/**
 * Filled in, as UTC text, only when an insert leaves the column out. An UPDATE doesn't touch it,
 * so whoever changes a row must set updated_at too, and an explicit NULL is kept.
 */
const now = "DATETIME DEFAULT CURRENT_TIMESTAMP";
/**
 * Used in shorthand, so this constant's name is also the column's name: renaming it renames the
 * column. An omitted status becomes 'active', an explicit NULL is refused.
 */
const status = "TEXT NOT NULL DEFAULT 'active'";
/**
 * Also a column name through shorthand. cloud_model_catalog spells out a plain INTEGER instead: a
 * row inserted there without a priority holds NULL, not 100.
 */
const priority = "INTEGER NOT NULL DEFAULT 100";
/**
 * Off unless set, stored as 0 or 1 since SQLite has no boolean type. Columns that start switched
 * on, such as is_selected, spell out their own default, and those of cloud_model_catalog may stay
 * NULL, which differs from 0.
 */
const flag = "INTEGER NOT NULL DEFAULT 0";

/** Copies of what others own: the calendar, the hosted catalogues, and what is connected (without any secret). */
export const mirrorTables: Record<string, Table> = {
	google_calendar_tokens: {
		columns: {
			id: "INTEGER PRIMARY KEY AUTOINCREMENT",
			google_email: "TEXT NOT NULL UNIQUE",
			access_token: "TEXT NOT NULL",
			refresh_token: "TEXT NOT NULL",
			expires_at: "INTEGER NOT NULL",
			scope: "TEXT NOT NULL",
			provider: "TEXT NOT NULL DEFAULT 'direct'",
			created_at: now,
			updated_at: now,
		},
	},
	google_calendars: {
		columns: {
			id: "TEXT PRIMARY KEY",
			summary: "TEXT NOT NULL",
			description: "TEXT",
			background_color: "TEXT",
			is_selected: "INTEGER NOT NULL DEFAULT 1",
			sync_token: "TEXT",
			account_email: "TEXT",
			created_at: now,
			is_primary: flag,
		},
	},
	calendar_events: {
		columns: {
			id: "TEXT PRIMARY KEY",
			calendar_id: "TEXT NOT NULL",
			summary: "TEXT",
			start_time: "TEXT NOT NULL",
			end_time: "TEXT NOT NULL",
			is_all_day: flag,
			status: "TEXT NOT NULL DEFAULT 'confirmed'",
			hangout_link: "TEXT",
			conference_data: "TEXT",
			organizer_email: "TEXT",
			attendees_count: "INTEGER DEFAULT 0",
			synced_at: now,
			recurring_event_id: "TEXT",
			attendees: "TEXT",
		},
	},
	calendar_capture_preferences: {
		columns: {
			scope_type: "TEXT NOT NULL",
			scope_id: "TEXT NOT NULL",
			mode: "TEXT NOT NULL",
			created_at: now,
			updated_at: now,
		},
		keys: "PRIMARY KEY (scope_type, scope_id)",
	},
	contacts: {
		columns: { email: "TEXT PRIMARY KEY", display_name: "TEXT", created_at: now, updated_at: now },
	},
	cloud_models: {
		columns: {
			id: "TEXT PRIMARY KEY",
			provider_id: "TEXT NOT NULL",
			scope_type: "TEXT NOT NULL",
			model_name: "TEXT NOT NULL",
			model_type: "TEXT NOT NULL",
			description: "TEXT",
			context_length: "INTEGER",
		},
	},
	integration_catalog: {
		columns: {
			slug: "TEXT PRIMARY KEY",
			display_name: "TEXT NOT NULL",
			auth_kind: "TEXT NOT NULL",
			capabilities: "TEXT NOT NULL",
			status,
			priority,
		},
	},
	local_model_catalog: {
		columns: {
			id: "TEXT PRIMARY KEY",
			kind: "TEXT NOT NULL",
			provider_id: "TEXT",
			provider_name: "TEXT",
			base_url: "TEXT",
			prompt_template: "TEXT",
			name: "TEXT",
			description: "TEXT",
			description_key: "TEXT",
			file_name: "TEXT",
			hf_repo: "TEXT",
			download_url: "TEXT",
			size_bytes: "INTEGER",
			sha256: "TEXT",
			quantization: "TEXT",
			context_length: "INTEGER",
			recommended: flag,
			supports_thinking: flag,
			status,
			priority,
		},
	},
	cloud_model_catalog: {
		columns: {
			id: "TEXT PRIMARY KEY",
			provider_id: "TEXT NOT NULL",
			model_id: "TEXT NOT NULL",
			model_name: "TEXT",
			model_type: "TEXT NOT NULL DEFAULT 'llm'",
			description: "TEXT",
			description_key: "TEXT",
			context_length: "INTEGER",
			token_param: "TEXT",
			supports_temperature: "INTEGER",
			supports_thinking: "INTEGER",
			recommended: "INTEGER",
			streaming: "INTEGER",
			status,
			priority: "INTEGER",
		},
	},
	model_tier_catalog: {
		columns: {
			id: "TEXT PRIMARY KEY",
			stt_kind: "TEXT NOT NULL DEFAULT 'whisper'",
			stt_model_id: "TEXT",
			llm_model_id: "TEXT",
			name_key: "TEXT",
			tagline_key: "TEXT",
			name: "TEXT",
			tagline: "TEXT",
			status,
			priority,
		},
	},
	integration_connections: {
		columns: {
			slug: "TEXT PRIMARY KEY",
			account_label: "TEXT",
			target_id: "TEXT",
			target_name: "TEXT",
			connected_at: "TEXT",
			last_push_at: "TEXT",
			last_error: "TEXT",
			recent_targets: "TEXT",
			footer_enabled: "INTEGER NOT NULL DEFAULT 1",
		},
	},
};
