/*
 * Tests the handlers for notes, folders, recordings, groups, chats, brews, the dictionary and
 * exports against a test store and a temporary folder. `createHub` builds the parts they share and
 * replaces the neighbours, such as the search index and the brew runner, with recorders that push
 * a line into `heard`. `follow` splits those lines into what came before the answer and what came
 * a turn later, and many tests check exactly this order. `beforeEach` makes a new hub, so no rows
 * or files pass from one test to the next.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import type { FromPage } from "#bridge/define.ts";
import { brewsHandlers } from "#helpers/ipc/brews/brewsHandlers.ts";
import { conversationsHandlers } from "#helpers/ipc/chat/conversationsHandlers.ts";
import { foldersHandlers } from "#helpers/ipc/notes/foldersHandlers.ts";
import { noteExportHandlers } from "#helpers/ipc/notes/noteExportHandlers.ts";
import { notesHandlers } from "#helpers/ipc/notes/notesHandlers.ts";
import { recordedAudioHandlers } from "#helpers/ipc/transcript/recordedAudioHandlers.ts";
import { transcriptionGroupsHandlers } from "#helpers/ipc/transcript/transcriptionGroupsHandlers.ts";
import { transcriptionsHandlers } from "#helpers/ipc/transcript/transcriptionsHandlers.ts";
import { DeletedNotes } from "#helpers/notes/deletedNotes.ts";
import { FolderChanges } from "#helpers/notes/folderChanges.ts";
import { NoteChanges } from "#helpers/notes/noteChanges.ts";
import { UnsavedNotes } from "#helpers/notes/unsavedNotes.ts";
import { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import { NoteFiles } from "#helpers/store/mirror/noteFiles.ts";
import { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { NoteItem } from "#types/store.ts";
import { parseTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { dictionaryHandlers } from "./dictionaryHandlers.ts";

type TestHub = ReturnType<typeof createHub>;
let hub: TestHub;
let dataPath: string;
/** What windows and neighbours heard, in order. */
let heard: string[];
/**
 * Lives outside the hub, and `beforeEach` does not reset it: answers set in one test would still
 * be there for a later one.
 */
const chosenFile = vi.fn<(options: { defaultName: string }) => Promise<string | null>>();

/**
 * Reads `dataPath` when it is called, so the folder must have been chosen before.
 */
function createHub() {
	const databaseManager = openTestStore().store;
	const tell = (channel: string, value?: unknown) => {
		const { id, ids } = (value ?? {}) as { id?: number; ids?: number[] };
		// A line is the channel and, if there is one, the id: `{ ids: [1, 99] }` gives
		// "transcriptions-deleted 1,99". A value without `id` or `ids`, such as one that has
		// `noteId`, leaves the channel alone.
		heard.push([channel, ids?.join() ?? id].filter(Boolean).join(" "));
	};
	const parts = {
		databaseManager,
		audioStorageManager: new AudioStorageManager(dataPath, silentLog),
		noteFiles: new NoteFiles({ databaseManager, dataPath, log: silentLog }),
		broadcastToWindows: tell,
		// Queued with `setImmediate`, so the line is written after the current turn and `follow`
		// finds it under `afterwards`.
		broadcastNextTurn: (channel: string, value?: unknown) => void setImmediate(tell, channel, value),
		vectorIndex: {
			upsertNote: ({ id }: NoteItem) => heard.push(`indexed ${id}`),
			deleteNote: (id: number) => heard.push(`unindexed ${id}`),
			isReady: () => true,
			upsertConversationChunks: async ({ id }: { id: number }) => void heard.push(`indexed chat ${id}`),
			deleteConversationChunks: async (id: number) => void heard.push(`unindexed chat ${id}`),
		},
		autoBrewRunner: {
			// The delay becomes part of the line: "brew 3 in 0" is a brew without delay, "brew 3
			// in 25000" one that waits.
			scheduleFromNote: ({ id }: NoteItem, delay = 0) => heard.push(`brew ${id} in ${delay}`),
			request: async () => ({ success: true }),
			setPrefs: () => {},
			cancelBrew: () => {},
			beginAnew: () => {},
			wordsRead: () => {},
		},
		labelOneOnOne: () => {},
		liveCallTranscriber: { relayRetract: ({ text }: { text: string }) => heard.push(`unsaid: ${text}`) },
		retranscription: { queue: { cancel: databaseManager.cancelQueuedTranscriptionJob } },
		windows: fakeShell().windows,
		dialogs: { openFolder: async () => null, save: chosenFile },
		system: { reveal: async () => {}, openPath: async () => {} },
	};
	const noteChanges = new NoteChanges(parts);
	noteChanges.autoBrewRunner = parts.autoBrewRunner;
	const recordingChanges = new RecordingChanges(parts);
	const unsavedNotes = new UnsavedNotes(dataPath);
	// Built in steps because the later parts need the earlier ones: DeletedNotes takes the changes
	// and unsaved notes, and FolderChanges takes DeletedNotes as well.
	const made = { ...parts, noteChanges, recordingChanges, unsavedNotes };
	const deletedNotes = new DeletedNotes(made);
	return { ...made, deletedNotes, folderChanges: new FolderChanges({ ...made, deletedNotes }) };
}
beforeEach(() => {
	// The order counts: `createHub` puts the sound, the note files and the unsaved notes under
	// this folder.
	dataPath = temporaryFolder();
	heard = [];
	hub = createHub();
});

