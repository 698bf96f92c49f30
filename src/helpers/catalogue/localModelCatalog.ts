/*
 * Joins the built-in models with the stored rows and answers questions about the result. Two memos
 * hold the work: one for the merged models, one for the tiers, which are resolved against the
 * first. All getters read through these memos, so a change in the store shows only after
 * `invalidate` has dropped both.
 */
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import { builtInCatalogue, type LocalProviderData, type ModelDefinition } from "#models/builtInCatalogue.ts";
import type { ResolvedModelTier, SelectableLocalCatalog } from "#utils/catalogue/catalogueRecords.ts";
import {
	type MergedLocalCatalog,
	mergeLocalModelCatalog,
} from "#utils/catalogue/merge/localModelCatalogMerge.ts";
import { mergeModelTiers, resolveModelTiers } from "#utils/catalogue/merge/modelTierMerge.ts";
import { selectableProviders } from "#utils/catalogue/merge/selectableProviders.ts";
import type { Log } from "#utils/lib/log.ts";
import { catalogueMemo } from "./catalogueMemo.ts";

/**
 * Every model that this machine can run: what came with the application, as the last known rows of the hosted catalogue
 * correct it. Retired models stay in all answers but `getSelectableCatalog`, and so go on working where they are installed.
 */
export class LocalModelCatalog {
	private revision = 1;
	private readonly merged;
	private readonly ladder;

	constructor(
		store: Pick<DatabaseManager, "getLocalModelCatalog" | "getModelTierCatalog">,
		private readonly log: Log,
	) {
		this.merged = catalogueMemo({
			name: "Local model catalog",
			log,
			readRows: () => store.getLocalModelCatalog(),
			merge: (rows) => mergeLocalModelCatalog(builtInCatalogue, rows),
		});
		// Its merge reads `this.merged`, so asking for the tiers can set off the merge of the
		// models as well.
		this.ladder = catalogueMemo({
			name: "Model tier catalog",
			log,
			readRows: () => store.getModelTierCatalog(),
			merge: (rows) => this._resolve(mergeModelTiers(builtInCatalogue.modelTiers, rows)),
		});
	}

	/** The stored rows have changed. Answers the new revision. */
	invalidate(): number {
		// Both have to go together: tiers kept from before would still be resolved against the
		// models of the older rows.
		this.merged.drop();
		this.ladder.drop();
		// Counts up before it answers, so the first call gives 2, the number that the next
		// selectable catalogue carries.
		return ++this.revision;
	}

	getMergedCatalog(): MergedLocalCatalog {
		return this.merged.get();
	}
	getLocalProviders(): MergedLocalCatalog["localProviders"] {
		return this.merged.get().localProviders;
	}
	getWhisperModels(): MergedLocalCatalog["whisperModels"] {
		return this.merged.get().whisperModels;
	}
	getParakeetModels(): MergedLocalCatalog["parakeetModels"] {
		return this.merged.get().parakeetModels;
	}
	/**
	 * Searches provider by provider and stops at the first match, so if two providers list the
	 * same id, the earlier one wins. Hidden models are found, too.
	 */
	findLocalModelById(modelId: string): { model: ModelDefinition; provider: LocalProviderData } | null {
		for (const provider of this.getLocalProviders()) {
			const model = provider.models.find(({ id }) => id === modelId);
			if (model) return { model, provider };
		}
		return null;
	}
	getModelTiers(): ResolvedModelTier[] {
		return this.ladder.get().tiers;
	}
	/** What windows offer. */
	getSelectableCatalog(): SelectableLocalCatalog {
		const { localProviders, whisperModels, parakeetModels } = this.merged.get();
		return {
			revision: this.revision,
			localProviders: selectableProviders(localProviders),
			whisperModels: withoutHidden(whisperModels),
			parakeetModels: withoutHidden(parakeetModels),
			tiers: this.getModelTiers(),
		};
	}

	/**
	 * Keeps the other fields of the ladder and replaces its tiers with the resolved ones. Tiers
	 * that didn't resolve are only logged, so a bad row doesn't fail the rest.
	 */
	private _resolve(ladder: ReturnType<typeof mergeModelTiers>) {
		const { tiers, unresolved } = resolveModelTiers(ladder.tiers, this.merged.get());
		if (unresolved.length > 0) {
			this.log.warn("Model tiers withheld: their models did not resolve", unresolved, "startup");
		}
		return { ...ladder, tiers };
	}
}

/**
 * A model without the flag counts as visible. Builds a new record, so the memo's own keeps its
 * hidden models.
 */
const withoutHidden = <T extends { hidden?: boolean }>(models: Record<string, T>): Record<string, T> =>
	Object.fromEntries(Object.entries(models).filter(([, { hidden }]) => !hidden));
