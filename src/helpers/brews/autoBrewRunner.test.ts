/*
 * Checks how the runner decides when a note gets a summary, which words that summary reads, and
 * what is reported meanwhile. Before each test a new store, model server and runner are wired
 * together, and the runner's reports land in shared arrays that the assertions read. A test steers
 * the model by replacing the answering function, which often changes the note or the runner before
 * it answers, so that the change falls in the middle of a summary. An awaited request covers one
 * run at most; follow-up runs start after a short gap and are therefore polled for.
 */
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";
import { type AskedModel, type ModelSays, startModels } from "#testing/standInModels.ts";
import { storedKeys } from "#testing/storedKeys.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { ShellWindow } from "#types/shell.ts";
import type { NoteItem } from "#types/store.ts";
import { makeNoteSourceHash } from "#utils/brews/noteSourceHash.ts";
import { AutoBrewRunner } from "./autoBrewRunner.ts";

/**
 * Looked up anew at each question, because the server gets a closure around it. A test can
 * therefore replace it at any time, even from inside its own answer.
 */
let says: (asked: AskedModel) => ModelSays | Promise<ModelSays>;
let models: Awaited<ReturnType<typeof startModels>>;
/**
 * Holds broadcasts as well as what is sent to a single window, in the order in which they happen.
 * A failure thus leaves two entries: the broadcast idle and the error for one window.
 */
let told: AutoBrewStatus[];
/**
 * Grows by one note per stored summary, so its length tells when runs that nobody awaits are done.
 */
let changed: NoteItem[];
let { store } = openTestStore();
let runner: AutoBrewRunner;
/**
 * Read at each question about the model's size, so a test may set it after the runner was built.
 * Null stands for a size that isn't known.
 */
let contextTokens: number | null;
let answerHere: () => Promise<string>;
/** Of failures. */
let tellers: string[];
/**
 * Has to be set before needs() is called: the windows copy it into isFocused when they are built,
 * and a later change wouldn't reach a runner that already exists.
 */
let isPanelRead: boolean;
const windowOf = (name: string) =>
	({
		isFocused: name === "panel" && isPanelRead,
		page: {
			send(_channel: string, status: AutoBrewStatus) {
				told.push(status);
				tellers.push(name);
			},
		},
	}) as unknown as ShellWindow;

/**
 * Title questions go to the same server as summaries, and the start of the system prompt tells
 * them apart.
 */
const isTitle = ({ system }: AskedModel) => system.startsWith("Generate a concise");
beforeEach(async () => {
	({ store } = openTestStore());
	[told, changed, contextTokens, tellers] = [[], [], null, []];
	// Rejects unless a test replaces it, so a question that goes to the local model by mistake
	// can't pass for a summary.
	answerHere = () => Promise.reject(new Error("asked"));
	// The title comes with quotation marks around it, and the first test expects it in the note
	// without them.
	says = (asked) => (isTitle(asked) ? '"A plan"' : "Summary");
	models = await startModels((asked) => says(asked));
	runner = new AutoBrewRunner(needs());
	runner.setPrefs({ provider: "lan", remoteUrl: models.url, autoGenerateNoteTitle: true });
});
/**
 * Takes the store that is current at the time of the call. Whoever replaces the store has to build
 * a new runner with a new call, or the runner goes on with the former one.
 */
const needs = () =>
	({
		databaseManager: store,
		modelContext: { getModelContextLength: () => contextTokens },
		environmentManager: storedKeys(),
		localReasoning: { processText: () => answerHere() },
		tokenStore: { get: () => null },
		app: { version: "1" },
		noteChanges: { changed: (note) => changed.push(note) },
		appNotifier: { notifyBrewComplete: async () => "toast" },
		windowManager: { controlPanelWindow: windowOf("panel"), mainWindow: windowOf("overlay") },
		// The channel is dropped and the one remaining argument is kept as the status.
		broadcastToWindows: (_channel, ...status) => void told.push(...(status as [AutoBrewStatus])),
		gapMs: 5,
	}) satisfies ConstructorParameters<typeof AutoBrewRunner>[0];