/** What is heard of a request before and after its answer. */
async function follow(request: () => unknown) {
	heard = [];
	await request();
	// Keeps the list itself. The next line puts a new one in its place rather than emptying it,
	// and because `tell` looks up `heard` at each call, later lines land in the new list.
	const atOnce = heard;
	heard = [];
	// Immediates run in the order they were queued, so the broadcasts that the request queued have
	// been heard when this one resolves.
	await nextTurn();
	return { atOnce, afterwards: heard };
}
const page = () => hub.windows.create({ width: 1, height: 1 }).page;
/**
 * Plays the part of the bridge for handlers that need to know which window asks: the sender goes
 * first, then the arguments.
 */
const from = <A extends unknown[], R>(sender: ReturnType<typeof page>, handler: FromPage<A, R>, ...args: A) =>
	handler.fromPage(sender, ...args);
const save = (title: string, folderId?: number) =>
	hub.databaseManager.saveNote(title, "", "personal", null, null, folderId).note.id;

test("a changed note: windows, search, files and brews follow after the answer", async () => {
	const { updateNote } = notesHandlers(hub);
	const parent = save("Top");
	const child = hub.databaseManager.createSubnote(parent, { title: "Sub" });
	const folder = hub.databaseManager.createFolder("Work");
	if (!child.success || !folder.success) throw new Error("not set up");
	// The subnote moves along with its parent: its window event follows, but it is not indexed
	// again, as its words are the same. Nothing is heard before the answer.
	const moved = await follow(() => updateNote(parent, { folder_id: folder.folder.id }, {}));
	expect(moved).toEqual({
		atOnce: [],
		afterwards: [`note-updated ${parent}`, `indexed ${parent}`, `note-updated ${child.note.id}`],
	});
	// Whoever names speakers or strikes out lines has said nothing new.
	expect((await follow(() => updateNote(parent, { transcript: "words" }, {}))).atOnce).toEqual([]);
	// A field that the store does not know changes nothing, so there is nothing to announce or to
	// index.
	const unknown = await follow(() => updateNote(parent, { nothing: 1 } as never, {}));
	expect(unknown).toEqual({ atOnce: [], afterwards: [] });
});

