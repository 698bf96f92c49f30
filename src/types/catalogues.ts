import type { Flag } from "./store.ts";

/** Rows of the cached catalogues and of the integration connections. */
export interface CloudModelRow {
	/** Provider, scope and model, joined by colons. */
	id: string;
	provider_id: string;
	scope_type: string;
	model_name: string;
	model_type: string;
	description: string | null;
	context_length: number | null;
}

export interface CloudModelCatalogRow {
	/** Provider and model, joined by a colon. */
	id: string;
	provider_id: string;
	model_id: string;
	model_name: string | null;
	model_type: string;
	description: string | null;
	description_key: string | null;
	context_length: number | null;
	token_param: "max_tokens" | "max_completion_tokens" | null;
	/** null: the server has no opinion. */
	supports_temperature: Flag | null;
	supports_thinking: Flag | null;
	recommended: Flag | null;
	streaming: Flag | null;
	status: string;
	priority: number | null;
}

export interface LocalModelCatalogRow {
	id: string;
	kind: string;
	provider_id: string | null;
	provider_name: string | null;
	base_url: string | null;
	prompt_template: string | null;
	name: string | null;
	description: string | null;
	description_key: string | null;
	file_name: string | null;
	hf_repo: string | null;
	download_url: string | null;
	size_bytes: number | null;
	sha256: string | null;
	quantization: string | null;
	context_length: number | null;
	recommended: Flag;
	supports_thinking: Flag;
	status: string;
	priority: number;
}

export interface ModelTierCatalogRow {
	id: string;
	stt_kind: "whisper" | "parakeet";
	stt_model_id: string | null;
	llm_model_id: string | null;
	name_key: string | null;
	tagline_key: string | null;
	name: string | null;
	tagline: string | null;
	status: string;
	priority: number;
}

export interface IntegrationCatalogRow {
	slug: string;
	display_name: string;
	auth_kind: string;
	/** A JSON list. */
	capabilities: string;
	status: string;
	priority: number;
}

/** Holds no secret: credentials are kept encrypted outside the database. */
export interface IntegrationConnectionRow {
	slug: string;
	account_label: string | null;
	target_id: string | null;
	target_name: string | null;
	connected_at: string | null;
	last_push_at: string | null;
	last_error: string | null;
	/** A JSON list of destinations. */
	recent_targets: string | null;
	footer_enabled: Flag;
}
