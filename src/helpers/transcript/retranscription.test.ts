/*
 * Tries recordings again with a real test store and the real choice of engine, while the local
 * engine, the sound and the converter are fakes. Most tests follow one path: a recording is
 * stored, perhaps with a note that holds its words, then it is retried, and the row, the note and
 * the announcements are compared. Several change the store or the sound from within the fake
 * engine, which is the moment between reading the recording and writing its words. The order there
 * matters: what is read too early would overwrite what happened since.
 */
import { truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import { createRecognise } from "#helpers/speech/recognise.ts";
import { SpeechSettings } from "#helpers/speech/speechSettings.ts";
import type { WhisperTranscriptionOptions } from "#helpers/speech/whisperManager.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { startSpeechServer } from "#testing/speechServer.ts";
import { speechServices } from "#testing/speechServices.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { LocalTranscriptionResult } from "#types/engines.ts";
import type { NoteItem, TranscriptionItem } from "#types/store.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { wavHeader } from "#utils/speech/wav.ts";
import { byService, onThisComputer } from "#utils/speech/whoHears.ts";
import { parseTranscriptSegments, serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { Retranscription } from "./retranscription.ts";

const local: SpeechChoice = { hearer: onThisComputer("whisper", "small"), language: "pt" };

let store: ReturnType<typeof openTestStore>["store"];
let retranscription: Retranscription;
/**
 * Its calls show which sound and options reached the engine; that it wasn't called shows that
 * nothing was heard again.
 */
const whisper =
	vi.fn<(audio: unknown, options?: WhisperTranscriptionOptions) => Promise<LocalTranscriptionResult>>();
const recordingChanged = vi.fn<(recording: TranscriptionItem) => void>();
const noteChanges = {
	changed: vi.fn<(note: NoteItem) => void>(),
	brewRewritten: vi.fn<(note: NoteItem) => void>(),
};
/**
 * Looked up whenever the sound is asked for, so a test can exchange it or take it away while the
 * engine is at work. Without sound there is no path either.
 */
let audio: Uint8Array | null;
let path: string;
const toSpeechMp3 = vi.fn<FFmpegUtils["toSpeechMp3"]>();

beforeEach(() => {
	// Takes away answers that an earlier test has set, so the usual ones must be given again
	// below.
	vi.resetAllMocks();
	store = openTestStore().store;
	audio = new Uint8Array(4);
	path = "1.webm";
	whisper.mockResolvedValue({ success: true, text: "new words" });
	const speechSettings = new SpeechSettings(store);
	retranscription = new Retranscription({
		databaseManager: store,
		audioStorageManager: { getAudioPath: () => audio && path, getAudioBuffer: () => audio },
		ffmpeg: { toSpeechMp3 },
		recognise: createRecognise({
			whisperManager: { transcribeLocalWhisper: whisper },
			parakeetManager: { transcribeLocalParakeet: () => Promise.reject(new Error("sherpa-onnx not found")) },
			speechSettings,
			speechReadiness: { look: async () => ({ state: "ready" }) },
			...speechServices({ keys: { getCustomTranscriptionKey: "typed" } }),
		}),
		speechSettings,
		broadcast() {},
		recordingChanges: { changed: recordingChanged },
		noteChanges,
		log: { info() {}, warn() {}, error() {} },
	});
});

const wordsOf = (noteId: number) => store.getNote(noteId)?.transcript;
/** A failed dictation, as the user finds it in the history. */
function failedRecording(noteId?: number) {
	const { id } = store.createPendingTranscription({ noteId });
	store.finalizeTranscription(id, { status: "failed", errorMessage: "No speech detected", errorCode: "X" });
	return id;
}

test("a recording that is too large to be read is made smaller", async () => {
	path = join(temporaryFolder(), "1.wav");
	writeFileSync(path, "");
	// Gives the file a size of 2 GiB without writing its content.
	truncateSync(path, 2 ** 31);
	toSpeechMp3.mockResolvedValue(new Uint8Array(7));
	expect(await retranscription.retry(failedRecording(), local)).toMatchObject({ success: true });
	// The converter gets the path, never the bytes, and the engine hears the seven bytes that it
	// answered.
	expect([toSpeechMp3.mock.calls[0]?.[0], whisper.mock.calls[0]?.[0]]).toEqual([path, new Uint8Array(7)]);
});

test("a failed recording is tried again with the engine of now", async () => {
	const id = failedRecording();
	expect(await retranscription.retry(id, local)).toMatchObject({
		success: true,
		transcription: {
			id,
			text: "new words",
			status: "completed",
			error_message: null,
			provider: "local",
			model: "small",
		},
	});
	expect(whisper.mock.calls[0]?.[1]).toMatchObject({ model: "small", language: "pt", vadEnabled: true });
	expect(recordingChanged).toHaveBeenCalledWith(expect.objectContaining({ id }));
	// This recording belongs to no note, so there is none to announce.
	expect(noteChanges.changed).not.toHaveBeenCalled();
});

test("words that were heard before their dictation failed aren't heard again", async () => {
	// The raw text was stored although the dictation failed, and that is enough to complete it.
	const { id } = store.createPendingTranscription();
	store.finalizeTranscription(id, {
		status: "failed",
		rawText: "what time is it",
		errorMessage: "No answer",
	});
	expect(await retranscription.retry(id, local)).toMatchObject({
		transcription: { text: "what time is it", status: "completed" },
	});
	expect(whisper).not.toHaveBeenCalled();
});

test.each([
	["a room", "mic", ["0 Ben: Hello.", "2000 You: Soup is cold.", "4000 You: Bye."]],
	["a call, which it has kept", "system", ["0 Ben: Helo.", "3000 You: Bye."]],
] as const)("what was said when is known again in %s", async (_case, source, expected) => {
	path = join(temporaryFolder(), "1.wav");
	const seconds = 5;
	// A steady tone of about 424 Hz: 24,000 samples a second, each a ninth of a radian further.
	const sound = Int16Array.from({ length: seconds * 24_000 }, (_, at) => 9000 * Math.sin(at / 9));
	writeFileSync(path, Buffer.concat([wavHeader(sound.byteLength, 24_000), Buffer.from(sound.buffer)]));
	const { id: noteId } = store.saveNote("Talk", "").note;
	const { id } = store.saveTranscription("Helo. Bye.", null, { noteId, timestamp: "2026-01-01 10:00:05" });
	store.updateTranscriptionAudio(id, { hasAudio: true, audioDurationMs: seconds * 1000 });
	const job = store.createTranscriptionJob({ transcriptionId: id, noteId, kind: "initial" });
	store.updateTranscriptionJob(job.id, { status: "completed" });
	// The row says 10:00:05 with five seconds of sound, which gives 10:00:00 for its beginning,
	// while the first line says 999 ms later. The expected times count from that line.
	const began = Date.parse("2026-01-01T10:00:00.999Z");
	const spoken = { source, transcriptionId: id, speaker: "you" };
	const names = { speakerName: "Ben" };
	// The first line comes from the room or the call, the second from the microphone in both
	// cases. Only the first carries a name.
	const lines = [
		{ ...spoken, text: "Helo.", timestamp: began, ...names },
		{ ...spoken, text: "Bye.", timestamp: began + (source === "mic" ? 2000 : 3000), source: "mic" as const },
	];
	store.updateNote(noteId, { transcript: serializeTranscriptSegments(lines) });
	// In seconds: 0 to 1, 2 to 3 and 4 to 5.
	const segments = ["Hello.", "Soup is cold.", "Bye."].map((text, at) => ({
		text,
		start: 2 * at,
		end: 2 * at + 1,
	}));
	whisper.mockResolvedValue({ success: true, text: "Hello. Soup is cold. Bye.", segments });
	expect(await retranscription.retry(id, local)).toMatchObject({
		success: true,
		transcription: { text: "Hello. Soup is cold. Bye." },
	});
	// Times are rounded to 10 ms, and a line without a name counts as the user's own.
	const shown = parseTranscriptSegments(wordsOf(noteId)).map(
		({ text, timestamp = 0, speakerName = "You" }) =>
			`${Math.round((timestamp - began) / 10) * 10} ${speakerName}: ${text}`,
	);
	// In the room the new lines replace the old: "Bye." moves from 2000 to 4000 and Ben keeps his
	// first line. In the call the note keeps "Helo." and its old times, although the recording has
	// its new text.
	expect(shown).toEqual(expected);
});

test("the words in the note change along with the recording", async () => {
	const saved = store.saveNote("Talk", "", "personal");
	const noteId = saved.note?.id ?? 0;
	const { id } = store.saveTranscription("old words", null, { noteId });
	// The neighbours make sure that the recording's own line is exchanged and not the whole
	// transcript.
	const lines = ["first", "old words", "last"].map((text) => ({
		text,
		source: "mic" as const,
		speaker: "you",
	}));
	store.updateNote(noteId, { transcript: serializeTranscriptSegments(lines) });
	const spliced = await retranscription.retry(id, local);
	expect(spliced).toMatchObject({ success: true, note: { id: noteId } });
	for (const told of [noteChanges.changed, noteChanges.brewRewritten])
		expect(told.mock.calls[0]?.[0].transcript).toContain("new words");
	// The old words are nowhere in the note now, so the retry has no place for the new ones and
	// says so.
	store.updateNote(noteId, { transcript: "something else" });
	expect(await retranscription.retry(id, local)).toMatchObject({ notice: "no_matching_segments" });
});

test("a note that keeps the lines of several speakers can get the new words all the same, and its lines back", async () => {
	const noteId = store.saveNote("Call", "").note.id;
	const { id } = store.saveTranscription("olla que tal", null, { noteId });
	store.saveTranscription("later", null, { noteId });
	// Two sources share one recording, so a single text can't tell which words belong to whom. The
	// last line has no recording's id.
	const lines = [
		{ text: "olla", source: "mic" as const, transcriptionId: id },
		{ text: "que tal", source: "system" as const, transcriptionId: id },
		{ text: "later", source: "mic" as const },
	];
	store.updateNote(noteId, { transcript: serializeTranscriptSegments(lines) });
	// The second recording was stored right after the first, hence the next id. With both marked,
	// a recording that becomes unread again stands out.
	store.markSummarised([id, id + 1]);
	const unread = () => store.getRecordingTimes(noteId).filter((recording) => !recording.is_summarised);
	expect(await retranscription.retry(id, local)).toMatchObject({ notice: "multi_speaker_range" });
	// Refusing to mix the speakers leaves the lines alone, and what was summarised stays so.
	expect([wordsOf(noteId)?.includes("olla"), unread()]).toEqual([true, []]);
	const linesOf = () => parseTranscriptSegments(wordsOf(noteId)).map(({ text, source }) => [text, source]);
	const before = linesOf();
	// Now the note takes the recording's new text, and the lines it replaces are the answer. They
	// are kept for the way back.
	const former = retranscription.takeWords(id);
	const taken = parseTranscriptSegments(wordsOf(noteId)).map(({ text, speaker }) => [text, speaker]);
	expect(taken).toEqual([
		["new words", undefined],
		["later", undefined],
	]);
	// The replaced words were never summarised, so their recording is unread again, and the note
	// is handed on for that once.
	expect([unread().map((recording) => recording.id), noteChanges.brewRewritten.mock.calls.length]).toEqual([
		[id],
		1,
	]);
	// Handing the former lines in again exchanges them the other way round: the answer is now the
	// new line, and the mark of being summarised returns with the old ones.
	expect(retranscription.takeWords(id, former!)?.lines).toMatchObject([{ text: "new words" }]);
	expect([linesOf(), unread()]).toEqual([before, []]);
});

test("words that can't be stored in the note don't change the recording either", async () => {
	const noteId = store.saveNote("Talk", "").note.id;
	const { id } = store.saveTranscription("old words", null, { noteId });
	store.updateNote(noteId, { transcript: "old words" });
	// Makes every later change of a note fail as a full disk would, while recordings can still be
	// written.
	store.db?.exec("CREATE TRIGGER full BEFORE UPDATE ON notes BEGIN SELECT raise(ABORT, 'disk full'); END");
	expect(await retranscription.retry(id, local)).toMatchObject({ success: false, error: "disk full" });
	// Recording and note change together or not at all; otherwise the next retry would look in the
	// note for words that it never got.
	expect(store.getTranscriptionById(id)?.text).toBe("old words");
});

test("half of the words don't replace those that are there, unless these were fewer", async () => {
	const noteId = store.saveNote("Talk", "").note.id;
	const { id } = store.saveTranscription("one two three", null, { noteId });
	store.updateNote(noteId, { transcript: "one two three" });
	// The bracketed mark is how a text shows its gaps, and it decides whether a later incomplete
	// text may take its place.
	const half = { success: true, text: "one [audio not transcribed]", incomplete: true } as const;
	whisper.mockResolvedValue(half);
	expect(await retranscription.retry(id, local)).toMatchObject({
		success: false,
		error: expect.stringContaining("stay") as string,
	});
	expect([store.getTranscriptionById(id)?.text, wordsOf(noteId)]).toEqual(["one two three", "one two three"]);
	const failed = failedRecording();
	// The first fills an empty recording. The second replaces it since the known text has a gap
	// and 31 characters are more than 27.
	for (const text of [half.text, "one two [audio not transcribed]"]) {
		whisper.mockResolvedValue({ ...half, text });
		const notice = "transcription_incomplete";
		expect(await retranscription.retry(failed, local)).toMatchObject({ transcription: { text }, notice });
	}
	// Back to 27 characters against 31: the longer text stays and the retry fails.
	whisper.mockResolvedValue(half);
	expect(await retranscription.retry(failed, local)).toMatchObject({ success: false });
});

test("the words of an uploaded file stand in its note's text, also when the upload had failed", async () => {
	const noteId = store.saveNote("talk.mp3", "", "upload").note.id;
	const id = failedRecording(noteId);
	const note = () => [store.getNote(noteId)?.content, wordsOf(noteId)];
	await retranscription.retry(id, local);
	expect(note()).toEqual(["new words", null]);
	// Text that the user wrote around the words must survive the next exchange.
	store.updateNote(noteId, { content: "Before\n\nnew words\n\nbehind" });
	// "$&" stands for the match in a JavaScript replacement text. Taken as such, it would give
	// "new words better" here.
	whisper.mockResolvedValue({ success: true, text: "$& better" });
	await retranscription.retry(id, local);
	expect(note()).toEqual(["Before\n\n$& better\n\nbehind", null]);
	// The user has rewritten the text, so there is nothing to exchange and the correction stays.
	store.updateNote(noteId, { content: "Corrected" });
	expect(await retranscription.retry(id, local)).toMatchObject({ notice: "no_matching_segments" });
	expect(note()).toEqual(["Corrected", null]);
});

test("what happens to the note meanwhile stays", async () => {
	const noteId = store.saveNote("Talk", "").note.id;
	const { id } = store.saveTranscription("old words", null, { noteId });
	store.updateNote(noteId, { transcript: "old words" });
	// The note grows while the engine is at work. A transcript read before that and written
	// afterwards would lose the dictated line.
	whisper.mockImplementationOnce(async () => {
		store.appendDictationToNote(noteId, "dictated since");
		return { success: true, text: "new words" };
	});
	await retranscription.retry(id, local);
	expect(wordsOf(noteId)).toBe("new words\n\ndictated since");

	whisper.mockImplementationOnce(async () => {
		store.deleteNote(noteId);
		return { success: true, text: "newer words" };
	});
	// Forgets the announcement of the first retry, so that the count below is about the second
	// alone.
	noteChanges.changed.mockClear();
	expect(await retranscription.retry(id, local)).toMatchObject({ error: "Cancelled" }); // it went with its note
	// A deleted note can still be read here, and it shows that the newer words didn't get in.
	expect([wordsOf(noteId), noteChanges.changed.mock.calls.length]).toEqual([
		"new words\n\ndictated since",
		0,
	]);
});

test("a recording that is deleted meanwhile ends its job in silence", async () => {
	const id = failedRecording();
	whisper.mockImplementationOnce(async () => {
		store.deleteTranscription(id);
		return { success: true, text: "new words" };
	});
	expect(await retranscription.retry(id, local)).toMatchObject({ success: false, error: "Cancelled" });
});

test("of a long recording that is deleted in its middle, nobody hears the rest", async () => {
	const seconds = 300;
	// 300 seconds at 32,000 bytes each, which is 16,000 samples of two bytes, make 9,600,000 bytes
	// of silence. It is too much for one request.
	audio = Buffer.concat([wavHeader(seconds * 32_000, 16_000), Buffer.alloc(seconds * 32_000)]);
	const id = failedRecording();
	// The recording goes while its first part is being answered, so a second request would show
	// that nobody looked.
	const server = await startSpeechServer(() => {
		store.deleteTranscription(id);
		return { body: { text: "words" } };
	});
	const hearer = byService("custom", undefined, `${server.url}/v1`);
	expect(await retranscription.retry(id, { hearer })).toMatchObject({ error: "Cancelled" });
	expect(server.heard).toHaveLength(1);
	server.end();
});

test("sound that is deleted meanwhile isn't there again with the words", async () => {
	const id = failedRecording();
	// The sound is gone by the time the words are stored, and the row must not claim it again.
	whisper.mockImplementationOnce(async () => {
		audio = null;
		return { success: true, text: "new words" };
	});
	expect(await retranscription.retry(id, local)).toMatchObject({
		transcription: { text: "new words", has_audio: 0 },
	});
});

test("words that the first transcription owed the note come with the second", async () => {
	const noteId = store.saveNote("Talk", "").note.id;
	store.updateNote(noteId, { transcript: "before" });
	const dictated = failedRecording(noteId);
	expect(await retranscription.retry(dictated, local)).toMatchObject({ note: { id: noteId } });
	expect(wordsOf(noteId)).toBe("before\n\nnew words");
	// A corrected text reaches the note as well, in the place of the words it had.
	retranscription.updateText(dictated, "New words.", "new words");
	expect(wordsOf(noteId)).toBe("before\n\nNew words.");

	const recorded = failedRecording(noteId);
	const job = retranscription.queue._beginCaptureTranscriptionJob(
		{ transcriptionId: recorded, noteId },
		local,
	);
	// Ends the job as failed, so the note is still without these words when the retry comes.
	retranscription.queue._endCaptureTranscriptionJob(job, false);
	await retranscription.retry(recorded, local);
	const lines = parseTranscriptSegments(wordsOf(noteId));
	// Dictated paragraphs become lines of the user, while the captured recording's line names no
	// speaker but carries its recording's id.
	expect(lines.map(({ speaker, transcriptionId }) => [speaker, transcriptionId])).toEqual([
		["you", undefined],
		["you", undefined],
		[undefined, recorded],
	]);
});

test("they stand where they were said", async () => {
	const noteId = store.saveNote("Talk", "").note.id;
	const dictate = (text: string) => {
		store.saveTranscription(text, null, { noteId });
		store.appendDictationToNote(noteId, text);
	};
	dictate("Yes.");
	const failed = failedRecording(noteId);
	// The same word stands on both sides of the failed recording, so its place can't be told from
	// one neighbour's text alone. The last paragraph has no recording of its own.
	dictate("Yes.");
	store.appendDictationToNote(noteId, "The end.");
	await retranscription.retry(failed, local);
	expect(wordsOf(noteId)).toBe("Yes.\n\nnew words\n\nYes.\n\nThe end.");
});

test("a service of one's own hears the recording, and the row says so", async () => {
	// The server reads it at each request, so the test can change the answer in between.
	let text = "from afar";
	const server = await startSpeechServer(() => ({ body: { text } }));
	const id = failedRecording();
	const hearer = byService("custom", undefined, `${server.url}/v1`);
	expect(await retranscription.retry(id, { hearer, language: "de" })).toMatchObject({
		transcription: { text: "from afar", provider: "custom", model: "whisper-1", status: "completed" },
	});
	expect(server.heard.map(({ path }) => path)).toEqual(["/v1/audio/transcriptions"]);
	expect(server.heard[0]?.fields).toContainEqual(["language", "de"]);
	// An empty answer counts as silence, and the retry fails although the service replied.
	text = "";
	expect(await retranscription.retry(id, { hearer })).toMatchObject({
		error: "No speech detected",
		notice: "explained",
	});
	expect(server.heard.map(({ headers }) => headers.authorization)).toEqual(["Bearer typed", "Bearer typed"]);
	server.end();
});

test.each([
	["local", { success: true, transcription: { text: "new words" } }],
	["cloud", { success: false, error: "Interrupted" }],
] as const)("an interrupted recording without settings goes to no service: %s", async (engine, expected) => {
	const id = failedRecording();
	// The job lies in the store before the queue starts, as one left by an earlier run would. It
	// names an engine but has no settings.
	const { id: job } = store.createTranscriptionJob({ transcriptionId: id, kind: "initial", engine });
	retranscription.queue.start();
	expect(await retranscription.queue.waitForJob(job)).toMatchObject(expected);
});

test("requests for one recording share one job", async () => {
	const id = failedRecording();
	// Neither is awaited before the other is asked, so the second request meets a job that is
	// still open.
	const retries = [retranscription.retry(id, local), retranscription.retry(id, local)];
	expect(retranscription.enqueue(id, local)).toMatchObject({ success: true, queued: false });
	const both = await Promise.all(retries);
	expect(both[0]).toEqual(both[1]);
	expect(whisper).toHaveBeenCalledOnce();
});

test("a job that nobody works on doesn't block the recording", async () => {
	const id = failedRecording();
	// The row claims to be in work, but this queue has never taken it up.
	const orphan = store.createTranscriptionJob({ transcriptionId: id, status: "processing" });
	expect(retranscription.enqueue(id, local)).toMatchObject({ success: true, queued: false });
	expect(store.getTranscriptionJobById(orphan.id)).toMatchObject({
		status: "failed",
		error_message: "Interrupted",
	});
});

// Each row has the choice, what the engine's answer differs in, and a part of the expected error.
test.each([
	["silence", local, { success: false, message: "No audio detected" }, "No speech detected"],
	[
		"Parakeet",
		{ hearer: onThisComputer("nvidia") },
		{},
		"Speech is ready now", // when somebody looked why it had failed
	],
	["a provider without a key", { hearer: byService() }, {}, "openai API key not configured"],
])("the recording stays as it was: %s", async (_case, choice, answer, error) => {
	const id = failedRecording();
	const before = store.getTranscriptionById(id);
	whisper.mockResolvedValue({ success: true, ...answer });
	expect(await retranscription.retry(id, choice)).toMatchObject({
		success: false,
		error: expect.stringContaining(error) as string,
	});
	// The whole row is compared: even the error of the first failure isn't overwritten by that of
	// the retry.
	expect(store.getTranscriptionById(id)).toEqual(before);
});

test("without any sound there is nothing to try again", async () => {
	audio = null;
	// Has both sides for recording 1 alone, the first in a new store. The second recording has
	// neither sides nor sound, so it fails.
	retranscription.findSides = (id) => (id === 1 ? async () => ({ success: true }) : null);
	expect(await retranscription.retry(failedRecording(), local)).toMatchObject({ success: true }); // both sides are there
	expect(await retranscription.retry(failedRecording(), local)).toEqual({
		success: false,
		error: "Audio file not found",
	});
});
