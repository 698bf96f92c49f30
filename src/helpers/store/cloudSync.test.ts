/*
 * Runs the sync methods against a test store and checks what a cloud row may change locally. The
 * tests save local rows, feed in cloud rows with the same client ids and compare the result. They
 * also follow deletions from the local mark to the final removal, and check that a failing message
 * list leaves the old messages in place. Ids written as plain numbers rely on the order in which
 * rows are created.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";

const times = { created_at: "2026-01-01T08:00:00.123Z", updated_at: "2026-01-02T10:00:00+02:00" };

test("a note from the cloud overwrites its words, not its place here", () => {
	const { store } = openTestStore();
	const { note } = store.saveNote("Here", "", "meeting");
	store.updateNote(note.id, { attached_action_id: 2 });
	// Sharing client_note_id makes this an update of the local note. Its type, attached action and
	// creation time have to survive, and 10:00 at +02:00 is stored as 08:00 UTC.
	const cloud = { id: "c1", client_note_id: note.client_note_id, title: "There", content: "Words", ...times };
	expect(store.upsertNoteFromCloud(cloud, 1)).toMatchObject({
		id: note.id,
		title: "There",
		note_type: "meeting",
		attached_action_id: 2,
		cloud_id: "c1",
		sync_status: "synced",
		created_at: note.created_at,
		updated_at: "2026-01-02 08:00:00",
	});
	// An unknown client id inserts a new row, so here the cloud's creation time counts. A duration
	// of 0 becomes null, but a diarization flag of 0 is a real answer and stays.
	const added = store.upsertNoteFromCloud(
		{ ...cloud, client_note_id: "new", audio_duration_seconds: 0, diarization_enabled: 0 },
		null,
	);
	expect(added).toMatchObject({
		audio_duration_seconds: null,
		diarization_enabled: 0,
		created_at: "2026-01-01 08:00:00",
	});
	// Both the overwritten and the added note must be found by the cloud's content, so the search
	// has to follow upserts too.
	expect(store.searchNotes("words")).toHaveLength(2);
});

test("deletions wait until the cloud knows of them", () => {
	const { store } = openTestStore();
	const [sent, local] = ["a", "b"].map((title) => store.saveNote(title, "").note.id) as [number, number];
	expect(store.getPendingNotes()).toHaveLength(2);
	// Having a cloud id is what later separates the two deletions: `sent` must be reported, while
	// `local` was never in the cloud and is left out.
	store.markNoteSynced(sent, "c1");
	for (const id of [sent, local]) store.deleteNote(id);
	expect(store.getPendingNotes()).toEqual([]);
	expect(store.getPendingNoteDeletes()).toMatchObject([{ id: sent }]);
	expect(store.hardDeleteNote(sent)).toEqual({ success: true, id: sent });
	store.createFolder("Work");
	store.saveNote("c", "", "personal", null, null, 3);
	// The third note lies in folder 3, so removing the folder removes the note and names its id.
	expect(store.hardDeleteFolder(3)).toEqual({ success: true, id: 3, noteIds: [3], name: "Work" });
});

test("the cloud's messages replace the local ones, all or none", () => {
	const { store } = openTestStore();
	const { id, client_conversation_id } = store.createAgentConversation("Chat");
	store.addAgentMessage(id, "user", "Local");
	const cloud = { id: "c1", client_conversation_id, ...times };
	// The first message has no role and must come out as "user". The second takes the role under
	// test.
	const upsert = (role: string) =>
		store.upsertConversationFromCloud(cloud, [{ content: "a" }, { role: role as "user", content: "b" }]);
	// The bad role fails on the second insert, after the local message was deleted and the first
	// new one written. "Local" is still there only if all of that is rolled back.
	expect(() => upsert("robot")).toThrow("CHECK");
	expect(store.getAgentMessages(id)).toMatchObject([{ content: "Local" }]);
	expect(upsert("assistant")).toMatchObject({ id, title: "Untitled", sync_status: "synced" });
	expect(store.getAgentMessages(id)).toMatchObject([{ role: "user" }, { role: "assistant" }]);
	expect(() =>
		store.upsertConversationFromCloud({ ...cloud, client_conversation_id: null as never }, []),
	).toThrow("no client id");
	expect(() =>
		store.upsertNoteFromCloud(
			{ id: "n", client_note_id: null as never, title: "", content: "", ...times },
			null,
		),
	).toThrow("no client id");
	expect(store.getNotes()).toEqual([]);
	expect(
		store.upsertTranscriptionFromCloud({ id: "t", client_transcription_id: "t", ...times }),
	).toMatchObject({ status: "completed", text: "" });
});