// Stopping calls off a question that is still open and clears the timers, so that no late run
// reaches into the next test.
afterEach(() => {
	runner.stop();
	models.end();
});

/**
 * Words are put into the note's transcript without a recording behind them. Tests in which the
 * runner has to know of a recording call saveTranscription as well.
 */
const save = (title: string, words: string | null, content = "") => {
	const { id } = (store.saveNote(title, content) as { note: NoteItem }).note;
	if (words) store.appendDictationToNote(id, words);
	return id;
};
const statuses = () => told.map(({ noteId, status }) => `${noteId} ${status}`);

test("dictated words get a summary, a chip and a title; the same words get no other one", async () => {
	const id = save("New note", "We need chairs");
	// The second call clears the first timer, so one run is left, after 20 ms. Two runs would
	// still show one summary here, since the second would find the words unchanged.
	runner.schedule(id, 1);
	runner.schedule(id, 20); // takes the place of the first
	await expect.poll(() => changed.length).toBe(1);
	const [brew] = store.getBrewsForNote(id);
	// The mark that stands in the note's content for its summary, made up of id, action name and
	// time of creation.
	const chip = `[brew:${brew?.id}|${brew?.action_name}|${brew?.created_at}]`;
	expect(brew).toMatchObject({ content: "Summary", source_transcription_id: null });
	expect(changed[0]).toMatchObject({ title: "A plan", enhanced_content: "Summary", content: `${chip}\n` });
	expect(models.asked[0]?.text).toBe("## Conversation / Transcript\n## Meeting Transcript\nWe need chairs");
	expect(told).toMatchObject([
		{ status: "processing" },
		{ status: "success", brewId: brew?.id, noteTitle: "A plan" },
	]);
	// Nothing has changed since, so no model is asked: the count stays at two, one question for
	// the summary and one for the title.
	expect(await runner.request(id)).toMatchObject({ skipped: true, reason: "unchanged_since_last_brew" });
	expect(models.asked).toHaveLength(2);
});

test("nothing is left of a deleted summary, though its model had fallen into a loop", async () => {
	const id = save("Floors", "We need floors");
	// The answer is 99 equal lines. The test compares the two stored copies with each other and
	// not with a fixed text, so it doesn't depend on what is made of the repetition.
	says = () => "- Floors\n".repeat(99);
	await runner.request(id);
	const [brew] = store.getBrewsForNote(id);
	expect(store.getNote(id)?.enhanced_content).toBe(brew?.content);
	store.deleteBrew(brew?.id ?? 0);
	expect(store.getNote(id)).toMatchObject({ content: "", enhanced_content: null });
});

test("the newest recording's lines are read, in their order and without the note", async () => {
	const id = save("Calls", null, "My own words");
	const [first, second] = ["old", "new"].map((text) => {
		// Set a day apart, because two recordings saved in a row could otherwise carry the same
		// time and leave open which is the newest.
		const timestamp = text === "old" ? "2026-01-30 10:00:00" : "2026-01-31 10:00:00";
		return store.saveTranscription(text, null, { noteId: id, timestamp } as object).id;
	});
	const line = (text: string, transcriptionId?: number, source = "mic") => ({
		text,
		source,
		transcriptionId,
	});
	// Lines a and b belong to different recordings, c to none, and d to the newest like b. So b
	// and d are read, with mic written as You and system as Them.
	const transcript = [line("a", first), line("b", second), line("c"), line("d", second, "system")];
	store.updateNote(id, { transcript: JSON.stringify(transcript) });
	await runner.request(id);
	expect(models.asked[0]?.text).toBe("## Conversation / Transcript\n## Meeting Transcript\nYou: b\nThem: d");
	expect(models.asked[0]?.system).toContain("meeting notes assistant");
	expect(store.getBrewsForNote(id)).toMatchObject([{ source_transcription_id: second }]);
});

