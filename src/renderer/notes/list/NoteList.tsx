import "#renderer/panel/frame.css";
import "./noteList.css";
import { Plus } from "lucide-react";
import { type MouseEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { useActiveNoteId, useNotes } from "#renderer/notes/notesStore.ts";
import { useRelativeAge } from "#renderer/notes/relativeAge.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { SearchField } from "#renderer/ui/Field.tsx";
import { List, useListSearch } from "#renderer/ui/List.tsx";
import { ContextMenu, createSharedMenu, SharedMenu } from "#renderer/ui/Menu.tsx";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { useRowDrag } from "#renderer/ui/useRowDrag.ts";
import type { ListedNote } from "#types/store.ts";
import { ListEnd } from "./ListEnd.tsx";
import { useListFolds } from "./listFolds.ts";
import { NoteListItem } from "./NoteListItem.tsx";
import { NoteMenu } from "./NoteMenu.tsx";
import { useNoteNesting } from "./useNoteNesting.ts";
import { useNoteRows } from "./useNoteRows.ts";

interface NoteListProps {
	onCreate: () => void;
	/** After the notes couldn't be read. */
	onRetry: () => void;
}
export function NoteList({ onCreate, onRetry }: NoteListProps) {
	const { t } = useTranslation();
	const activeNoteId = useActiveNoteId();
	const { rows, query, search, isSearching } = useNoteRows();
	const { foldedParents } = useListFolds();
	const notes = useNotes();
	const ageOf = useRelativeAge();
	const nest = useNoteNesting();
	const [menu] = useState(createSharedMenu<ListedNote>);
	const [pressed, setPressed] = useState<ListedNote | null>(null);
	const searchField = useRef<HTMLInputElement>(null);
	const { list, onKeyDown } = useListSearch();
	const titles = new Map(notes.map(({ id, title }) => [id, title]));
	const dragOf = useRowDrag<number>({
		type: "application/x-note-id",
		nameOf: (id) => titles.get(id) || t("notes.list.untitled"),
		canDrop: (dragged, target) => dragged !== target,
		onDrop: nest,
	});
	const findPressed = (event: MouseEvent) => {
		const row = (event.target as Element).closest(".item");
		const place = [...(list.current?.querySelectorAll(".item") ?? [])].findIndex((item) => item === row);
		if (place < 0)
			event.stopPropagation(); // beside the rows there is nothing to offer
		else setPressed(rows[place]?.note ?? null);
	};
	return (
		<aside className="side" aria-label={t("notes.list.title")}>
			<div className="side-tools">
				<Tooltip content={t("notes.sidebar.newNote")} shortcut={formatHotkeyLabel("CommandOrControl+N")}>
					<Button size="sm" icon={Plus} className="grow" onClick={onCreate}>
						{t("notes.sidebar.newNote")}
					</Button>
				</Tooltip>
				<SearchField
					ref={searchField}
					placeholder={t("notes.sidebar.searchNotes")}
					value={query}
					onChange={search}
					onKeyDown={onKeyDown}
				/>
			</div>
			<ContextMenu
				label={t("common.actions")}
				className="contents"
				hasFields
				entries={pressed && <NoteMenu note={pressed} />}
			>
				{/* The scroll bar stands beside the rows, in the space before the sheet */}
				<List
					label={t("notes.list.title")}
					open={activeNoteId}
					ref={list}
					className="scroll grow -ms-1 -me-3 ps-1 pt-px pb-4 *:w-[calc(var(--size-list)-1rem)]"
					onContextMenuCapture={findPressed}
				>
					{rows.map((row) => (
						<NoteListItem
							key={row.note.id}
							{...row}
							isActive={row.note.id === activeNoteId}
							isFolded={foldedParents.has(row.note.id)}
							age={ageOf(row.note.updated_at) || row.note.updated_at}
							parentTitle={query.trim() ? titles.get(row.note.parent_note_id ?? 0) : undefined}
							drag={dragOf(row.note.id)}
							menu={menu}
						/>
					))}
					<ListEnd
						isEmpty={rows.length === 0}
						search={query.trim() ? (isSearching ? "running" : "done") : null}
						onCreate={onCreate}
						onRetry={onRetry}
						onSearch={() => searchField.current?.focus()}
					/>
				</List>
			</ContextMenu>
			<SharedMenu handle={menu} label={t("common.actions")} hasFields>
				{(note) => <NoteMenu note={note} />}
			</SharedMenu>
		</aside>
	);
}
