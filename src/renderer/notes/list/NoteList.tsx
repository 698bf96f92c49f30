/*
 * Draws the side pane: the tools, the rows with their ending, and one menu that all rows share.
 * Rows come from useNoteRows and pass through useSteadyRows, which freezes them during a press;
 * whatever is drawn or looked up afterwards uses the frozen ones. Enter in the search field opens
 * the first row, either at once or when the running search ends. Typing on the row of the open
 * note moves on to its text.
 */
import "#renderer/windows/frame.css";
import "./noteList.css";
import { ListChecks, Plus } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, useCallback, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatHotkeyLabel } from "#renderer/hotkeys/formatHotkeyLabel.ts";
import { setActiveNoteId, useActiveNoteId, useNotes } from "#renderer/notes/notesStore.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { SearchField } from "#renderer/ui/Field.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { bringsWords } from "#renderer/ui/keptKeys.ts";
import { List, useListSearch } from "#renderer/ui/List.tsx";
import { anchorAt, type MenuAnchor, RowMenu } from "#renderer/ui/Menu.tsx";
import { useRelativeAge } from "#renderer/ui/relativeAge.ts";
import { Tooltip } from "#renderer/ui/Tooltip.tsx";
import { useRowDrag } from "#renderer/ui/useRowDrag.ts";
import { panel } from "#renderer/windows/panelStore.ts";
import type { ListedNote } from "#types/store.ts";
import { ListEnd } from "./ListEnd.tsx";
import { useListFolds } from "./listFolds.ts";
import { NoteListItem } from "./NoteListItem.tsx";
import { NoteMenu } from "./NoteMenu.tsx";
import { useNoteNesting } from "./useNoteNesting.ts";
import { useNoteRows } from "./useNoteRows.ts";
import { useSteadyRows } from "./useSteadyRows.ts";