test("of two quick dictations both are summarized, and neither of them again", async () => {
	const id = save("Shopping", null);
	// Each dictation is both a recording and a piece of the transcript; the recording is what the
	// runner later marks as summarized.
	const dictate = (words: string) => {
		store.saveTranscription(words, null, { noteId: id });
		store.appendDictationToNote(id, words);
	};
	for (const words of ["We need tables", "And chairs"]) dictate(words);
	await runner.request(id);
	dictate("No lamps");
	await runner.request(id);
	const start = "## Conversation / Transcript\n## Meeting Transcript\n";
	expect(models.asked.map(({ text }) => text)).toEqual([
		`${start}We need tables\n\nAnd chairs`,
		`${start}No lamps`,
	]);
	// Newest first. The second summary read recording 3 alone and names it; the first read
	// recordings 1 and 2, and as it has no single source its field is null.
	expect(store.getBrewsForNote(id).map((brew) => brew.source_transcription_id)).toEqual([3, null]);
});

test("an old dictation that is corrected brings no second summary of the newest one", async () => {
	const id = save("Diary", null);
	const dictate = (timestamp: string) => {
		store.appendDictationToNote(id, timestamp);
		return store.saveTranscription(timestamp, null, { noteId: id, timestamp } as object).id;
	};
	const old = dictate("2026-01-29 10:00:00");
	dictate("2026-01-31 10:00:00");
	await runner.request(id);
	// The recording and the note's transcript are corrected separately. The note's text now
	// differs from what was summarized, yet both recordings keep their mark, so the request is
	// skipped.
	store.updateTranscriptionText(old, "Corrected", "Corrected");
	store.replaceRecordingTranscriptInNote(id, "2026-01-29 10:00:00", "Corrected", old);
	expect(await runner.request(id)).toMatchObject({ skipped: true });
	expect(store.getBrewsForNote(id)).toHaveLength(1);
});

/**
 * Matches a note without typed content whose transcript is the one word that the test below saves.
 * Stored in the note, it says that these words already have a summary.
 */
const hash = makeNoteSourceHash("", "Words");
const edit = (id: number, updates: Parameters<typeof store.updateNote>[1]) => store.updateNote(id, updates);
// Each change is made while the model is answering, so the finished answer has to be dropped. The
// recording id 1 in the second case is the first one of a new store.
test.each<[string, (id: number) => void]>([
	["has another of the same words", (id) => edit(id, { enhanced_at_content_hash: hash })],
	["has one that was asked for", (id) => runner.wordsRead(id, [1])],
	["wants none any more", (id) => edit(id, { auto_generate_brews: 0 })],
])("a note that meanwhile %s gets none", async (_case, change) => {
	const id = save("Meanwhile", "Words");
	store.saveTranscription("Words", null, { noteId: id });
	says = () => {
		change(id);
		return "Summary";
	};
	expect(await runner.request(id)).toEqual({ success: false, error: "cancelled" });
	expect(store.getBrewsForNote(id).filter(({ content }) => content === "Summary")).toEqual([]);
});
test("a note that its only recording has left gets no summary of what was typed", async () => {
	const id = save("Left", null, "My own words");
	// An empty list of lines counts as no words at all, and the typed content doesn't take their
	// place.
	store.updateNote(id, { transcript: "[]" });
	expect(await runner.request(id)).toMatchObject({ reason: "empty_note" });
});

test("only new words get a summary: no names, no moves, and nothing that was struck out", async () => {
	const id = save("Call", null);
	// Makes the recording but leaves the note alone. The line that it returns gets into the
	// transcript through write, which replaces all the lines; a recording without a line there
	// counts as struck out.
	const record = (words: string) => {
		const { id: transcriptionId } = store.saveTranscription(words, null, { noteId: id });
		return { text: words, source: "mic", transcriptionId };
	};
	const write = (...lines: object[]) => store.updateNote(id, { transcript: JSON.stringify(lines) });
	const [one, two] = ["See you on Friday", "Then I'll bring a cake"].map(record) as [object, object];
	write(one, two);
	await runner.request(id);
	// The words stay the same and just a speaker's name is added, which is no reason for another
	// summary.
	write(one, { ...two, speakerName: "Eva" });
	expect(await runner.request(id)).toMatchObject({ skipped: true });
	record("Don't write this down");
	write(one);
	expect(await runner.request(id)).toMatchObject({ skipped: true });
	// This line has no recording that could be marked as unread, so it has to be found by the line
	// itself. It brings the second and last question of this test.
	write(one, { text: "Said without a recording", source: "system" });
	expect(await runner.request(id)).toEqual({ success: true });
	expect(models.asked).toHaveLength(2);
	expect(models.asked[1]?.text).toContain("Said without a recording");
});

