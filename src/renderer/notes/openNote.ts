import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { onPageLeft } from "#renderer/app/onPageLeft.ts";
import { addEdit, deliverEdits } from "#renderer/editor/editorSession.ts";
import { NoteDraft, type SaveState } from "#renderer/editor/noteDraft.ts";
import {
	markNoteEdited,
	markNoteSaveFailed,
	noteSaveStatusStore,
	resetNoteSaveStatus,
	setNoteSaving,
} from "#renderer/editor/noteSaveStatusStore.ts";
import { onSaveWords, writtenNotes } from "#renderer/editor/writtenTexts.ts";
import { keepKeys, takeKeptKeys } from "#renderer/ui/keptKeys.ts";
import type { NoteItem } from "#types/store.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";
import { handOverFormerWords } from "./formerWords.ts";
import { getActiveNoteIdValue, onNoteOpened, setActiveNoteId } from "./notesStore.ts";

const RETRY_MS = 5000;
/** Under this name a note's edits can be undone. */
export const undoKeyOf = (noteId: number): string => `note ${noteId}`;

// The open note while it is edited. It follows `setActiveNoteId`, saves by itself, also when the window closes, and
// takes in what others write to the note.

type OpenNoteBridge = Pick<
	AppBridge,
	| "getNote"
	| "saveNote"
	| "updateNote"
	| "onNoteUpdated"
	| "onNoteDeleted"
	| "keepUnsavedNote"
	| "getUnsavedNote"
	| "getUnsavedNoteIds"
>;

