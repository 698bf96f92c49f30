/*
 * Maps one entry of the flattened tree to an ItemRow and adds the note's marks, fold control and
 * menu button. Titles, age and drag handling arrive as props, while the summary marks subscribe to
 * their own stores in UnreadMark, so a change there needn't redraw the whole list. Opening a note
 * and folding a parent act on shared stores directly; the menu is requested through onMenu,
 * because the list owns it.
 */
import { Coffee, CornerDownRight, Ellipsis } from "lucide-react";
import { memo } from "react";
import { useTranslation } from "react-i18next";
import { useNoteBrewActivity } from "#renderer/brews/brews.ts";
import { useUnreadBrewCount } from "#renderer/brews/unreadBrewCountStore.ts";
import { setActiveNoteId } from "#renderer/notes/notesStore.ts";
import { BareIconButton } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { FoldMark } from "#renderer/ui/List.tsx";
import { Badge, Dot, Spinner } from "#renderer/ui/Marks.tsx";
import type { MenuAnchor } from "#renderer/ui/Menu.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import type { RowDrag } from "#renderer/ui/useRowDrag.ts";
import type { ListedNote } from "#types/store.ts";
import type { FlatTreeRow } from "#utils/notes/noteTree.ts";
import { toNotePreviewText } from "#utils/notes/toNotePreviewText.ts";
import { listFolds } from "./listFolds.ts";

interface NoteListItemProps extends FlatTreeRow<ListedNote> {
	isActive: boolean;
	/**
	 * Matters only with a childCount above 0, as other rows have no fold mark.
	 */
	isFolded: boolean;
	age: string;
	/**
	 * Undefined for a note without a parent, and also when the list knows no title for that
	 * parent.
	 */
	parentTitle: string | undefined;
	/** It doesn't stand below its parent, but wherever it was found. */
	isFound: boolean;
	drag: RowDrag;
	/**
	 * Keeps the row marked with is-hover while its menu is open, even after the pointer has left
	 * for the menu.
	 */
	isMenuOpen: boolean;
	/**
	 * The button passes itself as the anchor; the list's context menu passes the place of the
	 * pointer instead.
	 */
	onMenu: (note: ListedNote, anchor: MenuAnchor) => void;
}
/** Drawn anew only when something of its own has changed: the list hears of each word that is saved. */
export const NoteListItem = memo(function NoteListItem(props: NoteListItemProps) {
	const { note, depth, childCount, isActive, isFolded, age, drag, isMenuOpen, onMenu } = props;
	const { parentTitle, isFound } = props;
	const { t } = useTranslation();
	const title = note.title || t("notes.list.untitled");
	// A parent with 3 sub notes gets a fold mark and the badge 3; a childless note at depth 1 gets
	// the corner arrow; one at depth 0 gets neither. Search results come with depth 0 and
	// childCount 0, so they show no sign of nesting except the parent's title as their place.
	return (
		<ItemRow
			title={title}
			place={isFound ? parentTitle : undefined}
			description={parentTitle && `${t("notes.tree.breadcrumb")}: ${parentTitle}`}
			onOpen={() => setActiveNoteId(note.id)}
			marks={
				<>
					<UnreadMark noteId={note.id} />
					{childCount > 0 && <Badge>{childCount}</Badge>}
				</>
			}
			age={age}
			preview={toNotePreviewText(note.content) || "\u00a0"} // the first words move no row away from the pointer
			current={isActive}
			depth={depth}
			drag={drag}
			className={isMenuOpen ? "is-hover" : undefined}
			lead={
				childCount > 0 ? (
					<FoldMark isFolded={isFolded} onFold={() => listFolds.toggleParent(note.id)} />
				) : (
					depth > 0 && <Icon of={CornerDownRight} size="sm" />
				)
			}
			actions={
				<BareIconButton
					icon={Ellipsis}
					label={`${t("common.actions")}: ${title}`}
					aria-haspopup="menu"
					aria-expanded={isMenuOpen}
					onClick={(event) => onMenu(note, event.currentTarget)}
				/>
			}
		/>
	);
});

/** Lies above what opens the row, so that its title is seen. */
function UnreadMark({ noteId }: { noteId: number }) {
	const { t } = useTranslation();
	const activity = useNoteBrewActivity(noteId);
	const isUnread = useUnreadBrewCount(noteId) > 0;
	// Has to stand after both hooks, since React needs them called in the same order on each draw.
	if (!isUnread && !activity) return null;
	// With as const the values stay literal types, so the translation key built from them is
	// narrow rather than any string.
	const marks = { processing: "summarising", queued: "summaryQueued" } as const;
	// Activity goes before unread summaries: with "queued" and 2 unread, the text is that of
	// summaryQueued, the colour is muted and the dot is left out.
	const text = t(`notes.list.${activity ? marks[activity] : "unreadSummaries"}`);
	// Lying on top, it would swallow clicks meant for the row, so it opens the note itself.
	return (
		<span
			role="status"
			aria-label={text}
			title={text}
			className={classes(
				"relative flex cursor-pointer items-center gap-1",
				activity === "queued" ? "text-muted" : "text-primary",
			)}
			onClick={() => setActiveNoteId(noteId)}
		>
			{activity === "processing" ? <Spinner className="size-3" /> : <Icon of={Coffee} size="sm" />}
			{!activity && <Dot tone="primary" />}
		</span>
	);
}