test("a sentence that is dictated right after a conversation that was heard live doesn't take its summary away", async () => {
	const id = save("Call", null);
	const lines: object[] = [];
	// Stamped five seconds ahead, so that the line clearly lies after the first summary, whose
	// time of creation is stored in whole seconds.
	const hear = (text: string) => lines.push({ text, source: "system", timestamp: Date.now() + 5000 });
	const dictate = async (text: string) => {
		const { id: transcriptionId } = store.saveTranscription(text, null, { noteId: id });
		lines.push({ text, source: "mic", transcriptionId, timestamp: Date.now() });
		store.updateNote(id, { transcript: JSON.stringify(lines) });
		await runner.request(id);
		// The text of the latest summary question without its two heading lines.
		return models.asked
			.findLast((asked) => !isTitle(asked))
			?.text.split("\n")
			.slice(2);
	};
	await dictate("Before");
	hear("See you on Friday");
	expect(await dictate("Bring a cake")).toEqual(["Them: See you on Friday", "You: Bring a cake"]);
	// Moves the summaries behind the heard line's time, which was five seconds ahead. That line
	// now counts as read, and only the new dictation is left.
	store.db?.exec("UPDATE note_brews SET created_at = datetime('now', '+1 minute')");
	expect(await dictate("And tea")).toEqual(["You: And tea"]);
});

