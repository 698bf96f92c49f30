/*
 * Draws the attachments that a mention can stand for as a listbox. The keyboard stays with the
 * field, which points to the active option by its element id; a press of the pointer is kept from
 * moving the focus, and moving it over another row reports that row through `onHover`. The list
 * decides nothing itself: the active index and the choice are handled by the caller.
 */
import "#renderer/ui/menu.css";
import { Check } from "lucide-react";
import { useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { partIcons } from "#renderer/chat/messages/AttachmentChip.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import type { ChatAttachment } from "#types/chat.ts";
import { attachmentKey } from "#utils/chat/attachments.ts";
import { dayOf, type NoteCandidate } from "./noteCandidates.ts";

interface MentionOptionsListProps {
	/** What the field names as the list that it controls. */
	id: string;
	/** Whose parts the options are. */
	notes: readonly NoteCandidate[];
	options: readonly ChatAttachment[];
	/**
	 * An index into `options`. Row 2 gets the element id `${id}-2`, which the field builds in the
	 * same way, so both must change together.
	 */
	activeIndex: number;
	/**
	 * Made with `attachmentKey`, as are the lookups here. An attached option stays in the list,
	 * with a check mark.
	 */
	attachedKeys: ReadonlySet<string>;
	onPick: (option: ChatAttachment) => void;
	onHover: (index: number) => void;
}
/** Above the field, which keeps the focus. */
export function MentionOptionsList(props: MentionOptionsListProps) {
	const { id, notes, options, activeIndex, attachedKeys, onPick, onHover } = props;
	const { t, i18n } = useTranslation();
	const list = useRef<HTMLDivElement>(null);
	useEffect(() => {
		// Scrolls no further than needed to show the active row. New options need it too, as the
		// same index may then be another row.
		list.current?.querySelector("[aria-selected=true]")?.scrollIntoView({ block: "nearest" });
	}, [activeIndex, options]);
	// Must stay below the hooks, which React expects in the same order on each render.
	if (options.length === 0) return null;
	const label = t("chat.harness.attach.mentionLabel");
	return (
		<div className="menu scroll layer mentions">
			<div className="menu-label">{label}</div>
			<div ref={list} id={id} role="listbox" aria-label={label}>
				{options.map((option, index) => (
					// biome-ignore lint/a11y/useKeyWithClickEvents: the field hears the keys
					<div
						key={attachmentKey(option)}
						id={`${id}-${index}`}
						role="option"
						tabIndex={-1}
						aria-selected={index === activeIndex}
						className="menu-item aria-selected:bg-primary-soft!"
						onPointerDown={(event) => event.preventDefault()}
						onPointerMove={() => index !== activeIndex && onHover(index)}
						onClick={() => onPick(option)}
					>
						<Icon of={partIcons[option.part]} />
						<span dir="auto" className="truncate">
							{option.title}
						</span>
						<span className="flex-none text-sm text-faint">
							{dayOf(notes.find((note) => note.id === option.noteId)?.updatedAt ?? "", i18n.language)}
						</span>
						<span className="end">
							{t(`chat.harness.attach.${option.part}`)}
							{attachedKeys.has(attachmentKey(option)) && <Icon of={Check} size="sm" />}
						</span>
					</div>
				))}
			</div>
		</div>
	);
}
