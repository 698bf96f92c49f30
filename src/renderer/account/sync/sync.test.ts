// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { Cloud } from "#renderer/account/cloudApi.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { createCloudServices } from "./cloudServices.ts";
import { SyncService } from "./syncService.ts";

const MEMBERS = /^(get|mark|update|upsert|hardDelete)/;
/**
 * Negative minutes lie ahead: ago(-10) is ten minutes from now.
 */
const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

let store: ReturnType<typeof openTestStore>["store"];
let service: SyncService;
const ask = vi.fn<(path: string, body?: unknown) => Promise<unknown>>();
/**
 * Finds the first request to exactly this address. Later ones to the same address don't show, and
 * neither does one with a query behind its path.
 */
const bodyOf = (path: string) => ask.mock.calls.find(([asked]) => asked === path)?.[1];

/** A store whose sync columns windows can reach, and a cloud that answers by address. */
beforeEach(() => {
	localStorage.clear();
	store = openTestStore().store;
	const bridge = new Proxy({} as AppBridge, {
		get: (_, name: keyof typeof store) =>
			MEMBERS.test(name) &&
			(async (...args: never[]) => (store[name] as (...a: never[]) => unknown)(...args)),
	});
	// Clears both the recorded calls and the answers, so that no test counts the requests of the
	// one before.
	ask.mockReset();
	// One mock serves all four verbs. The tests therefore tell requests apart by path and body,
	// not by verb.
	const cloud = { cloudGet: ask, cloudPost: ask, cloudUpdate: ask, cloudDelete: ask } as unknown as Cloud;
	service = new SyncService({ bridge, cloud: createCloudServices(cloud), storage: localStorage });
});
/**
 * Compares beginnings, so "/api/notes/list" also answers when a query follows. What isn't named is
 * refused, and answer({}) refuses everything. Calls recorded so far are kept.
 */
const answer = (answers: Record<string, unknown>) =>
	ask.mockImplementation(async (path) => {
		const found = Object.entries(answers).find(([start]) => path.startsWith(start));
		if (!found) throw new Error(`refused: ${path}`);
		return found[1];
	});
const saveNote = (title: string) => {
	const saved = store.saveNote(title, "Text");
	if (!saved.success) throw new Error("not saved");
	return saved.note;
};

test("nothing is sent by itself", async () => {
	// The note is there to be sent, so silence comes from the service and not from a lack of work.
	// The other tests call syncNotes and its like directly, and those do ask.
	const { id } = saveNote("Plan");
	await service.syncAll();
	service.debouncedPush("note", id);
	await service.pushEntity("note", id);
	expect(ask).not.toHaveBeenCalled();
});

test("new and changed notes go whole, and what the cloud refuses is marked", async () => {
	const [added, changed] = [saveNote("New"), saveNote("Changed")];
	// With a cloud id the note takes the way of an update, while the other one goes into the
	// batch.
	store.updateNoteCloudId(changed.id, "c2");
	store.updateNote(changed.id, { content: "Other text" });
	answer({
		"/api/notes/batch-create": { created: [{ client_note_id: added.client_note_id, id: "c1" }] },
		"/api/notes/update": {},
		"/api/notes/list": { notes: [] },
	});
	await service.syncNotes();
	expect(bodyOf("/api/notes/update")).toMatchObject({ id: "c2", title: "Changed", content: "Other text" });
	expect(store.getNote(added.id)).toMatchObject({ cloud_id: "c1", sync_status: "synced" });
	expect(store.getPendingNotes()).toEqual([]);
	expect(localStorage.getItem("lastSyncedAt.notes")).toBeTruthy();

	const refused = saveNote("Refused");
	// From here the cloud refuses every request, so the batch with the new note fails and
	// pushOrMark marks it.
	answer({});
	await service.syncNotes();
	expect(store.getNote(refused.id)?.sync_status).toBe("error");
});

test("what is changed while it is sent goes once more", async () => {
	const note = saveNote("Plan");
	const chat = store.createAgentConversation("Chat", null);
	store.createFolder("Work");
	const folder = store.getFolders().find(({ name }) => name === "Work")!;
	let edits = 0;
	// Changes all three kinds at once, during any request that isn't a listing. The numbers let
	// the checks tell which state was sent.
	let edit = () => {
		store.renameFolder(folder.id, `Name ${++edits}`);
		store.updateNote(note.id, { content: `Text ${edits}` });
		store.addAgentMessage(chat.id, "user", `Question ${edits}`);
	};
	ask.mockImplementation(async (path) => {
		if (path.includes("/list")) return { folders: [], notes: [], conversations: [] };
		// Runs after the body was put together and before the answer is back, which is exactly the
		// gap that the second reading in markSent and pushAndMark has to notice.
		edit();
		const { client_note_id } = note;
		const { client_folder_id } = folder;
		return { id: "c1", created: [{ client_note_id, client_folder_id, id: "c1" }] };
	});
	const sync = async () => {
		await service.syncFolders();
		await service.syncNotes();
		await service.syncConversations();
		return [store.getNote(note.id), store.getAgentConversation(chat.id)];
	};
	const pending = { cloud_id: "c1", sync_status: "pending" };
	expect(await sync()).toMatchObject([pending, pending]);
	// The folder left as "Work" and became "Name 1" during the batch request, so the first update
	// carries that name.
	expect(bodyOf("/api/folders/update")).toMatchObject({ id: "c1", name: "Name 1" });
	// Without further edits the second round sends the latest state, and what was read again
	// equals what was sent.
	edit = () => {};
	const synced = { cloud_id: "c1", sync_status: "synced" };
	expect(await sync()).toMatchObject([synced, synced]);
	expect(bodyOf("/api/notes/update")).toMatchObject({ content: `Text ${edits}` });
	expect(bodyOf("/api/conversations/update")).toMatchObject({ messages: { length: edits } });
});