test("what was typed meanwhile stays, and the note is summed up once more", async () => {
	const id = save("New note", "One");
	const again: unknown[] = [];
	says = async (asked) => {
		if (isTitle(asked)) return "Generated";
		// The list is also the guard: the note is edited during the first answer alone, otherwise
		// each summary would bring another one.
		if (again.length === 0) {
			store.updateNote(id, { title: "Mine", content: "Typed" });
			// Can be awaited inside the answer, because a request for the note that is being
			// written returns at once. It merely marks the note as changed, and the note joins the
			// queue when the running summary ends.
			again.push(await runner.request(id));
		}
		return "Summary";
	};
	await runner.request(id);
	expect(again).toMatchObject([{ reason: "already_processing" }]);
	await expect.poll(() => changed.length).toBe(2);
	expect(store.getNote(id)).toMatchObject({
		title: "Mine",
		content: expect.stringMatching(/^Typed\n\n\[brew:1.*\n\n\[brew:2/),
	});
});

test("notes wait for each other, in their order", async () => {
	const [a, b, c] = [save("A", "One"), save("B", "Two"), save("C", "Three")];
	// The calls are made in one go: the first note starts, the next two queue up, and the second
	// call for B finds it waiting already.
	const all = await Promise.all([a, b, c, b].map((id) => runner.request(id)));
	expect(all).toMatchObject([
		{ success: true },
		{ queued: true },
		{ queued: true },
		{ reason: "already_queued" },
	]);
	await expect.poll(() => changed.length).toBe(3);
	// Places 0 and 1 are the queued notes; from 2 on, even places are processing and odd ones
	// success. So A, at 2 and 3, reports after both others have queued, though it was asked for
	// first.
	const order = [b, c, a, a, b, b, c, c].map(
		(id, at) => `${id} ${at < 2 ? "queued" : at % 2 ? "success" : "processing"}`,
	);
	expect(statuses()).toEqual(order);
});

test("a deleted note's words go nowhere, and a cancelled summary leaves nothing", async () => {
	const gone = save("Gone", "Secret");
	store.deleteNote(gone);
	expect(await runner.request(gone)).toMatchObject({ reason: "auto_brew_disabled" });
	const id = save("New note", "Words");
	says = () => {
		store.deleteNote(id);
		return "Summary";
	};
	expect(await runner.request(id)).toEqual({ success: false, error: "cancelled" });
	const other = save("Other", "Words");
	says = () => {
		runner.stop();
		return "Summary";
	};
	expect(await runner.request(other)).toEqual({ success: false, error: "cancelled" });
	// The first note is missing here: it was refused before any work was announced. The other two
	// had been announced as processing, so an idle has to follow, or windows would go on showing
	// them as busy.
	expect(statuses()).toEqual([`${id} processing`, `${id} idle`, `${other} processing`, `${other} idle`]);
	expect([store.getBrewsForNote(id), store.getBrewsForNote(other), changed]).toEqual([[], [], []]);
	says = () => "Summary";
	// Stopping empties the runner but doesn't close it: a later request is carried out as usual.
	expect(await runner.request(other)).toEqual({ success: true });
});

/**
 * 8000 lines with 70,890 characters, or 78,889 with the line breaks between them: too much for one
 * question to the small models below.
 */
const long = Array.from({ length: 8000 }, (_, at) => `word ${at}`).join("\n");
// The context sizes work in two ways: 1024 tokens are refused as too small in themselves, while
// 2600 would do for a shorter note but not for this one.
test.each<[string, () => void, object]>([
	[
		"without a model",
		() => runner.setPrefs({}),
		{ message: "No AI model selected. Configure one in Settings." },
	],
	["with a small model", () => (contextTokens = 1024), { errorCode: "brew_context_too_small" }],
	["with a model that is too small by far", () => (contextTokens = 2600), { errorCode: "brew_too_large" }],
	[
		"from a server in trouble",
		() => (says = () => ({ status: 400, body: { error: "Broken" } })),
		{ message: "Broken" },
	],
])("no summary %s, and windows hear why", async (_case, prepare, expected) => {
	prepare();
	const id = save("Long", long);
	expect(await runner.request(id)).toMatchObject({ success: false });
	// The error comes last, after the broadcast idle. It also ends the announcement, so no further
	// idle follows when the run is over.
	expect(told.at(-1)).toMatchObject({ status: "error", ...expected });
	expect(store.getBrewsForNote(id)).toEqual([]);
});

test("a long note is worked on in parts, and a cancelled one ends after the part that runs", async () => {
	contextTokens = 16_384;
	const id = save("Long", long);
	says = () => {
		runner.cancelBrew(id);
		return "Summary";
	};
	expect(await runner.request(id)).toEqual({ success: false, error: "cancelled" });
	expect(models.asked).toHaveLength(1);
	// The first status announces the work as a whole, the second one part 1 of 3. The cancelling
	// happens during that part, so the two others are never asked for.
	expect(told[1]).toMatchObject({ status: "processing", chunkIndex: 1, chunkTotal: 3 });
});

test("whoever waits for a server that says nothing can be stopped, and the next note gets its turn", async () => {
	const [stuck, waiting, next] = [save("Stuck", "One"), save("Waiting", "Two"), save("Next", "Three")];
	says = ({ text }) => (text.includes("One") ? new Promise(() => {}) : "Summary");
	// Not awaited yet, since its question gets no answer and it would hang until the cancelling
	// below.
	const first = runner.request(stuck);
	for (const id of [waiting, next]) await runner.request(id);
	// Makes sure that the question has reached the server, so that the cancelling ends an open
	// request and not one that is yet to be sent.
	await expect.poll(() => models.asked).toHaveLength(1);
	// A waiting note leaves the queue at once and reports idle. The running one reports when its
	// aborted question returns, hence the order of the two below.
	runner.cancelBrew(waiting);
	runner.cancelBrew(stuck);
	expect(await first).toEqual({ success: false, error: "cancelled" });
	await expect.poll(() => changed.map(({ id }) => id)).toEqual([next]);
	expect(statuses().filter((status) => status.endsWith("idle"))).toEqual([
		`${waiting} idle`,
		`${stuck} idle`,
	]);
});

test.each([
	[true, "panel"],
	[false, "overlay"],
])("a failure is told in one window; somebody looks at the panel: %s", async (isRead, teller) => {
	isPanelRead = isRead;
	// Built anew so that its windows take over the flag. It is given no preferences and so has no
	// model, which is the failure that this test needs.
	runner = new AutoBrewRunner(needs());
	const id = save("Plan", "Words");
	await runner.request(id);
	expect(tellers).toEqual([teller]);
	expect(statuses()).toEqual([`${id} idle`, `${id} error`]);
});

test("what nobody could write yet is written later, and what was cancelled isn't", async () => {
	runner.setPrefs({ provider: "local", model: "small" });
	const [early, unwanted] = [save("Early", "Words"), save("Unwanted", "Words")];
	const upload = save("Upload", null, "Words");
	for (const noteId of [early, unwanted, upload]) store.saveTranscription("Words", null, { noteId });
	// The third note has a recording too, but its words stand in the typed content and its
	// transcript is empty, so it isn't listed.
	expect(store.findNotesToSummarise()).toEqual([early, unwanted]);
	answerHere = () => Promise.reject(new Error("llama-server binary not found"));
	expect(await runner.request(early)).toMatchObject({ success: false });
	answerHere = async () => {
		// Cancelling marks the recordings that this summary reads as done. The failure before left
		// its recording unmarked, which is why makeUp finds that note and not this one.
		runner.cancelBrew(unwanted);
		return "Summary";
	};
	await expect.poll(() => runner.request(unwanted)).toMatchObject({ error: "cancelled" });
	runner.makeUp(1);
	await expect.poll(() => store.getBrewsForNote(early)).toMatchObject([{ content: "Summary" }]);
	expect(store.findNotesToSummarise()).toEqual([]);
	expect(store.getBrewsForNote(unwanted)).toEqual([]);
});

test("a summary that the end of the application has cut off is made after the next start, also of words without a recording", async () => {
	// None of these notes has a recording, so the store's search for unsummarized recordings can't
	// find them. They come back solely through the list that stop() writes, from the running, the
	// waiting and the scheduled alike.
	const [running, queued, scheduled] = ["First", "Second", "Third"].map((title) => save(title, title));
	says = () => new Promise<never>(() => {});
	void runner.request(running!);
	await expect.poll(() => models.asked.length).toBe(1);
	void runner.request(queued!);
	runner.schedule(scheduled!);
	runner.stop();
	// Has nothing of its own to note, but stop() adds to the stored list instead of replacing it,
	// so the three notes stay in it.
	new AutoBrewRunner(needs()).stop(); // a start without a language model
	says = () => "Summary";
	runner = new AutoBrewRunner(needs());
	// Has to come before setPrefs, which calls makeUp itself with the delay of five seconds. That
	// call would empty the list, and this one would find nothing left to bring forward. The timers
	// can't fire before the preferences are set, as both lines run in one go.
	runner.makeUp(1);
	runner.setPrefs({ provider: "lan", remoteUrl: models.url });
	const summarised = () =>
		[running, queued, scheduled].filter((id) => store.getBrewsForNote(id!).length === 1);
	await expect.poll(() => summarised().length).toBe(3);
});

const here = { provider: "local", model: "small" };
test.each<[string, object, object, boolean]>([
	["from this computer to a service", here, { provider: "groq", model: "m" }, false],
	["from nobody to a server of one's own", {}, { provider: "lan", remoteUrl: "http://localhost:1" }, false],
	["from nobody to this computer", {}, here, true],
	["from one service to another", { provider: "openai", model: "m" }, { provider: "groq", model: "m" }, true],
])(
	"whoever goes %s: the missing summaries still come by themselves: %s",
	(_case, former, latter, isMadeUp) => {
		runner = new AutoBrewRunner(needs());
		runner.setPrefs(former);
		const id = save("Interview", "Secret");
		store.saveTranscription("Secret", null, { noteId: id });
		runner.schedule(id);
		// Two windows tell the same preferences. The second time nothing has changed, so it must
		// neither forget nor schedule anything more.
		for (const _window of [1, 2]) runner.setPrefs(latter);
		// Turns a timer that is still pending into an entry of the stored list, which shows
		// whether the summary would have come.
		runner.stop();
		expect(store.getAppMeta("left_summaries")).toBe(isMadeUp ? `[${id}]` : "[]");
		expect(store.findNotesToSummarise()).toEqual(isMadeUp ? [id] : []);
	},
);

test("a service isn't sent by itself what was recorded for this computer, though its words come later", async () => {
	// Starts a recording whose words aren't there yet; the function that it returns delivers them.
	// This way a recording can begin before the change of models and be heard after it.
	const record = (id: number, words: string) => {
		const { id: recording } = store.createPendingTranscription({ noteId: id });
		return () => {
			store.finalizeTranscription(recording, { text: words });
			store.appendDictationToNote(id, words);
		};
	};
	runner = new AutoBrewRunner(needs());
	runner.setPrefs(here);
	const [running, queued, unheard, read] = ["A", "B", "C", "D"].map((title) => save(title, null)) as [
		number,
		number,
		number,
		number,
	];
	record(read, "None")();
	store.markSummarised(store.getRecordingTimes(read).map(({ id }) => id));
	record(running, "One")();
	record(queued, "Two")();
	const hear = record(unheard, "Three");
	answerHere = async () => {
		await runner.request(queued);
		// From this computer to a service: the queue is emptied, the running summary aborted and
		// the recordings marked as done, among them the third note's, whose words arrive on the
		// next line.
		runner.setPrefs({ provider: "lan", remoteUrl: models.url });
		hear();
		return "Summary";
	};
	expect(await runner.request(running)).toMatchObject({ error: "cancelled" });
	// The waiting note is reported while the runner stops, the running one once its aborted run
	// has ended.
	expect(statuses().slice(-2)).toEqual([`${queued} idle`, `${running} idle`]);
	for (const id of [running, queued, unheard])
		expect(await runner.request(id)).toMatchObject({ skipped: true });
	for (const noteId of [running, read]) {
		for (const { id } of store.getRecordingTimes(noteId)) {
			store.updateTranscriptionText(id, "One more", null); // heard anew
			// Takes the mark back, as if the recording had new words to summarize. It was still
			// made before the change, so the request is skipped all the same.
			store.markSummarised([id], false);
		}
		store.updateNote(noteId, { transcript: "One more" });
		expect(await runner.request(noteId)).toMatchObject({ skipped: true });
	}
	record(unheard, "Four")();
	expect(await runner.request(unheard)).toEqual({ success: true });
	// A recording made after the change is sent, and it goes alone: the third note's earlier words
	// aren't in the question.
	expect(models.asked.map(({ text }) => text)).toEqual([expect.stringMatching(/Transcript\nFour$/)]);
});

test("words of an earlier version's day get no second summary, and those that it left out get theirs", async () => {
	const file = temporaryStoreFile();
	const open = () => {
		store = openTestStore({ file }).store;
		runner = new AutoBrewRunner(needs());
		runner.setPrefs({ provider: "lan", remoteUrl: models.url });
	};
	open();
	const id = save("Shopping", null);
	const dictate = (words: string) => {
		store.appendDictationToNote(id, words);
		return (store.saveTranscription(words, null, { noteId: id }) as { id: number }).id;
	};
	dictate("We need tables"); // its summary was cut off
	const recording = dictate("And chairs");
	const { transcript = "" } = store.getNote(id) ?? {};
	const hash = makeNoteSourceHash("", transcript);
	// Written straight into the table, so neither recording is marked as done. The summary names
	// the second recording as its source, and when the store is opened again just the first one is
	// still missing.
	store.db
		?.prepare(
			"INSERT INTO note_brews (note_id, action_name, content, source_transcription_id) VALUES (?, 'Notes', 'Chairs', ?)",
		)
		.run(id, recording);
	store.updateNote(id, { enhanced_at_content_hash: hash });
	store.db?.close();
	open();
	expect(store.findNotesToSummarise()).toEqual([id]);
	// Opening has already scheduled the note, with the delay of five seconds. The request runs
	// ahead of that timer and clears it.
	await runner.request(id);
	expect(models.asked.map(({ text }) => text)).toEqual([expect.stringMatching(/We need tables$/)]);
	store.updateNote(id, { content: "three words below" });
	expect(store.findNotesToSummarise()).toEqual([]);
});

test("what was said since a cancelled summary began gets its own", async () => {
	const id = save("Shopping", null);
	const dictate = (words: string) => {
		store.saveTranscription(words, null, { noteId: id });
		store.appendDictationToNote(id, words);
	};
	dictate("We need tables");
	says = async () => {
		// Replaced first, so that the follow-up run gets a plain answer and doesn't dictate and
		// cancel once more.
		says = () => "Summary";
		for (const words of ["And chairs", "No lamps"]) dictate(words);
		await runner.request(id);
		// Marks the first recording, the one that this summary reads. Recordings 2 and 3 are still
		// unread, so the request made just before stays in force and the note gets its next turn.
		runner.cancelBrew(id);
		return "Unwanted";
	};
	expect(await runner.request(id)).toMatchObject({ error: "cancelled" });
	await expect.poll(() => store.getBrewsForNote(id)).toMatchObject([{ content: "Summary" }]);
	expect(models.asked[1]?.text).toMatch(/Transcript\nAnd chairs\n\nNo lamps$/);
});

test("what is typed right after a summary brings no second one of the same dictation", async () => {
	const [busy, id] = [save("Busy", "One"), save("Shopping", "Two")];
	store.saveTranscription("Two", null, { noteId: id });
	const first = runner.request(busy);
	await runner.request(id);
	runner.schedule(id, 300); // for words that the waiting summary reads as well
	await first;
	await expect.poll(() => store.getBrewsForNote(id)).toHaveLength(1);
	edit(id, { content: "Typed" });
	// Longer than the 300 ms of the timer. Had the queued run not cleared it, it would fire now
	// and find a note whose content has changed.
	await wait(400);
	expect(store.getBrewsForNote(id)).toHaveLength(1);
});

test("words that a summary by hand has read bring none of their own, though the note is written on", async () => {
	const id = save("Shopping", "One");
	const { id: recording } = store.saveTranscription("One", null, { noteId: id });
	store.createBrew(id, null, "By hand", "One", "hash", null);
	// The hash belongs to the note without typed content, so it no longer fits once the content is
	// there. What keeps a second summary away is the recording's mark alone.
	edit(id, { enhanced_at_content_hash: makeNoteSourceHash("", "One"), content: "Typed" });
	runner.schedule(id, 50);
	runner.wordsRead(id, [recording]);
	await wait(150);
	expect(store.getBrewsForNote(id)).toHaveLength(1);
});

test("a waiting summary that is cancelled doesn't come later, for the dictation before it", async () => {
	const [busy, id] = [save("Busy", "One"), save("Shopping", "Two")];
	store.saveTranscription("Two", null, { noteId: id });
	runner.schedule(id, 50);
	const first = runner.request(busy);
	// Puts the note in the queue while its timer goes on running, so the cancelling has to remove
	// both.
	await runner.request(id);
	runner.cancelBrew(id);
	await first;
	await wait(150);
	expect(store.getBrewsForNote(id)).toEqual([]);
});

test("an id that is none is refused; nothing follows the end", async () => {
	expect(await runner.request(Number.NaN)).toEqual({ success: false, error: "Invalid noteId" });
	runner.schedule(save("Late", "Words"), 5);
	runner.stop();
	await wait(20);
	expect(models.asked).toEqual([]);
});

test("what is struck out while its summary is being written isn't in it", async () => {
	const id = save("Talk", null);
	const recording = store.saveTranscription("Ben is ill. Bye.", null, { noteId: id });
	store.appendDictationToNote(id, "Ben is ill. Bye.");
	says = () => {
		says = () => "Summary";
		// Transcript and recording are both shortened before the new start, as the next run reads
		// them again.
		store.updateNote(id, { transcript: "Bye." });
		store.shortenTranscription(recording.id, "Bye.");
		// Unlike cancelling, this leaves the recording unmarked and queues the note again. The
		// answer returned below is dropped, and the second question reads the shortened words.
		runner.beginAnew(id);
		return "Ben is ill";
	};
	await runner.request(id);
	await expect.poll(() => store.getBrewsForNote(id)).toMatchObject([{ content: "Summary" }]);
	expect(models.asked[1]?.text).toMatch(/Transcript\nBye\.$/);
});
