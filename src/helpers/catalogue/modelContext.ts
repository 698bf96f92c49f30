import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import {
	cloudTierWindow,
	contextLengthOf,
	enterpriseWindow,
	syncedWindows,
} from "#utils/catalogue/contextLength.ts";
import { resolveEffectiveContext } from "#utils/reasoning/contextBudget.ts";
import type { CloudModelCatalog } from "./cloudModelCatalog.ts";
import type { LocalModelCatalog } from "./localModelCatalog.ts";
import type { MachineProfiler } from "./machineProfiler.ts";

interface ModelContextNeeds {
	databaseManager: Pick<DatabaseManager, "getCloudModels">;
	localModelCatalog: Pick<LocalModelCatalog, "findLocalModelById">;
	cloudModelCatalog: Pick<CloudModelCatalog, "findCloudModelById">;
	machineProfiler: Pick<MachineProfiler, "getCachedMachineProfile">;
}

/** How many tokens a model takes. Asked for each request that is planned, so nothing here reads the store twice. */
export class ModelContext {
	private synced: ReturnType<typeof syncedWindows> | null = null;

	constructor(private readonly needs: ModelContextNeeds) {}

	/** The stored rows have changed. */
	invalidate(): void {
		this.synced = null;
	}

	/** null: nobody knows, and the caller plans with a modest number of its own. */
	getModelContextLength(modelId: string): number | null {
		return contextLengthOf(modelId, [
			(id) => (this.synced ??= syncedWindows(this.needs.databaseManager.getCloudModels())).get(id),
			(id) => this.getEffectiveLocalContextLength(id),
			(id) => findWindow(this.needs.cloudModelCatalog.findCloudModelById(id)),
			enterpriseWindow,
			cloudTierWindow,
		]);
	}

	/** What the local server holds with this model on this computer; null for any other model. */
	getEffectiveLocalContextLength(modelId: string): number | null {
		const found = this.needs.localModelCatalog.findLocalModelById(modelId);
		return (
			found && resolveEffectiveContext(found.model, this.needs.machineProfiler.getCachedMachineProfile())
		);
	}
}
/** Models of speech have none. */
const findWindow = (model: object | undefined): number | null =>
	model && "contextLength" in model ? Number(model.contextLength) : null;