test("words dictated into a deleted note change nothing", async () => {
	const { appendDictationToNote, deleteNote } = notesHandlers(hub);
	const id = save("Plan");
	const sender = page();
	const appended = await follow(() => from(sender, appendDictationToNote, id, "words"));
	// Dictated words are announced and schedule a brew before the answer, unlike the edits in the
	// test above. The event carries `noteId` instead of `id`, which is why its line has no number.
	expect(appended.atOnce).toEqual(["dictation-speaker-complete", `brew ${id} in 0`]);
	// An entry of `sent` is a pair of channel and value, so `[0]?.[1]` is the value of the first
	// event.
	expect(sender.sent[0]?.[1]).toEqual({ noteId: id, noteTitle: "Plan", transcript: "words" });
	expect((await follow(() => deleteNote(id))).afterwards).toEqual([`note-deleted ${id}`, `unindexed ${id}`]);
	const refused = await follow(async () =>
		expect(await from(sender, appendDictationToNote, id, "lost")).toEqual({
			success: false,
			error: "Note not found",
		}),
	);
	// A refused append must not schedule a brew or tell a window of words that were not stored.
	expect(refused).toEqual({ atOnce: [], afterwards: [] });
});

test("note files are written from the moment they are switched on, and a failed one is reported", async () => {
	const folders = foldersHandlers(hub);
	const notes = notesHandlers(hub);
	const created = folders.createFolder("Work");
	if (!created.success) throw new Error(created.error);
	const id = save("Old", created.folder.id);
	// A rebuild does not switch the files on by itself.
	expect(await folders.noteFilesRebuild()).toEqual({ success: false, error: "Note files not enabled" });
	expect(await folders.noteFilesSetEnabled(true, undefined, {})).toEqual({ success: true });
	notes.updateNote(id, { title: "New" }, {});
	await nextTurn();
	const base = join(dataPath, "notes");
	// The note was saved as "Old" before the files were switched on. After the new title there is
	// one file, with the new name, and none under the old one.
	expect(readdirSync(join(base, "Work"))).toEqual([`${id}-new.md`]);
	folders.renameFolder(created.folder.id, "Office");
	await nextTurn();
	// Renaming the folder takes its files along without any edit of the note.
	expect(readdirSync(join(base, "Office"))).toEqual([`${id}-new.md`]);
	folders.deleteFolder(created.folder.id);
	await nextTurn();
	// Deleting the folder clears its directory as well, not just the note's file.
	expect(readdirSync(base)).toEqual([]);

	save("Plan");
	rmSync(base, { recursive: true });
	// A plain file now stands where the directory was, so writing the notes has to fail, and the
	// reason must reach the answer.
	writeFileSync(base, "no folder");
	expect(await folders.noteFilesRebuild()).toMatchObject({
		success: false,
		error: expect.stringContaining("not a directory"),
	});
	expect(await folders.noteFilesSetPath("/etc")).toMatchObject({ success: false });
});

test("sound comes back byte for byte and goes with its recording", async () => {
	const rows = transcriptionsHandlers(hub);
	const audio = recordedAudioHandlers(hub);
	// The pattern repeats after 251 bytes, which does not fit blocks with a size that is a power
	// of two: position 65,536 holds 25, not 0. Blocks that were swapped or repeated would
	// therefore show in the comparison.
	const bytes = new Uint8Array(8_000_000).map((_, at) => at % 251);
	const ids = [1, 2, 3].map(() => rows.saveTranscription("text", null, {}).id);
	for (const id of ids) audio.saveTranscriptionAudio(id, bytes, { durationMs: 5, provider: "" });
	const [first = 0, second = 0, third = 0] = ids;
	expect(Buffer.compare(audio.getAudioBuffer(first) ?? new Uint8Array(), bytes)).toBe(0);
	// An empty provider is stored as null, while the duration is kept as given.
	expect(rows.getTranscriptionById(first)).toMatchObject({
		has_audio: 1,
		audio_duration_ms: 5,
		provider: null,
	});

	const bulk = await follow(() => rows.deleteTranscriptions([first, 99]));
	// A bulk deletion is told at once and in one event, with the ids as they were asked for, even
	// 99, which has no row. The single deletion below is told after the answer.
	expect(bulk.atOnce).toEqual([`transcriptions-deleted ${first},99`]);
	expect(audio.getAudioPlayback(first)).toEqual({ success: false });
	// An empty list must not reach the windows as an event about nothing.
	expect(await follow(() => rows.deleteTranscriptions([]))).toEqual({ atOnce: [], afterwards: [] });
	expect((await follow(() => rows.deleteTranscription(second))).afterwards).toEqual([
		`transcription-deleted ${second}`,
	]);
	// Of the three files just the third is left: the bulk deletion took the first, the single one
	// the second.
	expect(audio.getAudioStorageUsage()).toMatchObject({ fileCount: 1 });

	hub.databaseManager.db?.close();
	// With the database closed the rows cannot be deleted. The error has to come before any sound
	// is removed, or rows would be left that point to nothing.
	expect(() => rows.clearTranscriptions()).toThrow("not open");
	expect(audio.getAudioPath(third)).toBeTruthy(); // the rows are still there, so their sound is too
});

