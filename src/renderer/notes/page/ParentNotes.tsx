import { ChevronRight } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { setActiveNoteId, useNotes } from "#renderer/notes/notesStore.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { Badge } from "#renderer/ui/Marks.tsx";
import type { ListedNote, NoteItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { ancestorsOf } from "#utils/notes/noteTree.ts";

/** Where a sub note hangs, and the way there. */
export function ParentNotes({ note }: { note: NoteItem }) {
	const { t } = useTranslation();
	const ancestors = useAncestors(note);
	if (ancestors.length === 0) return null;
	return (
		<nav aria-label={t("notes.tree.breadcrumb")} className="cluster small gap-1 text-muted">
			{ancestors.map(({ id, title }) => (
				<span key={id} className="cluster gap-1">
					<button
						type="button"
						className="-mx-1 cursor-pointer truncate rounded-xs px-1 py-0.75 -outline-offset-2 hover:bg-hover hover:text-foreground"
						// Pressed by a key, this button takes the focus with it.
						onClick={({ detail }) => setActiveNoteId(id, { isToBeWritten: detail === 0 })}
					>
						{title || t("notes.list.untitled")}
					</button>
					<Icon of={ChevronRight} size="sm" />
				</span>
			))}
			{note.source_brew_id !== null && <Badge>{t("notes.tree.fromSummary")}</Badge>}
		</nav>
	);
}

/** From the farthest one to the parent. Those that are too old for the list are read. */
function useAncestors(note: NoteItem): ListedNote[] {
	const listed = useNotes();
	const [read, setRead] = useState<readonly ListedNote[]>([]);
	const ancestors = useMemo(() => ancestorsOf([...read, ...listed, note], note.id), [read, listed, note]);
	const missingId = (ancestors[0] ?? note).parent_note_id;
	useEffect(() => {
		if (missingId === null) return;
		inBackground(logger, "Reading a parent note", async () => {
			const parent = await bridge.getNote(missingId);
			if (parent && !parent.deleted_at) setRead((before) => [...before, parent]);
		});
	}, [missingId]);
	return ancestors;
}
