import { bridge } from "#renderer/app/bridge.ts";

/** What a start does with a session of the user's account. */
export const accountSteps = {
	/** Answers whether the account held settings. */
	restoreSettings: async (): Promise<{ pulled?: boolean }> => ({}),
	syncIntegrations: async (): Promise<unknown> => bridge.integrationsSyncCatalog(),
};

/** Small windows never need them, and the others only behind the first paint. */
const catalogues = () => import("#renderer/catalogue/catalogueStores.ts");
const roleModels = () => import("#renderer/catalogue/providerModelsStore.ts");

/**
 * What every start refreshes, one after another: a store is filled after the sync that feeds it, and what judges the
 * catalogues comes last. A failing step never stops a start.
 */
export const catalogueSteps: (() => Promise<unknown>)[] = [
	() => bridge.localModelCatalogSync(),
	async () => (await catalogues()).useLocalCatalogStore.getState().hydrate(),
	async () => (await roleModels()).useProviderModelsStore.getState().refresh(),
	async () => (await catalogues()).useCloudCatalogStore.getState().hydrate(),
];
