import { useEffect } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import type { IntegrationListItem } from "#types/integrations.ts";
import { settle } from "#utils/lib/settle.ts";

interface IntegrationsState {
	items: readonly IntegrationListItem[];
	isLoading: boolean;
	secureStorageAvailable: boolean;
}

/** The main process changes connections by itself, such as when Slack refuses a token. */
export function createIntegrations(
	main: Pick<AppBridge, "integrationsList" | "onIntegrationsConnectionChanged">,
) {
	const store = createStore<IntegrationsState>(() => ({
		items: [],
		isLoading: true,
		secureStorageAvailable: true,
	}));
	let latest = 0;
	let isFollowing = false;
	async function refresh(): Promise<IntegrationsState> {
		const request = ++latest;
		const listed = await settle(main.integrationsList());
		if (request === latest)
			store.setState({
				items: listed.success ? listed.items : [],
				isLoading: false,
				secureStorageAvailable: !listed.success || listed.secureStorageAvailable,
			});
		return store.getState();
	}
	/** Nobody asks before a screen needs to know. */
	function follow(): void {
		if (isFollowing) return;
		isFollowing = true;
		main.onIntegrationsConnectionChanged(() => void refresh());
		void refresh();
	}
	return { store, refresh, follow };
}

// One for each window.
const integrations = createIntegrations(bridge);
export const refreshIntegrations = integrations.refresh;
export function useIntegrations(): IntegrationsState {
	useEffect(() => integrations.follow(), []);
	return useStore(integrations.store);
}
