import { createStore, type StoreApi } from "zustand/vanilla";
import type { ListedNote } from "#types/store.ts";

interface SearchState<T> {
	query: string;
	/** Null while nothing is searched for. */
	found: T[] | null;
	/** The answer to this query hasn't come yet. */
	isSearching: boolean;
	/** What was found belongs to an earlier query. */
	isBehind: boolean;
	search(query: string): void;
	/** Somebody waits for the answer. */
	hurry(): void;
	/** What may have been found is another now; null when it is gone. */
	follow(id: number, item: T | null): void;
}
interface SearchNeeds<T> {
	find(query: string): Promise<T[]>;
	/** Only the last query is sent, once nobody has typed for so long. */
	pauseMs: number;
}
/** A search that fails leaves what was found before: it is behind then, and nothing is searched for any more. */
export function createSearch<T extends { id: number } = ListedNote>({
	find,
	pauseMs,
}: SearchNeeds<T>): StoreApi<SearchState<T>> {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const store: StoreApi<SearchState<T>> = createStore((set, get) => ({
		query: "",
		found: null,
		isSearching: false,
		isBehind: false,
		search: (query) => {
			clearTimeout(timer);
			if (!query.trim()) return set({ query, found: null, isSearching: false, isBehind: false });
			// Asked once more, the same words still have what they have found
			set({ query, isSearching: true, isBehind: get().isBehind || query !== get().query });
			timer = setTimeout(() => void send(query), pauseMs);
		},
		hurry: () => {
			clearTimeout(timer);
			void send(store.getState().query);
		},
		follow: (id, changed) => {
			const { found } = store.getState();
			if (!found?.some((item) => item.id === id)) return;
			set({ found: found.flatMap((item) => (item.id === id ? (changed ?? []) : item)) });
		},
	}));
	const send = async (query: string) => {
		const found = await find(query).catch(() => null);
		// a slow old answer must not replace a newer one
		if (query !== store.getState().query) return;
		store.setState(found ? { found, isSearching: false, isBehind: false } : { isSearching: false });
	};
	return store;
}