test("after all sound was deleted only what resisted counts as kept", async () => {
	const audio = recordedAudioHandlers(hub);
	const noteId = save("Talk");
	const ids = [1, 2].map(() => hub.databaseManager.saveTranscription("text", null, { noteId }).id);
	for (const id of ids) audio.saveTranscriptionAudio(id, new Uint8Array(1), {});
	// Pretends that the second file is still there after the deletion.
	vi.spyOn(hub.audioStorageManager, "storedIds").mockReturnValue([ids[1] ?? 0]);
	const { afterwards } = await follow(() => expect(audio.deleteAllAudio()).toEqual({ deleted: 2 }));
	// The first recording alone lost its sound as far as the store can tell, so it alone is
	// updated and announced; the second keeps `has_audio` at 1.
	expect(afterwards).toEqual([`transcription-updated ${ids[0]}`]);
	expect(ids.map((id) => hub.databaseManager.getTranscriptionById(id)?.has_audio)).toEqual([0, 1]);
});

test("words that no screen shows go with the sound, or when they are as old", () => {
	const { databaseManager: store } = hub;
	const audio = recordedAudioHandlers(hub);
	const noteId = save("Talk");
	const old = { timestamp: "2024-01-01 00:00:00" };
	// Each key says what is special about its row, and the lists below compare these names. They
	// keep the order in which they are written here.
	const rows = {
		recent: store.saveTranscription("recent").id,
		old: store.saveTranscription("old", null, old).id,
		"of a lost note": store.saveTranscription("lost", null, { ...old, noteId: 99 }).id,
		"old with sound": store.saveTranscription("heard", null, old).id,
		"of a note": store.saveTranscription("of a note", null, { ...old, noteId }).id,
		"still to be heard": store.saveTranscription("", null, { ...old, status: "processing" }).id,
		"in the queue": store.saveTranscription("", null, { ...old, status: "failed" }).id,
		"of another computer": store.saveTranscription("elsewhere", null, old).id,
	};
	audio.saveTranscriptionAudio(rows["old with sound"], new Uint8Array(1), {});
	store.createTranscriptionJob({ transcriptionId: rows["in the queue"] });
	// Set directly in the table, by the text of the row.
	store.db?.prepare("UPDATE transcriptions SET cloud_id = 'c' WHERE text = 'elsewhere'").run();
	const left = () =>
		Object.entries(rows).flatMap(([name, id]) => (store.getTranscriptionById(id) ? name : []));
	const others = ["of a note", "still to be heard", "in the queue", "of another computer"];
	hub.recordingChanges.deleteExpiredAudio(7);
	// Gone are "old" and "of a lost note", whose note 99 does not exist. "old with sound" has an
	// old row too, but its sound was written just now and has not expired.
	expect(left()).toEqual(["recent", "old with sound", ...others]);
	audio.deleteAllAudio();
	// Deleting all sound does not ask for age: "recent" goes as well, and "old with sound" loses
	// what kept it. The other four stay both times.
	expect(left()).toEqual(others);
});

