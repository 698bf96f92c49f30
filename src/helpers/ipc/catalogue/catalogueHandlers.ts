/*
 * Gives the windows the catalogues of local and cloud models, starts their syncs, and reports on
 * the machine they would run on. The getters answer from what the catalogues and the database hold
 * at that moment, while the syncs are separate calls whose results are passed straight on. What
 * depends on the hardware goes through the machine profiler first.
 */
import type { cloud } from "#bridge/contract/cloud.ts";
import type { engines } from "#bridge/contract/engines.ts";
import type { models } from "#bridge/contract/models.ts";
import type { reasoning } from "#bridge/contract/reasoning.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { CatalogueSync } from "#helpers/catalogue/catalogueSync.ts";
import type { CloudModelCatalog } from "#helpers/catalogue/cloudModelCatalog.ts";
import type { LocalModelCatalog } from "#helpers/catalogue/localModelCatalog.ts";
import type { MachineProfiler } from "#helpers/catalogue/machineProfiler.ts";
import type { ModelContext } from "#helpers/catalogue/modelContext.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { CloudScopeModel } from "#types/account.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

interface CatalogueNeeds {
	databaseManager: Pick<DatabaseManager, "getCloudModels">;
	localModelCatalog: LocalModelCatalog;
	cloudModelCatalog: CloudModelCatalog;
	catalogueSync: CatalogueSync;
	modelContext: ModelContext;
	machineProfiler: MachineProfiler;
}

/** Which models there are, how much they take, and what this computer can hold. */
export const catalogueHandlers = (hub: CatalogueNeeds) =>
	({
		localModelCatalogGet: () => ({ success: true, catalog: hub.localModelCatalog.getSelectableCatalog() }),
		localModelCatalogSync: () => hub.catalogueSync.syncLocalModelCatalog(),
		cloudModelCatalogGet: () => ({
			success: true,
			catalog: hub.cloudModelCatalog.getSelectableCloudCatalog(),
		}),
		syncProviderModels: () => hub.catalogueSync.syncCloudCatalogAndBroadcast(),
		getLocalCloudModels: () => {
			const data: Record<string, CloudScopeModel[]> = {};
			// Groups the rows by scope and keeps their order within it. The first row of a scope
			// makes its list: rows of scopes a, b, a give a list of two under a and one under b.
			// Without rows the answer is an empty object, still a success.
			for (const row of hub.databaseManager.getCloudModels()) (data[row.scope_type] ??= []).push(row);
			return { success: true, data };
		},

		getSystemHardwareProfile: () =>
			hub.machineProfiler.getMachineProfile().catch((error: unknown) => {
				debugLogger.warn("Failed to read machine profile", { error: errorMessage(error) }, "startup");
				return null;
			}),
		getLocalModelContextWindow: async (modelId) => {
			// The length is worked out without a wait of its own, so the profile has to be ready
			// before it is asked for.
			await hub.machineProfiler.primeMachineProfile();
			return { success: true, contextTokens: hub.modelContext.getEffectiveLocalContextLength(modelId) };
		},
	}) satisfies Partial<
		HandlersOf<typeof models> &
			HandlersOf<typeof cloud> &
			HandlersOf<typeof engines> &
			HandlersOf<typeof reasoning>
	>;
