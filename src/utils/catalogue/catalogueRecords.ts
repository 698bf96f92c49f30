import type {
	CloudProviderData,
	LocalProviderData,
	ModelDefinition,
	ModelTierEntry,
	ParakeetModelInfo,
	TranscriptionProviderData,
	WhisperModelInfo,
} from "#models/builtInCatalogue.ts";

/** Set by the hosted catalogue. A hidden model is offered nowhere and still works where it is installed. */
interface CatalogueMarks {
	hidden?: boolean;
	deprecated?: boolean;
}

/** A rung of the model ladder with both of its models. */
export interface ResolvedModelTier extends ModelTierEntry, Pick<CatalogueMarks, "hidden"> {
	stt: (WhisperModelInfo | ParakeetModelInfo) & CatalogueMarks & { id: string; sizeBytes: number };
	llm: ModelDefinition & CatalogueMarks & { providerId: string };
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

export interface ModelWithStatus extends ModelDefinition, CatalogueMarks {
	providerId: string;
	providerName: string;
	isDownloaded: boolean;
	/** null unless downloaded. */
	path: string | null;
}
