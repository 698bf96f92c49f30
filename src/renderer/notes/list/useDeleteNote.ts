/*
 * Deletes a note at once and offers an undo in a toast. Pending saves are flushed first, then it
 * is noted whether the note was open or pinned for dictation, and only then is it deleted;
 * restoring uses that record to bring both back. offerUndo and restore call each other, so a
 * failed restore ends in a new toast with another try.
 */
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getActiveNoteIdValue, setActiveNoteId } from "#renderer/notes/notesStore.ts";
import { dropPendingSaves, flushPendingSaves } from "#renderer/notes/openNote.ts";
import { getSettings } from "#renderer/settings/settingsStore.ts";
import { announce } from "#renderer/ui/announce.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import type { ToastOptions } from "#renderer/ui/toasts/toastStore.ts";
import type { ListedNote } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

const UNDO_MS = 10_000;

/** What comes back with the note. */
interface Before {
	/**
	 * Both are read before the deletion, since the active note and the settings may differ
	 * afterwards.
	 */
	wasOpen: boolean;
	wasPinned: boolean;
}

/** Nobody is asked before: for as long as the toast stands, the note can be brought back. */
export function useDeleteNote(): (note: Pick<ListedNote, "id" | "title">) => void {
	const { t } = useTranslation();
	const { toast } = useToast();
	const offerUndo = (noteId: number, before: Before, words: ToastOptions) =>
		toast({
			...words,
			duration: UNDO_MS,
			onGone: () => inBackground(logger, "Forgetting a deleted note", bridge.forgetDeletedNote(noteId)),
			onUndo: () => inBackground(logger, "Restoring a note", restore(noteId, before)),
		});
	const restore = async (noteId: number, before: Before) => {
		const { wasOpen, wasPinned } = before;
		const restored = await settle(bridge.restoreNote(noteId));
		if (!restored.success) {
			// Passes on the same record, so a later successful try still reopens and pins the
			// note.
			offerUndo(noteId, before, { title: t("notes.list.restoreFailed"), variant: "destructive" });
			return;
		}
		announce(t("notes.list.noteRestored"));
		if (wasOpen) setActiveNoteId(noteId);
		// Read anew, because the settings may have changed while the toast stood. If some note is
		// pinned by now, that choice is kept.
		const { dictationTargetPinned, setDictationTargetNoteId } = getSettings();
		if (wasPinned && !dictationTargetPinned) setDictationTargetNoteId(noteId);
	};
	return ({ id: noteId, title }) =>
		inBackground(logger, "Deleting a note", async () => {
			await flushPendingSaves(); // the last letters come back as well
			const { dictationTargetPinned, dictationTargetNoteId } = getSettings();
			const before = {
				wasOpen: getActiveNoteIdValue() === noteId,
				wasPinned: dictationTargetPinned && dictationTargetNoteId === noteId,
			};
			const deleted = await settle(bridge.deleteNote(noteId));
			// A result with an error is reported; one that merely lacks success ends silently on
			// the next line.
			if ("error" in deleted)
				toast({ title: t("notes.list.deleteFailed"), detail: deleted.error, variant: "destructive" });
			if (!deleted.success) return; // also when somebody else was faster
			// Only after a successful deletion: if it failed, the note still exists and its
			// waiting edits must be saved.
			dropPendingSaves([noteId]);
			offerUndo(noteId, before, {
				title: t("notes.list.noteDeleted"),
				description: title || t("notes.list.untitled"),
			});
		});
}
