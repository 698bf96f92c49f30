/*
 * Shows a popover in which notes are searched and their parts switched on or off as attachments.
 * The attachments belong to the parent, which gets a new list through `onChange`; the query, the
 * expanded note and the summaries read so far are kept here. Opening starts to keep typed keys,
 * and the search field takes them over once it can be focused. The summaries of a note are read
 * when its row is first expanded.
 */
import { Paperclip } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { SearchField } from "#renderer/ui/Field.tsx";
import { dropKeptKeys, keepKeys, takeKeptKeys } from "#renderer/ui/keptKeys.ts";
import { Popover } from "#renderer/ui/Popover.tsx";
import type { ChatAttachment } from "#types/chat.ts";
import type { NoteBrew } from "#types/store.ts";
import { MAX_ATTACHMENTS, toggleAttachment } from "#utils/chat/attachments.ts";
import { AttachmentPickerRow } from "./AttachmentPickerRow.tsx";
import { findChatInput } from "./focusChatInput.ts";
import { useNoteCandidates } from "./noteCandidates.ts";

const SHOWN_NOTES = 40;

interface AttachmentPickerProps {
	attachments: readonly ChatAttachment[];
	onChange: (attachments: ChatAttachment[]) => void;
	disabled: boolean;
}
/** Attaches notes, their summaries and transcripts. */
export function AttachmentPicker({ attachments, onChange, disabled }: AttachmentPickerProps) {
	const { t } = useTranslation();
	const [isOpen, setIsOpen] = useState(false);
	const [query, setQuery] = useState("");
	const [expandedId, setExpandedId] = useState<number | null>(null);
	const [brewsByNote, setBrewsByNote] = useState<ReadonlyMap<number, NoteBrew[]>>(new Map());
	const field = useRef<HTMLInputElement>(null);
	// The hook runs while the popover is closed too, as hooks must, and is told so by `isOpen`. Of
	// what it finds the first 40 are drawn; a narrower query brings up the others.
	const notes = useNoteCandidates(isOpen, query).notes.slice(0, SHOWN_NOTES);
	const label = t("chat.harness.attach.button");

	const onOpenChange = (next: boolean) => {
		// Its field comes a moment later
		if (next) keepKeys();
		else dropKeptKeys();
		setIsOpen(next);
		// Clears the search and the expanded row on opening and on closing. `brewsByNote` stays,
		// so summaries that were read once are there at the next opening.
		setQuery("");
		setExpandedId(null);
	};
	const focusField = () => {
		// Comes after `onOpenChange` has emptied the query, so letters typed in between become the
		// search instead of being lost.
		setQuery(takeKeptKeys());
		field.current?.focus();
		return field.current;
	};
	useEffect(() => {
		if (!isOpen) return;
		// Whoever has chosen types the question
		const close = ({ target }: FocusEvent) => target === findChatInput() && setIsOpen(false);
		addEventListener("focusin", close);
		return () => removeEventListener("focusin", close);
	}, [isOpen]);
	// Both comparisons see the `expandedId` of the last render, not the value just set. With note
	// 7 expanded, a click on 7 sets null and returns; a click on 8 sets 8 and reads its summaries
	// unless they are known.
	const expand = async (noteId: number) => {
		setExpandedId(noteId === expandedId ? null : noteId);
		if (noteId === expandedId || brewsByNote.has(noteId)) return;
		// A failed read counts as no summaries. The empty list is stored like any other, so the
		// row isn't left waiting and the read isn't repeated while this component is mounted.
		const brews = await bridge.getBrewsForNote(noteId).catch(() => []);
		// Starts from the newest map, so two reads that overlap keep each other's result. The copy
		// is needed because React ignores a state that is the same object.
		setBrewsByNote((known) => new Map(known).set(noteId, brews ?? []));
	};
	return (
		<Popover
			label={t("chat.harness.attach.title")}
			className="attach-picker"
			side="top"
			isOpen={isOpen}
			onOpenChange={onOpenChange}
			findFirstFocus={focusField}
			trigger={
				<BareIconButton
					icon={Paperclip}
					label={label}
					title={label}
					aria-pressed={attachments.length > 0}
					disabled={disabled}
				/>
			}
		>
			<header>
				<b>{t("chat.harness.attach.title")}</b>
				<p>{t("chat.harness.attach.hint")}</p>
				<SearchField
					ref={field}
					placeholder={t("chat.harness.attach.search")}
					value={query}
					onChange={setQuery}
				/>
			</header>
			{notes.length === 0 && <p className="muted small p-2">{t("chat.harness.attach.empty")}</p>}
			<ul>
				{notes.map((note) => (
					<AttachmentPickerRow
						key={note.id}
						note={note}
						attachments={attachments}
						onToggle={(attachment) => onChange(toggleAttachment(attachments, attachment))}
						isExpanded={note.id === expandedId}
						onExpand={() => void expand(note.id)}
						brews={brewsByNote.get(note.id)}
					/>
				))}
			</ul>
			{attachments.length >= MAX_ATTACHMENTS && (
				<footer role="status">{t("chat.harness.attach.limit", { count: MAX_ATTACHMENTS })}</footer>
			)}
		</Popover>
	);
}
