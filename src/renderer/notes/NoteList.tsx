/*
 * Shows the notes as a tree that can be folded, or the hits of a search as a flat list. Typing
 * goes to a search store that belongs to this mounted list; once it holds hits, they take the
 * tree's place. Opening a row only sets the active note's id, and the mark on the open row comes
 * back through the props.
 */
import "#renderer/panel/frame.css";
import "./noteList.css";
import { CornerDownRight, Plus } from "lucide-react";
import { useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { useViewRequest } from "#renderer/panel/panelStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { SearchField } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { FoldMark, List, useListSearch } from "#renderer/ui/List.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { Skeleton } from "#renderer/ui/Skeleton.tsx";
import type { ListedNote } from "#types/store.ts";
import { notePreview } from "#utils/notes/notePreview.ts";
import { buildNoteTree, flattenVisible } from "#utils/notes/noteTree.ts";
import { noteAge } from "./noteAge.ts";
import { createNoteSearch } from "./noteSearch.ts";
import { setActiveNoteId, useNotesState } from "./notesStore.ts";

interface NoteListProps {
	notes: ListedNote[];
	activeNoteId: number | null;
	onCreate: () => void;
}
export function NoteList({ notes, activeNoteId, onCreate }: NoteListProps) {
	const { t, i18n } = useTranslation();
	const monthAndDay = new Intl.DateTimeFormat(i18n.language, { month: "short", day: "numeric" });
	const hasLoaded = useNotesState() !== "loading";
	// Made in the state's initializer, so that later renders keep the same store and with it the
	// query and its hits.
	const [store] = useState(() => createNoteSearch(bridge));
	const { query, found, hasFailed, search } = useStore(store);
	// Holds the folded ids, not the open ones: a note that is new to the list starts unfolded. It
	// is forgotten when the list unmounts.
	const [folded, setFolded] = useState<ReadonlySet<number>>(new Set());
	const searchField = useRef<HTMLInputElement>(null);
	const { list, onKeyDown } = useListSearch();
	// The old query is selected, not cleared: its hits stay until something is typed over it.
	useViewRequest("search", () => searchField.current?.select());

	// An empty array of hits still counts as found, so a search without hits shows no rows instead
	// of falling back to the tree. Hits have depth 0 and no children, and so neither a fold mark
	// nor a badge.
	const rows = useMemo(
		() =>
			found
				? found.map((note) => ({ note, depth: 0, childCount: 0 }))
				: flattenVisible(buildNoteTree(notes).roots, (id) => folded.has(id)),
		[found, notes, folded],
	);
	// delete answers false when the id wasn't there, and then it is added: with 4 folded, folding
	// 7 gives 4 and 7, and folding 4 again leaves 7. The set is copied because React and the memo
	// above notice only a new object.
	const fold = (id: number) => {
		const next = new Set(folded);
		if (!next.delete(id)) next.add(id);
		setFolded(next);
	};
	// A query of blanks alone counts as none, so the text is that of an empty list.
	const nothingFound = query.trim() ? t("commandSearch.noResults") : t("notes.empty.listEmpty");
	// A failure is told even above rows that are still there. Before the notes have loaded this is
	// false, and the skeleton stands in the list instead.
	const message = hasFailed ? t("common.error") : hasLoaded && rows.length === 0 && nothingFound;
	return (
		<aside className="side" aria-label={t("notes.list.title")}>
			<div className="side-tools">
				<div className="row">
					<Button size="sm" icon={Plus} className="flex-1" onClick={onCreate}>
						{t("notes.sidebar.newNote")}
					</Button>
				</div>
				<SearchField
					ref={searchField}
					placeholder={t("notes.sidebar.searchNotes")}
					aria-label={t("notes.sidebar.searchNotes")}
					value={query}
					onChange={(text) => void search(text)}
					onKeyDown={onKeyDown}
				/>
			</div>
			{/* The scroll bar stands beside the rows, in the space before the sheet */}
			<List
				label={t("notes.list.title")}
				open={activeNoteId}
				ref={list}
				className="scroll grow -ms-1 -me-3 ps-1 pt-px pb-4 *:w-[calc(var(--size-list)-1rem)]"
			>
				{!hasLoaded && !found && <Skeleton rows={6} />}
				{message && <p className="muted small whitespace-pre-line p-2">{message}</p>}
				{rows.map(({ note, depth, childCount }) => (
					<ItemRow
						key={note.id}
						title={note.title || t("notes.list.untitledNote")}
						onOpen={() => setActiveNoteId(note.id)}
						marks={childCount > 0 && <Badge>{childCount}</Badge>}
						age={noteAge(note.updated_at, t, monthAndDay)}
						preview={notePreview(note.content)}
						current={note.id === activeNoteId}
						depth={depth}
						lead={
							childCount > 0 ? (
								<FoldMark isFolded={folded.has(note.id)} onFold={() => fold(note.id)} />
							) : (
								depth > 0 && <Icon of={CornerDownRight} size="sm" />
							)
						}
					/>
				))}
			</List>
		</aside>
	);
}