test("the newer text wins, whatever form its time has; a deletion here isn't undone", async () => {
	// The three cases in order: the cloud's row is older, the cloud's row is newer, and the note
	// was deleted here although the cloud's row is newer.
	const [kept, older, deleted] = [saveNote("Mine"), saveNote("Mine"), saveNote("Mine")];
	store.deleteNote(deleted.id);
	const row = { id: "c", title: "Theirs", content: "", created_at: ago(60) };
	const rows = [
		{ ...row, client_note_id: kept.client_note_id, updated_at: ago(10) }, // "T" sorts behind the store's blank
		{ ...row, client_note_id: older.client_note_id, updated_at: ago(-10) },
		{ ...row, client_note_id: deleted.client_note_id, updated_at: ago(-10) },
		{ ...row, client_note_id: "new", id: "d", updated_at: ago(10) },
	];
	// Only the listing is answered. The pushes of the new notes are refused, and the pull has to
	// run nevertheless.
	answer({ "/api/notes/list": { notes: rows } });
	await service.syncNotes();
	expect([kept, older].map(({ id }) => store.getNote(id)?.title)).toEqual(["Mine", "Theirs"]);
	expect(store.getNote(deleted.id)).toMatchObject({ title: "Mine" });
	// The row "new" names no folder, so it must end up in the default one.
	const home = store.getFolders().find(({ name }) => name === "Personal");
	expect(store.getNoteByClientId("new")).toMatchObject({ title: "Theirs", folder_id: home?.id });
});

test("pages follow each other until one isn't full; a failure leaves the mark", async () => {
	// A full page has 50 rows, each a minute older than the one before, so the last row is the
	// oldest.
	const page = (from: number) => ({
		notes: Array.from({ length: 50 }, (_, at) => ({
			id: `${from + at}`,
			client_note_id: `${from + at}`,
			title: "",
			content: "",
			created_at: ago(from + at),
			updated_at: ago(from + at),
		})),
	});
	// Kept in a variable because page(0) reads the clock anew, and the expected address needs the
	// very times that were sent.
	const first = page(0);
	ask.mockResolvedValueOnce(first).mockResolvedValueOnce({ notes: [] });
	await service.syncNotes();
	// The next page begins before the creation time of the last row, number 49. Its empty answer
	// ends the pull after two requests.
	const before = encodeURIComponent(first.notes[49]!.created_at);
	const paths = ["/api/notes/list?limit=50", `/api/notes/list?limit=50&before=${before}`];
	expect(ask.mock.calls.map(([path]) => path)).toEqual(paths);

	// The failed pull asks from this mark and must not move it, or changes made between the two
	// runs would never be asked for.
	const mark = localStorage.getItem("lastSyncedAt.notes")!;
	ask.mockRejectedValueOnce(new Error("offline"));
	await service.syncNotes();
	expect(ask.mock.lastCall?.[0]).toBe(`/api/notes/list?limit=50&since=${encodeURIComponent(mark)}`);
	expect(localStorage.getItem("lastSyncedAt.notes")).toBe(mark);
});

test("folders and chats take the same way; recordings stay", async () => {
	const chat = store.createAgentConversation("Chat", null);
	store.addAgentMessage(chat.id, "user", "Hi", { citations: [1] });
	const { id } = store.saveTranscription("words");
	// The store begins with folders of its own that are still pending, and each gets an id such as
	// f0 or f1 in the answer.
	const folders = store.getFolders();
	answer({
		"/api/folders/batch-create": {
			created: folders.map(({ client_folder_id }, at) => ({ client_folder_id, id: `f${at}` })),
		},
		"/api/folders/list": { folders: [] },
		"/api/conversations/create": { id: "c1" },
		"/api/conversations/list": { conversations: [] },
	});
	await service.syncFolders();
	await service.syncConversations();
	// No address for recordings is answered above: transcriptionsApi does without requests, and
	// the recording stays pending without a cloud id.
	await service.syncTranscriptions();
	expect(store.getPendingFolders()).toEqual([]);
	expect(bodyOf("/api/conversations/create")).toMatchObject({
		title: "Chat",
		messages: [{ role: "user", content: "Hi", metadata: { citations: [1] } }],
	});
	expect(store.getAgentConversation(chat.id)).toMatchObject({ cloud_id: "c1", sync_status: "synced" });
	expect(store.getTranscriptionById(id)).toMatchObject({ cloud_id: null, sync_status: "pending" });

	store.deleteAgentConversation(chat.id);
	// The deletion needs an answer of its own, since the local row is removed only after the
	// cloud's delete has succeeded.
	answer({ "/api/conversations/delete": {}, "/api/conversations/list": { conversations: [] } });
	await service.syncConversations();
	expect(store.getAgentConversation(chat.id)).toBeNull();
});

test("all notes of the account are deleted one by one where the cloud can't do it at once", async () => {
	const notes = Array.from({ length: 10 }, (_, id) => ({ id: `${id}` }));
	ask.mockImplementation(async (path, body) => {
		if (path.startsWith("/api/notes/list")) return { notes };
		// The request to delete all carries no body, so its path must be checked before the id is
		// read. Ids 0, 1 and 2 are refused, which makes 3 errors and 7 deletions out of ten.
		if (path === "/api/notes/delete-all" || Number((body as { id: string }).id) < 3)
			throw new Error("refused");
		return {};
	});
	const cloud = { cloudGet: ask, cloudPost: ask, cloudUpdate: ask, cloudDelete: ask } as unknown as Cloud;
	expect(await createCloudServices(cloud).NotesService.deleteAll()).toEqual({ deleted: 7, errors: 3 });
});
