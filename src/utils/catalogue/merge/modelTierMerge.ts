import type { ModelTierEntry } from "#models/builtInCatalogue.ts";
import type { ResolvedModelTier } from "#utils/catalogue/catalogueRecords.ts";
import { layRowOver } from "./layRowOver.ts";
import type { MergedLocalCatalog } from "./localModelCatalogMerge.ts";

/** A row of the hosted ladder as the store hands it out. */
export interface TierCatalogRow {
	id: string;
	sttKind?: string;
	sttModelId?: string | null;
	llmModelId?: string | null;
	nameKey?: string | null;
	taglineKey?: string | null;
	name?: string | null;
	tagline?: string | null;
	status?: string;
	priority?: number;
}
/** Not the id, under which users have chosen a rung. */
const OVERRIDABLE_FIELDS = [
	"sttKind",
	"sttModelId",
	"llmModelId",
	"name",
	"nameKey",
	"tagline",
	"taglineKey",
	"priority",
] as const satisfies (keyof TierCatalogRow)[];

const BYTES_PER_MB = 1_048_576;

/** The built-in ladder with the hosted rows laid over it, in the order in which rungs are offered. */
export function mergeModelTiers(
	builtIn: readonly ModelTierEntry[],
	rows: readonly TierCatalogRow[],
): { tiers: ModelTierEntry[]; added: number; overridden: number; dropped: number } {
	const tiers = new Map(builtIn.map((tier) => [tier.id, tier]));
	const counts = { added: 0, overridden: 0, dropped: 0 };
	for (const row of rows) {
		const existing = tiers.get(row.id);
		const tier = layRowOver(existing ?? ({ id: row.id } as ModelTierEntry), row, OVERRIDABLE_FIELDS);
		if (existing || isWhole(tier)) {
			tiers.set(row.id, tier);
			counts[existing ? "overridden" : "added"]++;
		} else counts.dropped++;
	}
	const inOrder = [...tiers.values()].toSorted(
		(one, other) => one.priority - other.priority || one.id.localeCompare(other.id),
	);
	return { tiers: inOrder, ...counts };
}
/** A new rung must say itself what it consists of. */
const isWhole = ({ id, sttKind, sttModelId, llmModelId }: ModelTierEntry): boolean =>
	["whisper", "parakeet"].includes(sttKind) && [id, sttModelId, llmModelId].every((text) => text?.trim());

type Catalogue = Pick<MergedLocalCatalog, "localProviders" | "whisperModels" | "parakeetModels">;
/** A rung with one of its models missing could be neither downloaded nor used, so it is left out and named. */
export function resolveModelTiers(
	tiers: readonly ModelTierEntry[],
	catalogue: Catalogue,
): { tiers: ResolvedModelTier[]; unresolved: string[] } {
	const resolved: ResolvedModelTier[] = [];
	const unresolved: string[] = [];
	for (const tier of tiers) {
		if (tier.hidden) continue;
		const stt = findSttModel(tier, catalogue);
		const llm = findLlmModel(tier, catalogue);
		if (stt && llm) resolved.push({ ...tier, stt, llm });
		else unresolved.push(tier.id);
	}
	return { tiers: resolved, unresolved };
}
function findSttModel(
	{ sttKind, sttModelId: id }: ModelTierEntry,
	{ parakeetModels, whisperModels }: Catalogue,
): ResolvedModelTier["stt"] | null {
	const models = sttKind === "parakeet" ? parakeetModels : whisperModels;
	const model = Object.hasOwn(models, id) && models[id];
	return model ? { ...model, id, sizeBytes: model.sizeBytes || model.sizeMb * BYTES_PER_MB } : null;
}
function findLlmModel(
	{ llmModelId }: ModelTierEntry,
	{ localProviders }: Catalogue,
): ResolvedModelTier["llm"] | null {
	for (const { id: providerId, models } of localProviders) {
		const model = models.find(({ id }) => id === llmModelId);
		if (model) return { ...model, providerId };
	}
	return null;
}
