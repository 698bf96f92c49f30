import { create } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import type { CloudScopeModel } from "#types/account.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { hydrateCloudContextLengths } from "./modelContextLength.ts";

const MOST_ATTEMPTS = 3;
const PAUSE_MS = 1500;
const NO_MODELS = "No cloud models available. Check your connection and Supabase configuration.";

interface ProviderModelsState {
	/** By the role that they serve. */
	models: Record<string, CloudScopeModel[]>;
	/** Epoch milliseconds. */
	lastSynced: number | null;
	isLoading: boolean;
	error: string | null;
	initAttempts: number;
	/** For a window that has no other source: asks again when there is nothing yet. */
	init(): Promise<void>;
	refresh(): Promise<void>;
}

/** Which hosted models the roles may use. Without them the catalogue alone decides. */
export const useProviderModelsStore = create<ProviderModelsState>()((set, get) => {
	/** Answers whether there was anything. */
	const read = async (): Promise<boolean> => {
		const { success, data } = await bridge.getLocalCloudModels();
		if (!success || Object.keys(data).length === 0) return false;
		hydrateCloudContextLengths(Object.values(data).flat());
		set({ models: data, lastSynced: Date.now() });
		return true;
	};
	/** One load at a time; the rows loaded earlier outlive a failure. */
	const load = async (attempt: () => Promise<boolean>) => {
		if (get().isLoading) return;
		set({ isLoading: true, error: null });
		const error = await attempt().then((found) => (found ? null : NO_MODELS), errorMessage);
		set({ isLoading: false, error });
	};

	return {
		models: {},
		lastSynced: null,
		isLoading: false,
		error: null,
		initAttempts: 0,
		init: () =>
			load(async () => {
				for (let attempt = 1; ; attempt++) {
					set({ initAttempts: attempt });
					try {
						if (await read()) return true;
						const synced = await bridge.syncProviderModels();
						if (!synced.success && synced.error === "supabase-not-configured") return false;
						if (await read()) return true;
						if (attempt === MOST_ATTEMPTS) return false;
					} catch (error) {
						if (attempt === MOST_ATTEMPTS) throw error;
					}
					await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
				}
			}),
		refresh: () =>
			load(async () => {
				await bridge.syncProviderModels();
				return read();
			}),
	};
});