test("a line that is struck out is only in the sound any more", async () => {
	const { databaseManager: store } = hub;
	const noteId = save("Talk");
	// The raw text has neither capitals nor full stops, so a struck line cannot be found in it by
	// plain comparison.
	const { id } = store.saveTranscription("Soup. Ben is ill. Bye.", "soup ben is ill bye", { noteId });
	const other = store.saveTranscription("Ben is ill.", null, { noteId }).id;
	store.markSummarised([id]);
	const line = (text: string, transcriptionId = id) => ({ text, source: "mic" as const, transcriptionId });
	// The same sentence stands in two recordings. Striking it out of one must leave the other as
	// it was.
	const spoken = [line("Soup."), line("Ben is ill."), line("Bye."), line("Ben is ill.", other)];
	store.appendDictationSegmentsToNote(noteId, spoken);
	const strikeOut = (isGone: (text: string) => boolean) => {
		const lines = parseTranscriptSegments(store.getNote(noteId)?.transcript);
		// Removes lines of the first recording alone; `editNoteTranscript` then gets the list
		// before and after and has to find the difference.
		const left = lines.filter(({ text, transcriptionId }) => transcriptionId !== id || !isGone(text));
		notesHandlers(hub).editNoteTranscript(noteId, lines, left);
	};
	store.createTranscriptionJob({ transcriptionId: id, kind: "retranscribe" });
	const { atOnce, afterwards } = await follow(() => strikeOut((text) => text.includes("ill")));
	expect(atOnce).toEqual(["unsaid: Ben is ill."]); // the running call's transcript goes along with questions
	expect(afterwards).toContain(`transcription-updated ${id}`);
	expect(store.getActiveTranscriptionJobForTranscription(id)).toBeNull(); // it would bring the line back
	const text = "Soup. Bye.";
	// "Soup. Ben is ill. Bye." without its middle sentence. The raw text now equals the corrected
	// one, and the recording still counts as summarised.
	expect(store.getTranscriptionById(id)).toMatchObject({ text, raw_text: text, is_summarised: 1 });
	await follow(() => strikeOut(() => true));
	// With no line left both texts are empty, but the row stays, since its sound is still there.
	expect(store.getTranscriptionById(id)).toMatchObject({ text: "", raw_text: "" });
	expect(store.getTranscriptionById(other)).toMatchObject({ text: "Ben is ill." });
});

test("windows hear of each recording whose sound has expired", async () => {
	const audio = recordedAudioHandlers(hub);
	const noteId = save("Talk");
	const ids = [1, 2].map(() => hub.databaseManager.saveTranscription("text", null, { noteId }).id);
	for (const id of ids) audio.saveTranscriptionAudio(id, new Uint8Array(1), {});
	// Eight days in milliseconds. The age is set on the file and not in the row, so the first
	// sound is eight days old and the second is new.
	const longAgo = new Date(Date.now() - 8 * 86_400_000);
	utimesSync(audio.getAudioPath(ids[0] ?? 0) ?? "", longAgo, longAgo);
	// Asking for 90 days is answered with 7, and this call deletes nothing, though the first file
	// is already older than that.
	expect(audio.syncAudioRetention(90)).toEqual({ success: true, retentionDays: 7 });
	expect(audio.getAudioPath(ids[0] ?? 0)).toBeTruthy(); // each start says the same, when the clock may be wrong
	const { afterwards } = await follow(() => audio.syncAudioRetention(1));
	// With one day as the limit the eight-day-old sound goes, and just its recording is announced;
	// the other was written a moment ago.
	expect(afterwards).toEqual([`transcription-updated ${ids[0]}`]);
	expect(ids.map((id) => hub.databaseManager.getTranscriptionById(id)?.has_audio)).toEqual([0, 1]);
});

