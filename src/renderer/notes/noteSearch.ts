import { createStore, type StoreApi } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { ListedNote } from "#types/store.ts";

export interface NoteSearchState {
	query: string;
	/** Null while nothing is searched for. */
	found: ListedNote[] | null;
	hasFailed: boolean;
	search(query: string): Promise<void>;
}
export const createNoteSearch = (main: Pick<AppBridge, "searchNotes">): StoreApi<NoteSearchState> => {
	let latest = 0;
	return createStore((set) => ({
		query: "",
		found: null,
		hasFailed: false,
		search: async (query) => {
			const request = ++latest;
			set({ query });
			const found = query.trim() ? await main.searchNotes(query).catch(() => undefined) : null;
			if (request !== latest) return; // a slow old answer must not replace a newer one
			set(found === undefined ? { found: [], hasFailed: true } : { found, hasFailed: false });
		},
	}));
};
