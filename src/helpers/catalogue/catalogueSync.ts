import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { Result } from "#types/result.ts";
import type { Log } from "#utils/lib/log.ts";
import type { CloudModelCatalog } from "./cloudModelCatalog.ts";
import { type Pulled, pull } from "./hostedTables.ts";
import type { LocalModelCatalog } from "./localModelCatalog.ts";
import type { ModelContext } from "./modelContext.ts";

interface CatalogueSyncNeeds {
	databaseManager: DatabaseManager;
	localModelCatalog: Pick<LocalModelCatalog, "invalidate">;
	cloudModelCatalog: Pick<CloudModelCatalog, "invalidate">;
	modelContext: Pick<ModelContext, "invalidate">;
	broadcastToWindows: Broadcasting["broadcastToWindows"];
	log: Log;
	env?: NodeJS.ProcessEnv;
}

/** Fetches what the maker publishes about models, and tells all windows when there is something new. */
export class CatalogueSync {
	private readonly needs: Required<CatalogueSyncNeeds>;
	private cloudPull: Promise<[catalogue: Pulled, scopes: Pulled]> | null = null;

	constructor(needs: CatalogueSyncNeeds) {
		this.needs = { env: process.env, ...needs };
	}

	/** Answers for the models alone: without new rungs, the built-in ladder goes on serving. */
	async syncLocalModelCatalog(): Promise<Pulled> {
		const { localModelCatalog, broadcastToWindows } = this.needs;
		const pulls = [pull("local_model_catalog", this.needs), pull("model_tier_catalog", this.needs)] as const;
		const [models, tiers] = await Promise.all(pulls);
		if (models.success || tiers.success) {
			broadcastToWindows("local-model-catalog-updated", { revision: localModelCatalog.invalidate() });
		}
		return models;
	}

	/** Calls at the same time share one answer: two that write in turn would leave a mixture of both. */
	async syncCloudCatalogAndBroadcast(): Promise<Result> {
		const { cloudModelCatalog, modelContext, broadcastToWindows } = this.needs;
		const pullBoth = () =>
			Promise.all([pull("provider_models", this.needs), pull("scope_providers", this.needs)]);
		this.cloudPull ??= pullBoth().finally(() => {
			this.cloudPull = null;
		});
		const [catalogue, scopes] = await this.cloudPull;
		if (!catalogue.success && !scopes.success) return catalogue;
		modelContext.invalidate();
		broadcastToWindows("cloud-model-catalog-updated", { revision: cloudModelCatalog.invalidate() });
		return { success: true };
	}
}
