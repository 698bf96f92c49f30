import { bridge } from "#renderer/app/bridge.ts";
import { getTextReader } from "#renderer/settings/selectors.ts";
import { settle } from "#utils/lib/settle.ts";

/** What a start does with a session of the user's account. */
export const accountSteps = {
	/** Answers whether the account held settings. */
	restoreSettings: async (): Promise<{ pulled?: boolean }> => ({}),
	syncIntegrations: async (): Promise<unknown> => bridge.integrationsSyncCatalog(),
};

/** Without a hosted database the built-in catalogue is all there is: nothing is loaded for it, and nothing waits. */
async function refreshCatalogues(): Promise<void> {
	const synced = await settle(bridge.localModelCatalogSync());
	if (!synced.success && synced.error === "supabase-not-configured") return;
	const { useLocalCatalogStore, useCloudCatalogStore } = await import(
		"#renderer/catalogue/catalogueStores.ts"
	);
	const { useProviderModelsStore } = await import("#renderer/catalogue/providerModelsStore.ts");
	await useLocalCatalogStore.getState().hydrate();
	await useProviderModelsStore.getState().refresh();
	await useCloudCatalogStore.getState().hydrate();
}

/** Only a window that has such a model to look after loads what that needs. */
async function repairAssignments(): Promise<void> {
	const { provider, model } = getTextReader();
	if (provider !== "local" || !model) return;
	const { repairStaleLocalModelAssignments } = await import("#renderer/catalogue/repairModelAssignment.ts");
	await repairStaleLocalModelAssignments();
}

/** What every start refreshes, one after another; what judges the catalogues comes last. A failing step never stops a start. */
export const catalogueSteps: (() => Promise<unknown>)[] = [refreshCatalogues, repairAssignments];
