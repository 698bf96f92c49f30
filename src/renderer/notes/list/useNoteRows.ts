import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { foundNotes } from "#renderer/notes/foundNotes.ts";
import {
	getActiveWorkspaceIdValue,
	useActiveNoteId,
	useActiveWorkspaceId,
	useIsToBeWritten,
	useNotes,
} from "#renderer/notes/notesStore.ts";
import { createSearch } from "#renderer/ui/createSearch.ts";
import type { ListedNote } from "#types/store.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { buildNoteTree, type FlatTreeRow, flattenVisible } from "#utils/notes/noteTree.ts";
import { useListFolds } from "./listFolds.ts";

const MAX_FOUND = 50;

const searchAgain = (store: ReturnType<typeof createSearch>) =>
	store.getState().search(store.getState().query);

/** The tree; while something is searched for, the notes of the list that have it at once, and then all others. */
export function useNoteRows() {
	const notes = useNotes();
	const workspaceId = useActiveWorkspaceId();
	const { foldedParents } = useListFolds();
	const [store] = useState(() =>
		createSearch({
			find: (query) => bridge.searchNotes(query, MAX_FOUND, getActiveWorkspaceIdValue()),
			pauseMs: 100,
		}),
	);
	const { query, found, isSearching, isBehind, search, hurry } = useStore(store);
	useEffect(() => {
		const { follow } = store.getState();
		return joinStops([
			bridge.onNoteAdded(() => searchAgain(store)), // one that was brought back may be too old for the list
			bridge.onNoteUpdated((note) => {
				if (!note) return;
				follow(note.id, note);
				searchAgain(store);
			}),
			bridge.onNoteDeleted(({ id }) => follow(id, null)),
		]);
	}, [store]);
	// Another workspace has other notes
	useEffect(() => searchAgain(store), [store, workspaceId]);
	const wanted = query.trim();
	const rows = useMemo((): FlatTreeRow<ListedNote>[] => {
		if (!wanted) return flattenVisible(buildNoteTree(notes).roots, (id) => foldedParents.has(id));
		const here = found?.filter(({ folder_id }) => workspaceId === null || folder_id === workspaceId) ?? null;
		return foundNotes(notes, { query: wanted, found: here, isBehind }).map((note) => ({
			note,
			depth: 0,
			childCount: 0,
		}));
	}, [notes, wanted, found, isBehind, workspaceId, foldedParents]);
	// A new note, or one from elsewhere, that is written into stands in the list: the search is over
	const activeNoteId = useActiveNoteId();
	const isOver = useIsToBeWritten() && wanted !== "" && !rows.some(({ note }) => note.id === activeNoteId);
	useEffect(() => {
		if (isOver) search("");
	}, [isOver, search]);
	return { rows, query, search, isSearching, hurry };
}
