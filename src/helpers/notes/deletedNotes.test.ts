/*
 * Checks what DeletedNotes does with notes that are deleted, restored or forgotten, on a real test
 * store. `delete` leaves a way back, `forget` closes it, and a new DeletedNotes on the same store
 * closes it for notes that an earlier one left deleted. The arrays from `open` record which
 * recordings were deleted, which notes were to be summarized and which were reported as changed.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { DeletedNotes } from "./deletedNotes.ts";

function open() {
	const { store, query } = openTestStore();
	const deleted: number[] = [];
	const brewed: number[] = [];
	const changed: number[] = [];
	// Can be called again within a test: the store stays and the object is new, as after a
	// restart.
	const start = () =>
		new DeletedNotes({
			databaseManager: store,
			noteChanges: {
				added() {},
				changed: ({ id }) => void changed.push(id),
				moved() {},
				brew: ({ id }) => void brewed.push(id),
				deleteNote: store.deleteNote,
			},
			noteFiles: { forget: async () => {} },
			recordingChanges: {
				deleteTranscriptions: (ids) => {
					// Noted and also carried out, so that tests can check both the order of the
					// ids and the rows that remain.
					deleted.push(...ids);
					return store.deleteTranscriptions(ids);
				},
			},
		});
	const below = (parent: number) => {
		const child = store.createSubnote(parent, { title: "Child" });
		if (!child.success) throw new Error(child.reason);
		return child.note.id;
	};
	const parentOf = (id: number) => store.getNote(id)?.parent_note_id;
	return { store, query, deleted, brewed, changed, start, below, parentOf };
}

test("a note comes back to its place, with the sub-notes that nobody has moved since", () => {
	const { store, query, start, below, parentOf } = open();
	const top = store.saveNote("Top", "").note.id;
	const note = below(top);
	const [stayed, moved] = [below(note), below(note)];
	// An old date set by hand, so that a restore which touched `updated_at` would show.
	query("UPDATE notes SET updated_at = '2024-01-01 00:00:00' WHERE id = ?", note);
	const notes = start();
	notes.delete(note);
	// While their note is away, its sub-notes hang from the note above it.
	expect([stayed, moved].map(parentOf)).toEqual([top, top]);
	// Moved to the top level in the meantime, this one must stay there when the note comes back.
	store.setNoteParent(moved, null);
	expect(notes.restore(note)).toMatchObject({
		success: true,
		note: { deleted_at: null, parent_note_id: top, updated_at: "2024-01-01 00:00:00" },
	});
	expect([stayed, moved].map(parentOf)).toEqual([note, null]);
	expect(notes.restore(note)).toEqual({ success: false, error: "Note not found" });

	notes.delete(note);
	// Now the note above goes as well, so the restored one has no place to return to and stands at
	// the top level.
	notes.delete(top);
	notes.restore(note);
	expect(parentOf(note)).toBeNull();
});

test("a note comes back also when its workspace was deleted after it", () => {
	const { store, start } = open();
	const created = store.createFolder("Trip");
	if (!created.success) throw new Error(created.error);
	const [note, left] = ["Note", "Left"].map(
		(title) => store.saveNote(title, "Words", "personal", null, null, created.folder.id).note.id,
	) as [number, number];
	const notes = start();
	notes.delete(note);
	// The answer names one note: the other was already deleted and doesn't go with the workspace.
	// When it comes back its folder is gone, so it lands in "Personal".
	expect(store.deleteFolder(created.folder.id)).toMatchObject({ notes: [{ id: left }] });
	const personal = store.getFolders().find(({ name }) => name === "Personal")?.id;
	expect(notes.restore(note)).toMatchObject({ note: { content: "Words", folder_id: personal } });
});

test("a note and the one above it are one in the other again, whichever was deleted or comes back first", () => {
	const { store, start, below, parentOf } = open();
	const top = store.saveNote("Top", "").note.id;
	const note = below(top);
	const notes = start();
	const orders = [
		[top, note],
		[note, top],
	];
	// Four combinations of the two orders. Each ends as it began, with the note below `top`, so
	// the next one needs no new notes.
	for (const deleted of orders) {
		for (const restored of orders) {
			for (const id of deleted) notes.delete(id);
			for (const id of restored) notes.restore(id);
			expect(parentOf(note), `${String(deleted)} deleted, ${String(restored)} restored`).toBe(top);
		}
	}
});

test("what no summary has read is summarized when its note comes back", () => {
	const { store, brewed, start } = open();
	const { id: noteId } = store.saveNote("Call", "").note;
	const said = store.saveTranscription("Said", null, { noteId }).id;
	const notes = start();
	for (const _turn of ["unread", "read"]) {
		notes.delete(noteId);
		notes.restore(noteId);
		// This makes the second round differ: the transcription is now read, and restoring the
		// note asks for no other summary. One entry in `brewed` therefore covers both rounds.
		store.markSummarised([said]);
	}
	expect(brewed).toEqual([noteId]);
});

test("a deleted note's words and recordings go when it can't come back, but for those that are on their way", () => {
	const { store, deleted, start } = open();
	const { id: noteId } = store.saveNote("Call", "Typed").note;
	store.createBrew(noteId, null, "Summary", "Short");
	const words = () => [
		store.getNote(noteId)?.content,
		...store.getBrewsForNote(noteId).map((one) => one.content),
	];
	const said = store.saveTranscription("Said", null, { noteId }).id;
	const failed = store.saveTranscription("", null, { noteId, status: "failed" }).id;
	const running = store.createPendingTranscription({ noteId }).id;
	const pasted = store.saveTranscription("Into its text").id;
	// Tied to the note but not listed among its transcriptions, so `shown` leaves it out; it must
	// go with the note all the same.
	store.tieTranscriptionToNote(pasted, noteId);
	const shown = () => store.getTranscriptionsForNote(noteId).map(({ id }) => id);
	const notes = start();
	notes.delete(noteId);
	// Deleting hides the finished and the failed one at once, while the one still running stays.
	expect(shown()).toEqual([running]);
	notes.restore(noteId);
	expect(shown()).toEqual([running, failed, said]);
	notes.forget(noteId); // too late, and of no consequence
	expect([deleted, words()]).toEqual([[], ["Typed", "Short"]]);

	notes.delete(noteId);
	// After this there is no way back: the text is empty, the summary is gone and three recordings
	// are deleted. The running one isn't among them.
	notes.forget(noteId);
	expect(words()).toEqual([""]);
	expect(deleted).toEqual([said, failed, pasted]);
	expect(store.getTranscriptionById(said)).toBeNull();

	const { id: other } = store.saveNote("Crash", "").note;
	const kept = store.saveTranscription("Said", null, { noteId: other }).id;
	notes.delete(other);
	// The last note was deleted but not forgotten. A new start does that for it, so `kept` follows
	// as the fourth id.
	start();
	expect(deleted).toEqual([said, failed, pasted, kept]);
	expect(shown()).toEqual([running]);
});

test("a summary lives as long as a chip of it stands anywhere", () => {
	const { store, query, changed, start } = open();
	const [call, first, second, late] = ["Call", "First", "Second", "Late"].map(
		(title) => store.saveNote(title, "").note.id,
	) as [number, number, number, number];
	const [copied, cut] = ["Copied", "Cut"].map((text) => {
		const made = store.createBrew(call, null, "Task", text);
		return made.success ? `[brew:${made.brew.id}|Task|now]` : "";
	}) as [string, string];
	// The chip of "Copied" now stands in three notes, that of "Cut" in none.
	for (const id of [call, first, second]) store.updateNote(id, { content: copied });
	const stored = () => query<{ note_id: number; content: string }>("SELECT note_id, content FROM note_brews");
	const notes = start();
	const remove = (id: number) => {
		notes.delete(id);
		notes.forget(id);
	};
	// The summary's own note goes for good. "Copied" passes to the first note that still shows its
	// chip, which is reported as changed, and "Cut" leaves the table.
	remove(call);
	expect(stored()).toEqual([{ note_id: first, content: "Copied" }]); // nothing of the other is on the disk
	expect([changed, store.searchNotes("Copied").map(({ id }) => id)]).toEqual([[first], [first]]);

	store.updateNote(late, { content: cut });
	// The chip was pasted after its summary had left the table, and following it brings the
	// summary back, now as part of this note.
	expect(store.followBrewChips(late).map(({ id }) => id)).toEqual([late]);
	expect(stored()).toContainEqual({ note_id: late, content: "Cut" });

	// From here no live note shows "Copied": one is deleted, the other forgotten. Restoring the
	// deleted one must still bring the summary along.
	notes.delete(second);
	remove(first);
	notes.restore(second);
	expect(stored()).toContainEqual({ note_id: second, content: "Copied" });
	for (const id of [second, late]) notes.delete(id);
	start(); // after a crash
	expect(stored()).toEqual([]);
});

test("of a deleted note only what holds no words stays", () => {
	const { store, query, start } = open();
	const { id: noteId } = store.saveNote("", "").note;
	// Asks the table for its text columns, so that one added later is checked, too: it has to be
	// emptied or join the list below. `deleted_at` is left out because it marks the deletion
	// itself.
	const texts = query<{ name: string; type: string }>("PRAGMA table_info(notes)")
		.filter(({ name, type }) => type === "TEXT" && name !== "deleted_at")
		.map(({ name }) => name);
	query(`UPDATE notes SET ${texts.map((name) => `${name} = 'said'`).join(", ")} WHERE id = ?`, noteId);
	const notes = start();
	notes.delete(noteId);
	notes.forget(noteId);
	// If the row itself were gone, the empty object would yield an empty list and the test would
	// fail: the row has to stay.
	const [row = {}] = query("SELECT * FROM notes WHERE id = ?", noteId);
	expect(texts.filter((name) => row[name] === "said")).toEqual([
		"note_type",
		"cloud_id",
		"calendar_event_id",
		"client_note_id",
	]);
});
