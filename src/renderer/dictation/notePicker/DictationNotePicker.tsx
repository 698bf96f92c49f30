import "#renderer/ui/menu.css";
import "./notePicker.css";
import { Check, Plus, StickyNote, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import { BareIconButton, Button, LinkButton } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Input, SearchField } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { List, useListSearch } from "#renderer/ui/List.tsx";
import { createNotePicker } from "./notePicker.ts";

const FOCUS_RETRY_MS = 50;
const FOCUS_ATTEMPTS = 8;

export interface DictationNotePickerProps {
	selectedNoteId?: number | null;
	/** It can't be chosen. */
	exceptNoteId?: number;
	/** With null the choice is cleared. */
	onSelectNote: (noteId: number | null) => void;
	/** The small form for menus. */
	isCompact?: boolean;
	autoFocusSearch?: boolean;
	className?: string;
}
/** Chooses a note, or makes one. What the chosen note is for is its host's business. */
export function DictationNotePicker(props: DictationNotePickerProps) {
	const {
		selectedNoteId = null,
		exceptNoteId,
		onSelectNote,
		isCompact = false,
		autoFocusSearch = false,
		className,
	} = props;
	const { t } = useTranslation();
	const [stores] = useState(() => createNotePicker(bridge));
	const picker = useStore(stores.picker);
	const { query, found, isSearching, isBehind, search, hurry } = useStore(stores.search);
	const searchField = useRef<HTMLInputElement>(null);
	useEffect(() => {
		void stores.picker.getState().loadRecent();
		return stores.picker.getState().follow();
	}, [stores]);
	useEffect(() => (autoFocusSearch ? keepFocusing(searchField.current) : undefined), [autoFocusSearch]);

	const titleOf = (note: { title: string }) => note.title || t("dictationNotePicker.untitled");
	const notes = (found ?? picker.recent ?? []).filter(({ id }) => id !== exceptNoteId);
	const { list, onKeyDown } = useListSearch();
	const isAwaited = useRef(false);
	/** Enter belongs to what was typed: nothing is chosen unasked, nor from the list of an earlier search. */
	const press = (event: KeyboardEvent) => {
		if (event.key !== "Enter") return onKeyDown(event);
		if (event.nativeEvent.isComposing || !query.trim()) return;
		isAwaited.current = isBehind;
		if (isBehind) hurry();
		else onKeyDown(event);
	};
	useEffect(() => {
		if (isBehind || !isAwaited.current) return;
		isAwaited.current = false;
		list.current?.querySelector<HTMLElement>("[data-row]")?.click();
	}, [isBehind, list]);
	const chosen = notes.find(({ id }) => id === selectedNoteId);
	const create = async () => {
		const note = await picker.create();
		if (note) onSelectNote(note.id);
	};
	return (
		<div className={classes("note-picker", className)}>
			{!isCompact && chosen && (
				<div className="chosen">
					<Icon of={StickyNote} />
					<span dir="auto" className="truncate">
						{titleOf(chosen)}
					</span>
					<BareIconButton
						icon={X}
						label={t("dictationNotePicker.clearSelection")}
						onClick={() => onSelectNote(null)}
					/>
				</div>
			)}
			<SearchField
				ref={searchField}
				data-dictation-search=""
				placeholder={t("dictationNotePicker.searchPlaceholder")}
				value={query}
				onChange={search}
				onKeyDown={press}
			/>
			{!isCompact && (
				<div className="menu-label">
					{t(found ? "dictationNotePicker.searchResults" : "dictationNotePicker.recent")}
				</div>
			)}
			<List ref={list} label={t("dictationNotePicker.recent")} className="notes scroll">
				{notes.length === 0 && (found ?? picker.recent) ? (
					<p className="muted small" role="status">
						{t(isSearching ? "dictationNotePicker.searching" : "dictationNotePicker.noNotes")}
					</p>
				) : (
					notes.map((note) => (
						<button
							key={note.id}
							type="button"
							data-row
							className="menu-item"
							aria-pressed={note.id === selectedNoteId}
							onClick={() => onSelectNote(note.id)}
						>
							<Icon of={StickyNote} />
							<span dir="auto" className="truncate">
								{titleOf(note)}
							</span>
							{note.id === selectedNoteId && (
								<span className="end">
									<Icon of={Check} size="sm" />
								</span>
							)}
						</button>
					))
				)}
			</List>
			<form
				className="create"
				onSubmit={(event) => {
					event.preventDefault();
					void create();
				}}
			>
				<Input
					size="sm"
					aria-label={t("dictationNotePicker.createNew")}
					placeholder={t("dictationNotePicker.createNew")}
					value={picker.newTitle}
					onChange={(event) => picker.setNewTitle(event.target.value)}
				/>
				<Button type="submit" size="sm" icon={Plus} disabled={picker.isCreating}>
					{t("dictationNotePicker.create")}
				</Button>
			</form>
			{isCompact && ( // keeps its place: else the next click there would hit "Create"
				<LinkButton disabled={selectedNoteId === null} onClick={() => onSelectNote(null)}>
					{t("dictationNotePicker.clearSelection")}
				</LinkButton>
			)}
		</div>
	);
}

/** A window that has just become focusable may not take the focus at the first attempt. */
function keepFocusing(field: HTMLElement | null): () => void {
	let attempts = 0;
	const attempt = () => {
		field?.focus();
		if (++attempts >= FOCUS_ATTEMPTS || (document.activeElement === field && document.hasFocus())) {
			clearInterval(timer);
		}
	};
	const timer = setInterval(attempt, FOCUS_RETRY_MS);
	attempt();
	return () => clearInterval(timer);
}
