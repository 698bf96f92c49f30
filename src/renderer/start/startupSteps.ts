import { bridge } from "#renderer/app/bridge.ts";

/** What a start does with a session of the user's account. */
export const accountSteps = {
	/** Answers whether the account held settings. */
	restoreSettings: async (): Promise<{ pulled?: boolean }> => ({}),
	syncIntegrations: async (): Promise<unknown> => bridge.integrationsSyncCatalog(),
};

/**
 * What every start refreshes, one after another: a store is filled after the sync that feeds it, and what judges the
 * catalogues comes last. A failing step never stops a start. No catalogue can be refreshed yet.
 */
export const catalogueSteps: (() => Promise<unknown>)[] = [];