interface NoteListProps {
	onCreate: () => void;
	/** After the notes couldn't be read. */
	onRetry: () => void;
}
export function NoteList({ onCreate, onRetry }: NoteListProps) {
	const { t } = useTranslation();
	const activeNoteId = useActiveNoteId();
	const { rows: latest, query, search, isSearching, hurry } = useNoteRows();
	// Use rows below, not latest: the context menu finds a note by its position, so the array has
	// to match what is drawn at that moment.
	const { rows, hold } = useSteadyRows(latest);
	const { foldedParents } = useListFolds();
	const notes = useNotes();
	const ageOf = useRelativeAge();
	const nest = useNoteNesting();
	// Closing only sets isOpen to false. The note and the anchor stay, so the menu keeps its
	// content and place after it was told to close.
	const [menu, setMenu] = useState<{ note: ListedNote; anchor: MenuAnchor; isOpen: boolean } | null>(null);
	const searchField = useRef<HTMLInputElement>(null);
	const { list, onKeyDown } = useListSearch();
	// True after Enter was pressed before the search had any row to open. It is a ref because a
	// change needs no new drawing.
	const isAwaited = useRef(false);
	const firstId = rows[0]?.note.id;
	const pressInSearch = (event: KeyboardEvent) => {
		// Any further key takes back a waiting Enter, so that a note doesn't open while the query
		// is still being changed.
		isAwaited.current = false;
		// An Enter that confirms text in an input method belongs to that method and mustn't open a
		// note.
		if (event.key !== "Enter" || event.nativeEvent.isComposing) return onKeyDown(event);
		event.preventDefault(); // what is typed next is for the note
		// For example, "plan" and a quick Enter: isSearching is true and firstId undefined, so the
		// search is hurried and the effect below opens the result. With a row already there, that
		// row opens at once, even if the search still runs.
		isAwaited.current = isSearching && firstId === undefined;
		if (isAwaited.current) hurry();
		else if (firstId !== undefined) setActiveNoteId(firstId, { isToBeWritten: true });
	};
	// Completes the waiting Enter once the search has ended. The flag is cleared even when nothing
	// was found, so a later result can't open a note unexpectedly.
	useEffect(() => {
		if (isSearching || !isAwaited.current) return;
		isAwaited.current = false;
		if (firstId !== undefined) setActiveNoteId(firstId, { isToBeWritten: true });
	}, [isSearching, firstId]);
	// Found notes may be missing from the store's list, so both sources are joined. Where an id
	// occurs in both, the later entry, that of the row, wins.
	const titles = new Map([...notes, ...rows.map(({ note }) => note)].map(({ id, title }) => [id, title]));
	const dragOf = useRowDrag<number>({
		type: "application/x-note-id",
		nameOf: (id) => titles.get(id) || t("notes.list.untitled"),
		// Rules out only a note dropped on itself; other refusals come back as a failed result
		// from nest, which shows a toast.
		canDrop: (dragged, target) => dragged !== target,
		onDrop: nest,
	});
	// Keeps the same identity between draws, since the memoised rows compare their props.
	const openMenu = useCallback(
		(note: ListedNote, anchor: MenuAnchor) => setMenu({ note, anchor, isOpen: true }),
		[],
	);
	const closeMenu = () => setMenu(menu && { ...menu, isOpen: false });
	const onContextMenu = (event: MouseEvent) => {
		const pressed = (event.target as Element).closest(".item");
		// The position among the .item elements is taken as the index into rows, so both must keep
		// the same order. Outside a row findIndex gives -1, rows[-1] is undefined, and the event
		// is left to its default.
		const place = [...event.currentTarget.querySelectorAll(".item")].findIndex((item) => item === pressed);
		const row = rows[place];
		if (!row) return;
		event.preventDefault();
		openMenu(row.note, anchorAt(event));
	};
	// Tells a click by pointer from one made by a key: the latter has a detail of 0. After a
	// pointer click, a space counts as text.
	const isClicked = useRef(false);
	/** Letters and a paste that follow a click on a note are for its text; all other keys walk through the list. */
	const writeOn = (event: KeyboardEvent) => {
		const isBlank = event.key === " " && isClicked.current; // else it opens a note
		// The target must be the cover of the open note's row, so keys typed in the search field
		// or on other rows don't get here.
		if ((isBlank || bringsWords(event)) && (event.target as Element).matches(".item-cover[aria-current]"))
			setActiveNoteId(activeNoteId, { isToBeWritten: true });
	};
	return (
		<aside
			className="side"
			aria-label={t("notes.list.title")}
			onKeyDown={writeOn}
			onPointerDown={hold}
			onClick={({ detail }) => void (isClicked.current = detail > 0)} // a key makes clicks, too
		>
			<div className="side-tools">
				<div className="flex gap-2 *:first:grow">
					<Tooltip content={t("notes.sidebar.newNote")} shortcut={formatHotkeyLabel("CommandOrControl+N")}>
						<Button size="sm" icon={Plus} className="grow" onClick={onCreate}>
							{t("notes.sidebar.newNote")}
						</Button>
					</Tooltip>
					<IconButton
						look="plain"
						icon={ListChecks}
						label={t("settingsModal.sections.vesktasks.label")}
						onClick={() => panel.openSettings("vesktasks")}
					/>
				</div>
				<SearchField
					ref={searchField}
					placeholder={t("notes.sidebar.searchNotes")}
					value={query}
					onChange={search}
					onKeyDown={pressInSearch}
				/>
			</div>
			{/* The scroll bar stands beside the rows, in the space before the sheet */}
			<List
				label={t("notes.list.title")}
				open={activeNoteId}
				ref={list}
				className="scroll grow -ms-1 -me-3 ps-1 pt-px pb-4 *:w-[calc(var(--size-list)-1rem)]"
				onContextMenu={onContextMenu}
			>
				{rows.map((row) => (
					<NoteListItem
						key={row.note.id}
						{...row}
						isActive={row.note.id === activeNoteId}
						isFolded={foldedParents.has(row.note.id)}
						age={ageOf(row.note.updated_at) || row.note.updated_at}
						parentTitle={titles.get(row.note.parent_note_id ?? 0)}
						isFound={query.trim() !== ""}
						drag={dragOf(row.note.id)}
						isMenuOpen={menu?.isOpen === true && menu.note.id === row.note.id}
						onMenu={openMenu}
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
			<RowMenu
				label={t("common.actions")}
				hasFields
				isOpen={menu?.isOpen ?? false}
				anchor={menu?.anchor}
				onClose={closeMenu}
			>
				{menu && <NoteMenu note={menu.note} onNamed={closeMenu} />}
			</RowMenu>
		</aside>
	);
}
