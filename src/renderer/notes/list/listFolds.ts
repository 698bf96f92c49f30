import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";

const IS_FOLDED = "listCollapsed";
const FOLDED_PARENTS = "notes.collapsedParents";

interface ListFolds {
	/** The whole list, to a strip. */
	isFolded: boolean;
	/** Notes whose sub notes are hidden. */
	foldedParents: ReadonlySet<number>;
}
function storedParents(): ReadonlySet<number> {
	try {
		const stored: unknown = JSON.parse(localStorage.getItem(FOLDED_PARENTS) ?? "[]");
		return new Set(Array.isArray(stored) ? stored.filter(Number.isInteger) : []);
	} catch {
		return new Set(); // nothing is hidden then
	}
}

export function createListFolds() {
	const store = createStore<ListFolds>(() => ({
		isFolded: localStorage.getItem(IS_FOLDED) === "true",
		foldedParents: storedParents(),
	}));
	const { getState, setState } = store;
	let beforeFocus: boolean | null = null;

	const fold = (isFolded: boolean) => {
		setState({ isFolded });
		localStorage.setItem(IS_FOLDED, String(isFolded));
	};
	const keepParents = (foldedParents: ReadonlySet<number>) => {
		setState({ foldedParents });
		localStorage.setItem(FOLDED_PARENTS, JSON.stringify([...foldedParents]));
	};
	return {
		store,
		toggleList: () => fold(!getState().isFolded),
		/** Nothing but the note; a second time brings back what was there. */
		toggleFocusMode: () => {
			const before = beforeFocus;
			beforeFocus = before === null ? getState().isFolded : null;
			fold(before ?? true);
		},
		toggleParent: (noteId: number) => {
			const next = new Set(getState().foldedParents);
			if (!next.delete(noteId)) next.add(noteId);
			keepParents(next);
		},
		/** After it got a new sub note. */
		unfoldParent: (noteId: number) => {
			const next = new Set(getState().foldedParents);
			if (next.delete(noteId)) keepParents(next);
		},
	};
}

// One for each window.
export const listFolds = createListFolds();
export const useListFolds = (): ListFolds => useStore(listFolds.store);