test("an edited built-in VeskTask arrives as a new one; the old default is announced before the new", async () => {
	const brews = brewsHandlers(hub);
	const [first, second] = brews.getActions();
	const edited = await follow(() => brews.updateAction(first?.id ?? 0, { prompt: "Other" }));
	// There is one "action-created" and no "action-updated": the windows learn of a new action
	// instead of a change to the built-in one.
	expect(edited.afterwards).toEqual(["action-created 11"]);
	const switched = await follow(() => brews.setDefaultAction(second?.id ?? 0));
	// Told in this order, a window that follows the events does not have two defaults in between.
	expect(switched.afterwards).toEqual([`action-updated ${first?.id}`, `action-updated ${second?.id}`]);
	// An id that is no whole number is refused with an answer, not with an exception.
	expect(brews.markBrewsSeen(2.5)).toEqual({ success: false, changed: 0 });
	expect(brews.getNoteTranscriptSlices(99)).toEqual({ success: false, error: "note_not_found" });
});

test("a recording that moves takes its words along, and both notes follow", async () => {
	const [source, target] = [save("Call"), save("Archive")];
	const { id } = hub.databaseManager.saveTranscription("Hello there", null, { noteId: source });
	hub.databaseManager.updateNote(source, { transcript: "Hello there" });
	const { slices } = brewsHandlers(hub).getNoteTranscriptSlices(source) as { slices: unknown };
	// The range counts pieces of the transcript and not characters: "Hello there" has 11
	// characters but makes one piece, from 0 up to 1.
	expect(slices).toMatchObject([{ transcriptionId: id, ranges: [{ start: 0, end: 1 }] }]);
	const beginAnew = vi.spyOn(hub.autoBrewRunner, "beginAnew");
	const moved = await follow(() => brewsHandlers(hub).moveTranscriptionToNote(id, target));
	expect(beginAnew.mock.calls).toEqual([[source]]); // its summary would tell of them
	// The note that receives the words gets a brew with a delay, while the one that loses them is
	// begun anew.
	expect(moved.atOnce).toEqual([`brew ${target} in 25000`]);
	// The receiving note is announced and indexed first, then the one the words came from, and the
	// recording last.
	expect(moved.afterwards).toEqual([
		`note-updated ${target}`,
		`indexed ${target}`,
		`note-updated ${source}`,
		`indexed ${source}`,
		`transcription-updated ${id}`,
	]);
});

test("a changed chat is told to every window but the one that changed it, and indexed", async () => {
	const emptyLog = vi.spyOn(hub.databaseManager, "emptyLog");
	const chats = conversationsHandlers(hub);
	const [sender, other] = [page(), page()];
	const { id } = from(sender, chats.createAgentConversation, "Chat", null) as { id: number };
	// Four messages, so that one comes after the third and it shows that the index is not renewed
	// for it.
	for (const text of ["Hi", "How", "are", "you"])
		void from(sender, chats.addAgentMessage, id, "user", text, null);
	void from(sender, chats.deleteAgentConversation, id);
	// The window that made the changes hears none of its own, although it made all six.
	expect(sender.sent).toEqual([]);
	// Six events in the order of the calls: one creation, four messages, one deletion.
	expect(other.sent.map(([, value]) => value)).toEqual(
		["created", ...Array<string>(4).fill("message"), "deleted"].map((change) => ({
			conversationId: id,
			change,
		})),
	);
	expect(heard).toEqual([`indexed chat ${id}`, `unindexed chat ${id}`]); // after each third message
	expect(chats.getAgentMessages(id)).toEqual([]);
	// The log is emptied some time after the deletion has answered, so the test asks again until
	// it has happened.
	await vi.waitFor(() => expect(emptyLog).toHaveBeenCalled()); // its words can be read there
});

