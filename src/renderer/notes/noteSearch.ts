import { createStore, type StoreApi } from "zustand/vanilla";
import type { ListedNote } from "#types/store.ts";

interface SearchState<T> {
	query: string;
	/** Null while nothing is searched for. */
	found: T[] | null;
	/** The answer to this query hasn't come yet. */
	isSearching: boolean;
	search(query: string): void;
	/** What may have been found is another now; null when it is gone. */
	follow(id: number, item: T | null): void;
}
interface SearchNeeds<T> {
	find(query: string): Promise<T[]>;
	/** Only the last query is sent, once nobody has typed for so long. */
	pauseMs: number;
}
/** A search that fails leaves what was found before. */
export function createNoteSearch<T extends { id: number } = ListedNote>({
	find,
	pauseMs,
}: SearchNeeds<T>): StoreApi<SearchState<T>> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const store: StoreApi<SearchState<T>> = createStore((set) => ({
		query: "",
		found: null,
		isSearching: false,
		search: (query) => {
			clearTimeout(timer);
			if (!query.trim()) return set({ query, found: null, isSearching: false });
			set({ query, isSearching: true });
			timer = setTimeout(() => void send(query), pauseMs);
		},
		follow: (id, changed) => {
			const { found } = store.getState();
			if (!found?.some((item) => item.id === id)) return;
			set({ found: found.flatMap((item) => (item.id === id ? (changed ?? []) : item)) });
		},
	}));
	const send = async (query: string) => {
		const found = await find(query).catch(() => store.getState().found);
		// a slow old answer must not replace a newer one
		if (query === store.getState().query) store.setState({ found, isSearching: false });
	};
	return store;
}
