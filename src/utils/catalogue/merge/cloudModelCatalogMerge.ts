import type {
	BuiltInCatalogue,
	CloudModelDefinition,
	TranscriptionModelDefinition,
} from "#models/builtInCatalogue.ts";
import type { SelectableCloudCatalog } from "#utils/catalogue/catalogueRecords.ts";
import { layRowOver } from "./layRowOver.ts";
import { selectableProviders } from "./selectableProviders.ts";

/** A row of the hosted catalogue as the store hands it out; null says nothing. */
export interface CloudCatalogRow {
	provider_id: string;
	model_id: string;
	/** "llm" or "stt". */
	model_type?: string;
	model_name?: string | null;
	description?: string | null;
	description_key?: string | null;
	context_length?: number | null;
	token_param?: string | null;
	supports_temperature?: boolean | null;
	supports_thinking?: boolean | null;
	recommended?: boolean | null;
	streaming?: boolean | null;
	status?: string;
	priority?: number | null;
}
type CloudSections = Pick<BuiltInCatalogue, "cloudProviders" | "transcriptionProviders">;
type Placing = "added" | "overridden" | "dropped";
/** Retired models included, so that whoever has chosen one can go on with it. */
export type MergedCloudCatalog = CloudSections & Record<Placing, number>;

const SECTION_BY_MODEL_TYPE = new Map<string, keyof CloudSections>([
	["llm", "cloudProviders"],
	["stt", "transcriptionProviders"],
]);
/** Neither the id nor the provider: what users have chosen refers to them. */
const OVERRIDABLE_FIELDS = [
	"name",
	"description",
	"descriptionKey",
	"contextLength",
	"tokenParam",
	"supportsTemperature",
	"supportsThinking",
	"recommended",
	"streaming",
	"priority",
] as const;

/**
 * The built-in catalogue with the hosted rows laid over it. A row may correct, add or hide a model of a provider that
 * there is; a new provider would need more than a row can bring.
 */
export function mergeCloudModelCatalog(
	{ cloudProviders, transcriptionProviders }: CloudSections,
	rows: readonly CloudCatalogRow[],
): MergedCloudCatalog {
	const merged = structuredClone({ cloudProviders, transcriptionProviders });
	const counts = { added: 0, overridden: 0, dropped: 0 };
	for (const row of rows) counts[place(merged, row)]++;
	for (const { models } of [...merged.cloudProviders, ...merged.transcriptionProviders]) {
		models.sort((one, other) => rank(one) - rank(other)); // those without a priority stay in their order, behind
	}
	return { ...merged, ...counts };
}
const rank = ({ priority }: { priority?: number }): number => priority ?? Number.MAX_VALUE;

function place(merged: CloudSections, row: CloudCatalogRow): Placing {
	const section = SECTION_BY_MODEL_TYPE.get(row.model_type?.trim() || "llm");
	const modelId = row.model_id.trim();
	const providers: { id: string; models: { id: string; name: string }[] }[] = section ? merged[section] : [];
	const models = providers.find(({ id }) => id === row.provider_id.trim())?.models;
	if (!models || !modelId) return "dropped";

	const index = models.findIndex(({ id }) => id === modelId);
	const existing = models[index];
	const model = layRowOver(
		existing ?? { id: modelId, name: modelId, description: "" },
		inCatalogueTerms(row),
		OVERRIDABLE_FIELDS,
	);
	if (existing) models[index] = model;
	else models.push(model);
	return existing ? "overridden" : "added";
}
const inCatalogueTerms = (row: CloudCatalogRow) => ({
	name: row.model_name,
	description: row.description,
	descriptionKey: row.description_key,
	contextLength: (row.context_length ?? 0) > 0 ? row.context_length : null,
	tokenParam: row.token_param,
	supportsTemperature: row.supports_temperature,
	supportsThinking: row.supports_thinking,
	recommended: row.recommended,
	streaming: row.streaming,
	priority: row.priority,
	status: row.status?.trim(),
});

export const selectableCloudCatalog = (catalogue: CloudSections): SelectableCloudCatalog => ({
	cloudProviders: selectableProviders(catalogue.cloudProviders),
	transcriptionProviders: selectableProviders(catalogue.transcriptionProviders),
});

/** The first of this id; providers of language models come before those of speech. */
export function findCloudModelById(
	{ cloudProviders, transcriptionProviders }: CloudSections,
	modelId: string,
): CloudModelDefinition | TranscriptionModelDefinition | undefined {
	for (const { models } of [...cloudProviders, ...transcriptionProviders]) {
		const model = models.find(({ id }) => id === modelId);
		if (model) return model;
	}
	return undefined;
}
