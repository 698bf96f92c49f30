/*
 * Reads a note's title once and then follows the updates of that note, for as long as a component
 * shows it.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** The title of a note, as it is now; null without a note. */
export function useNoteTitle(noteId: number | null): string | null {
	const { t } = useTranslation();
	// The id is kept with the title: when `noteId` goes from 1 to 2, the title of 1 is still here
	// and must not be shown for 2.
	const [known, setKnown] = useState<{ id: number; title: string } | null>(null);
	useEffect(() => {
		if (noteId === null) return;
		let isGone = false;
		// A late answer for a former note is dropped.
		const keep = (title: string | undefined) => !isGone && setKnown({ id: noteId, title: title ?? "" });
		bridge.getNote(noteId).then(
			(note) => keep(note?.title),
			(error: unknown) => logger.warn("A title could not be read", { error: errorMessage(error) }, "notes"),
		);
		const stop = bridge.onNoteUpdated((note) => note.id === noteId && keep(note.title));
		return () => {
			isGone = true;
			stop();
		};
	}, [noteId]);
	if (noteId === null) return null;
	return (known?.id === noteId && known.title) || t("dictationNotePicker.untitled");
}
