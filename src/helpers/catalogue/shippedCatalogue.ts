import { builtInCatalogue, type ModelTierEntry } from "#models/builtInCatalogue.ts";
import type {
	ResolvedModelTier,
	SelectableCloudCatalog,
	SelectableLocalCatalog,
} from "#utils/catalogue/catalogueRecords.ts";

const { localProviders, whisperModels, parakeetModels, cloudProviders, transcriptionProviders, modelTiers } =
	builtInCatalogue;
const BYTES_PER_MB = 1_048_576;

/** What came with the application. Nothing corrects it yet, so that it never changes while it runs. */
export const getSelectableCatalog = (): SelectableLocalCatalog => ({
	revision: 1,
	localProviders,
	whisperModels,
	parakeetModels,
	tiers: modelTiers.flatMap(resolveTier).toSorted((one, other) => one.priority - other.priority),
});

export const getSelectableCloudCatalog = (): SelectableCloudCatalog => ({
	cloudProviders,
	transcriptionProviders,
});

/** A rung with one of its models missing could be neither downloaded nor used. */
function resolveTier(tier: ModelTierEntry): ResolvedModelTier[] {
	const speechModels = tier.sttKind === "parakeet" ? parakeetModels : whisperModels;
	const stt = speechModels[tier.sttModelId];
	const [llm] = localProviders.flatMap(({ id: providerId, models }) =>
		models.filter(({ id }) => id === tier.llmModelId).map((model) => ({ ...model, providerId })),
	);
	if (!stt || !llm) return [];
	return [{ ...tier, stt: { ...stt, id: tier.sttModelId, sizeBytes: stt.sizeMb * BYTES_PER_MB }, llm }];
}
