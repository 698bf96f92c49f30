import type {
	CloudProviderData,
	LocalProviderData,
	ModelDefinition,
	ModelTierEntry,
	ParakeetModelInfo,
	TranscriptionProviderData,
	WhisperModelInfo,
} from "#models/builtInCatalogue.ts";

/** A rung of the model ladder with both of its models. */
export interface ResolvedModelTier extends ModelTierEntry {
	stt: (WhisperModelInfo | ParakeetModelInfo) & { id: string; sizeBytes: number };
	llm: ModelDefinition & { providerId: string };
}

/** What windows see of the catalogue of this machine's models. */
export interface SelectableLocalCatalog {
	/** Grows with every change; a lower one is stale. */
	revision: number;
	localProviders: LocalProviderData[];
	whisperModels: Record<string, WhisperModelInfo>;
	parakeetModels: Record<string, ParakeetModelInfo>;
	tiers: ResolvedModelTier[];
}
export interface SelectableCloudCatalog {
	cloudProviders: CloudProviderData[];
	transcriptionProviders: TranscriptionProviderData[];
}

export interface ModelWithStatus extends ModelDefinition {
	providerId: string;
	providerName: string;
	isDownloaded: boolean;
	/** null unless downloaded. */
	path: string | null;
}
