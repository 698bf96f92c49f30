import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { createNoteSearch } from "#renderer/notes/noteSearch.ts";
import {
	getActiveWorkspaceIdValue,
	useActiveNoteId,
	useActiveWorkspaceId,
	useIsToBeWritten,
	useNotes,
} from "#renderer/notes/notesStore.ts";
import type { ListedNote } from "#types/store.ts";
import { joinStops } from "#utils/lib/joinStops.ts";
import { buildNoteTree, type FlatTreeRow, flattenVisible } from "#utils/notes/noteTree.ts";
import { anySpelling } from "#utils/notes/plainSpelling.ts";
import { useListFolds } from "./listFolds.ts";

const MAX_FOUND = 50;

/** A backslash only keeps a sign from being a format. */
const withPlainSigns = (text: string): string => text.replaceAll("\\", "").replaceAll("’", "'");

const searchAgain = (store: ReturnType<typeof createNoteSearch>) =>
	store.getState().search(store.getState().query);

/** The tree; while something is searched for, the notes of the list that have it at once, and then all others. */
export function useNoteRows() {
	const notes = useNotes();
	const workspaceId = useActiveWorkspaceId();
	const { foldedParents } = useListFolds();
	const [store] = useState(() =>
		createNoteSearch({
			find: (query) => bridge.searchNotes(query, MAX_FOUND, getActiveWorkspaceIdValue()),
			pauseMs: 100,
		}),
	);
	const { query, found, isSearching, search, hurry } = useStore(store);
	useEffect(() => {
		const { follow } = store.getState();
		return joinStops([
			bridge.onNoteAdded(() => searchAgain(store)), // one that was brought back may be too old for the list
			bridge.onNoteUpdated((note) => note && follow(note.id, note)),
			bridge.onNoteDeleted(({ id }) => follow(id, null)),
		]);
	}, [store]);
	// Another workspace has other notes
	useEffect(() => searchAgain(store), [store, workspaceId]);
	const wanted = query.trim();
	const rows = useMemo((): FlatTreeRow<ListedNote>[] => {
		if (!wanted) return flattenVisible(buildNoteTree(notes).roots, (id) => foldedParents.has(id));
		const listed = new Set(notes.map(({ id }) => id));
		const others = (found ?? []).filter(
			({ id, folder_id }) => !listed.has(id) && (workspaceId === null || folder_id === workspaceId),
		);
		// Marks may stand between the words, and people remember them in any order
		const words = withPlainSigns(wanted)
			.split(/[\s"“”„«»()]+|[,;](?=\s|$)/)
			.map(anySpelling);
		const hasAll = ({ title, content, enhanced_content }: ListedNote) => {
			const text = withPlainSigns(`${title}\n${content}\n${enhanced_content ?? ""}`);
			return words.every((word) => text.search(word) >= 0);
		};
		return [...notes, ...others].filter(hasAll).map((note) => ({ note, depth: 0, childCount: 0 }));
	}, [notes, wanted, found, workspaceId, foldedParents]);
	// A new note, or one from elsewhere, that is written into stands in the list: the search is over
	const activeNoteId = useActiveNoteId();
	const isOver = useIsToBeWritten() && wanted !== "" && !rows.some(({ note }) => note.id === activeNoteId);
	useEffect(() => {
		if (isOver) search("");
	}, [isOver, search]);
	return { rows, query, search, isSearching, hurry };
}