test("a group is announced after the answer, the recordings that join it before", async () => {
	const groups = transcriptionGroupsHandlers(hub);
	const { id } = hub.databaseManager.saveTranscription("text");
	// The group is made before `follow` begins, yet its event is found under `afterwards`: no turn
	// has passed in between. An `await` on a timer here would lose it from the list.
	const group = groups.createTranscriptionGroup("Calls").id;
	const joined = await follow(() => {
		groups.assignTranscriptionsToGroup([id], group);
		groups.assignTranscriptionToGroup(id, null);
		groups.closeTranscriptionGroup(group);
		groups.deleteTranscriptionGroup(group);
	});
	// Adding a list of recordings is told at once with their ids; taking a single one out again is
	// told later, as an ordinary update.
	expect(joined.atOnce).toEqual([`transcriptions-assigned-to-group ${id}`]);
	expect(joined.afterwards).toEqual([
		`transcription-group-created ${group}`,
		`transcription-updated ${id}`,
		`transcription-group-closed ${group}`,
		`transcription-group-deleted ${group}`,
	]);
});

test("groups and dictionary refuse what would do harm", async () => {
	const groups = transcriptionGroupsHandlers(hub);
	// There is no group 5, and deleting it must not be announced.
	expect(await follow(() => groups.deleteTranscriptionGroup(5))).toEqual({ atOnce: [], afterwards: [] });
	const words = dictionaryHandlers(hub);
	// Spaces at the ends are cut off, empty words are dropped and doubles are merged, so these
	// three entries leave one word.
	words.setDictionary([" Kubernetes ", "", "Kubernetes"]);
	expect(() => words.setDictionary("word" as never)).toThrow("words must be an array");
	// Also shows that the refused call before it left the dictionary as it was.
	expect(words.getDictionary()).toEqual(["Kubernetes"]);
});

test("exports: the suggested name, the text, and nothing after a cancelled dialog", async () => {
	const exports = noteExportHandlers(hub);
	const id = save("a/b: c");
	// The transcript is a valid list without any lines, so it counts as having no text, and the
	// export below is refused.
	hub.databaseManager.updateNote(id, { content: "# Plan", transcript: "[]" });
	const file = join(dataPath, "export");
	expect(await exports.exportTranscript(id, "txt")).toEqual({
		success: false,
		error: "This note has no text to save.",
	});
	// The first dialog is cancelled, and from then on each one gives the same file, so every later
	// export writes over the one before.
	chosenFile.mockResolvedValueOnce(null).mockResolvedValue(file);
	expect(await exports.exportNote(id, "md")).toEqual({ success: false });
	// The slash and the colon each become a hyphen, while the space stays: "a/b: c" is suggested
	// as "a-b- c".
	expect(chosenFile).toHaveBeenLastCalledWith(expect.objectContaining({ defaultName: "a-b- c.md" }));
	expect(existsSync(file)).toBe(false);
	expect(await exports.exportNote(id, "txt")).toEqual({ success: true });
	// As plain text the heading loses its mark; the Markdown export further down keeps it.
	expect(readFileSync(file, "utf8")).toBe("Plan");
	hub.databaseManager.createBrew(id, null, "Minutes", "Ship it");
	hub.databaseManager.updateNote(id, { content: "# Plan\n\n[brew:1|Minutes|now]" });
	expect(await exports.exportNote(id, "md")).toEqual({ success: true });
	// The marker in the content is replaced by the words of brew 1, the first in this new store.
	expect(readFileSync(file, "utf8")).toBe("# Plan\n\nShip it");
	hub.databaseManager.updateNote(id, { transcript: "plain words" });
	expect(await exports.exportTranscript(id, "srt")).toEqual({ success: true });
	// Plain words have no times of their own, so they are given one subtitle that runs from 0 to 3
	// seconds.
	expect(readFileSync(file, "utf8")).toContain("00:00:00,000 --> 00:00:03,000\nplain words\n");
	mkdirSync(`${file}.tmp`); // in the way of the new text, like a full disk
	expect(await exports.exportNote(id, "md")).toMatchObject({ success: false });
	// The new text goes to the ".tmp" name first. As that step fails, the file still holds the
	// subtitles from the export before and is not cut short.
	expect(readFileSync(file, "utf8")).toContain("plain words");
});
