/*
 * Reads a note's title once and then follows it through the events for updates and deletions. What
 * the hook returns is worked out while drawing, from the note asked for and the last title kept.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { NoteItem } from "#types/store.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

/** The title of a note, as it is now: empty until it is read, null without a note, or once it is deleted. */
export function useNoteTitle(noteId: number | null): string | null {
	const { t } = useTranslation();
	// The id is kept with the title so that, after a switch from note 3 to note 5, the title of 3
	// isn't shown for 5: the ids differ and "" is returned.
	const [known, setKnown] = useState<{ id: number; title: string | null } | null>(null);
	useEffect(() => {
		if (noteId === null) return;
		let isGone = false;
		// An answer that comes after the switch is dropped.
		const keep = (note: Pick<NoteItem, "title" | "deleted_at"> | null) =>
			!isGone && setKnown({ id: noteId, title: !note || note.deleted_at ? null : note.title });
		bridge
			.getNote(noteId)
			.then(keep, (error: unknown) =>
				logger.warn("A title could not be read", { error: errorMessage(error) }, "notes"),
			);
		const stop = joinStops([
			bridge.onNoteUpdated((note) => note.id === noteId && keep(note)),
			bridge.onNoteDeleted(({ id }) => id === noteId && keep(null)),
		]);
		return () => {
			isGone = true;
			stop();
		};
	}, [noteId]);
	if (noteId === null) return null;
	if (known?.id !== noteId) return "";
	// A note with an empty title reads as untitled; null stays null, for a deleted note.
	return known.title === null ? null : known.title || t("dictationNotePicker.untitled");
}