/** `deliver` makes editors hand over what they still hold. */
export function createOpenNote(main: OpenNoteBridge, deliver: () => void) {
	const store = createStore<{ note: NoteItem | null }>(() => ({ note: null }));
	/** The open note's, and those of others until the store has their last words. */
	const drafts = new Map<number, NoteDraft<NoteItem>>();
	let open: NoteDraft<NoteItem> | null = null;
	let latestOpening = 0;

	const show = (draft: NoteDraft<NoteItem> | null) => {
		open = draft;
		store.setState({ note: draft?.note ?? null });
	};
	const tidy = () => {
		for (const [noteId, draft] of drafts) if (draft !== open && draft.isSettled) drafts.delete(noteId);
	};
	function dropPendingSaves(noteIds: readonly number[]): void {
		for (const noteId of noteIds) {
			const draft = drafts.get(noteId);
			if (!draft) continue;
			draft.stop();
			main.keepUnsavedNote(noteId, null);
			drafts.delete(noteId);
			if (draft === open) show(null);
		}
	}
	const noteSave = (draft: NoteDraft<NoteItem>, state: SaveState, error?: string) => {
		const isFailing = noteSaveStatusStore.getState().failed;
		switch (state) {
			case "saving":
				if (draft === open && !isFailing) setNoteSaving(true);
				break;
			case "saved":
				if (draft === open || isFailing) setNoteSaving(false);
				keepUnsaved(draft);
				break;
			case "failed":
				logger.warn("Failed to save note", { error }, "notes");
				markNoteSaveFailed();
				break;
			case "gone":
				resetNoteSaveStatus();
				dropPendingSaves([draft.note.id]);
		}
	};
	const keepUnsaved = (draft: NoteDraft<NoteItem>) => {
		const noteId = draft.note.id;
		main.keepUnsavedNote(noteId, draft.isStored ? null : draft.unsaved);
		if (draft.isStored) return;
		if (draft === open) markNoteEdited();
	};
	const draftOf = async (noteId: number): Promise<NoteDraft<NoteItem> | null> => {
		const isKnown = drafts.has(noteId);
		// The row last: what others write from then on is told.
		const [unsaved, row] = isKnown
			? []
			: await Promise.all([main.getUnsavedNote(noteId).catch(() => null), main.getNote(noteId)]);
		const kept = drafts.get(noteId);
		if (kept || !row || row.deleted_at) return kept ?? null;
		const draft = new NoteDraft(row, { updateNote: main.updateNote, onSave: noteSave });
		drafts.set(noteId, draft);
		if (unsaved) draft.resume(unsaved);
		return draft;
	};
	/** What a crash has left. */
	async function resumeNotes(): Promise<void> {
		for (const noteId of await main.getUnsavedNoteIds()) {
			const draft = await draftOf(noteId);
			if (!draft?.isStored) void draft?.save();
			if (!draft || draft.isStored) main.keepUnsavedNote(noteId, null);
		}
	}
	/**
	 * The last note stays until the next one is there, and what is typed meanwhile belongs to it. Answers false when the
	 * next one no longer exists.
	 */
	async function openNote(noteId: number | null): Promise<boolean> {
		const opening = ++latestOpening;
		const draft = noteId === null ? null : await draftOf(noteId);
		if (opening !== latestOpening) return true;
		if (draft !== open) {
			void flushPendingSaves();
			resetNoteSaveStatus();
			show(draft);
			tidy();
		}
		return noteId === null || draft !== null;
	}
	const edit = (change: { title?: string; content?: string }) => {
		if (!open) return;
		open.edit(change);
		keepUnsaved(open);
		show(open);
	};
	/**
	 * For words that come from elsewhere, whichever note is open: they enter beside what is being typed. `isEdit`: the user
	 * wants them there, and can undo that.
	 */
	async function changeNote(
		noteId: number,
		change: (note: NoteItem) => { title?: string; content?: string },
		{ isEdit = false } = {},
	): Promise<void> {
		const draft = await draftOf(noteId);
		if (!draft) return;
		deliver();
		const { content } = draft.note;
		draft.edit(change(draft.note));
		if (isEdit) addEdit(undoKeyOf(noteId), content, draft.note.content);
		keepUnsaved(draft);
		if (draft === open) show(open);
		await draft.save();
	}
	/** The last letters too. */
	async function flushPendingSaves(): Promise<void> {
		deliver();
		await Promise.all(Array.from(drafts.values(), (draft) => draft.save()));
	}
	/** Another program has deleted it. What is being written there goes on in a new note: the store has lost the rest as well. */
	async function moveOn(noteId: number): Promise<void> {
		deliver();
		const draft = drafts.get(noteId);
		const isWritten = draft && !draft.isSettled;
		const isShown = draft === open || !open;
		dropPendingSaves([noteId]);
		if (!isWritten) return;
		const { title, content, folder_id } = draft.note;
		if (isShown) keepKeys();
		let words = content;
		const save = () => settle(main.saveNote(title, words, "personal", null, null, folder_id));
		const saved = await save();
		if (saved.success) {
			if (isShown) setActiveNoteId(saved.note.id, { isToBeWritten: true });
			return;
		}
		if (isShown) words += takeKeptKeys(); // by the time there is room again, something else is being written
		do {
			markNoteSaveFailed();
			await new Promise((next) => setTimeout(next, RETRY_MS));
		} while (!(await save()).success);
		setNoteSaving(false);
	}

	main.onNoteUpdated(({ replaced, ...row }) => {
		const draft = drafts.get(row.id);
		const before = draft?.note.content ?? replaced;
		draft?.receive(row);
		if (replaced !== undefined && before !== undefined)
			addEdit(undoKeyOf(row.id), before, draft?.note.content ?? row.content);
		if (draft === open) show(open);
		else tidy();
	});
	main.onNoteDeleted(({ id }) =>
		inBackground(logger, "Keeping what is written in a deleted note", moveOn(id)),
	);
	return {
		store,
		openNote,
		resumeNotes,
		onTitleChange: (title: string) => edit({ title }),
		onContentChange: (content: string) => edit({ content }),
		changeNote,
		flushPendingSaves,
		dropPendingSaves,
	};
}

// One for each window.
const opened = createOpenNote(bridge, deliverEdits);
const follow = (noteId: number | null) =>
	inBackground(logger, "Opening a note", async () => {
		if (await opened.openNote(noteId)) return;
		takeKeptKeys(); // what was typed for it has no place
		setActiveNoteId(null);
	});
handOverFormerWords();
onNoteOpened(follow);
follow(getActiveNoteIdValue());
inBackground(logger, "Saving what a crash has left", opened.resumeNotes);
// What is sent now leaves before the page is gone.
onPageLeft(() => void opened.flushPendingSaves());
onSaveWords(opened.flushPendingSaves);
writtenNotes.change = opened.changeNote;
bridge.answerIsUnsaved(async () => {
	await opened.flushPendingSaves();
	return noteSaveStatusStore.getState().failed;
});

/** With title and body as they are being typed; null while none is open. */
export const useOpenNote = (): NoteItem | null => useStore(opened.store, ({ note }) => note);
export const { onTitleChange, onContentChange, changeNote } = opened;
/** Before anything that reads the stored note, such as an export, and before a note is deleted. */
export const flushPendingSaves = opened.flushPendingSaves;
/** For notes that were deleted. */
export const dropPendingSaves = opened.dropPendingSaves;
