import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { createNoteSearch } from "#renderer/notes/noteSearch.ts";
import { getActiveWorkspaceIdValue, useNotes } from "#renderer/notes/notesStore.ts";
import type { ListedNote } from "#types/store.ts";
import { buildNoteTree, type FlatTreeRow, flattenVisible } from "#utils/notes/noteTree.ts";
import { useListFolds } from "./listFolds.ts";

const MAX_FOUND = 50;

/** The tree; while something is searched for, the notes of the list that have it at once, and then all others. */
export function useNoteRows() {
	const notes = useNotes();
	const { foldedParents } = useListFolds();
	const [store] = useState(() =>
		createNoteSearch({
			find: (query) => bridge.searchNotes(query, MAX_FOUND, getActiveWorkspaceIdValue()),
			pauseMs: 100,
		}),
	);
	const { query, found, isSearching, search } = useStore(store);
	const wanted = query.trim().toLowerCase();
	const rows = useMemo((): FlatTreeRow<ListedNote>[] => {
		if (!wanted) return flattenVisible(buildNoteTree(notes).roots, (id) => foldedParents.has(id));
		const listed = notes.filter(({ title, content }) =>
			`${title}\n${content}`.toLowerCase().includes(wanted),
		);
		const others = (found ?? []).filter(({ id }) => !notes.some((note) => note.id === id));
		return [...listed, ...others].map((note) => ({ note, depth: 0, childCount: 0 }));
	}, [notes, wanted, found, foldedParents]);
	return { rows, query, search, isSearching };
}
