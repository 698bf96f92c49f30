import { createStore, type StoreApi } from "zustand/vanilla";
import type { ListedNote } from "#types/store.ts";

export interface NoteSearchState {
	query: string;
	/** Null while nothing is searched for. */
	found: ListedNote[] | null;
	/** The answer to this query hasn't come yet. */
	isSearching: boolean;
	search(query: string): void;
}
interface NoteSearchNeeds {
	find(query: string): Promise<ListedNote[]>;
	/** Only the last query is sent, once nobody has typed for so long. */
	pauseMs: number;
}
/** A search that fails leaves what was found before. */
export function createNoteSearch({ find, pauseMs }: NoteSearchNeeds): StoreApi<NoteSearchState> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	return createStore((set, get) => ({
		query: "",
		found: null,
		isSearching: false,
		search: (query) => {
			clearTimeout(timer);
			if (!query.trim()) return set({ query, found: null, isSearching: false });
			set({ query, isSearching: true });
			timer = setTimeout(async () => {
				const found = await find(query).catch(() => get().found);
				if (query === get().query) set({ found, isSearching: false }); // a slow old answer must not replace a newer one
			}, pauseMs);
		},
	}));
}
