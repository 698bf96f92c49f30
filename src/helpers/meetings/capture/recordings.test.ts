/*
 * Runs recordings from opening to their lines in a note, with a recogniser whose answers each test
 * sets, and then checks the note, the rows and the files on the disk. A test opens a recording,
 * says some pieces into it, and lets it be transcribed, discarded or cut off. Recogniser answers
 * are used up in the order of the calls, so the order in which sides and pieces are asked matters.
 * Tests of a crash or a quit leave a recording unfinished and build a second application with
 * `nextStart`, which has to find it by what was stored. Work that nobody awaits is polled for, not
 * assumed to be done.
 */
import {
	appendFileSync,
	copyFileSync,
	cpSync,
	existsSync,
	readdirSync,
	renameSync,
	utimesSync,
} from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { SpeechAnswer } from "#helpers/speech/recognise.ts";
import type { FakePage } from "#testing/fakeShell.ts";
import { heard, local, startRecordings } from "#testing/startRecordings.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { byService, onThisComputer } from "#utils/speech/whoHears.ts";
import { cleanedPath } from "./sessionFiles.ts";
import { SessionTrack } from "./sessionTrack.ts";
import type { RecordedTrack } from "./transcribeSession.ts";

/**
 * The inner `expect` throws while the check is falsy, and that is what makes `waitFor` ask again.
 * It is for effects whose promise the test can't get hold of.
 */
const settled = (check: () => unknown) => vi.waitFor(() => expect(check()).toBeTruthy());
/** The user has spoken for a second. */
function startTalk() {
	const app = startRecordings();
	const noteId = app.newNote();
	const opened = app.open(noteId);
	// Each number is the loudness of one second, and a second takes 48,000 bytes on a track. 900
	// counts as speech and 0 as silence.
	app.say(opened.token, "mic", 900);
	return { app, noteId, ...opened };
}

test("both sides of a conversation come into the note as it is by then, and the tracks go", async () => {
	const app = startRecordings();
	const noteId = app.newNote();
	const { token, sessionDir } = app.open(noteId);
	// The microphone speaks in the first second and the system in the third, so "question" comes
	// before "answer" by time as well as by the order of the calls.
	app.say(token, "mic", 900, 0, 0);
	app.say(token, "system", 0, 0, 900);
	// This is written after the recording was opened. It survives because `changeTranscript` reads
	// the note inside its transaction, not when the recording begins.
	app.store.appendDictationToNote(noteId, "typed meanwhile");
	app.recognise.mockResolvedValueOnce(heard("question")).mockResolvedValueOnce(heard("answer"));
	// Both stops begin before either has ended. The first puts its promise into `transcribed`, and
	// the second gets that one instead of starting another transcription.
	const stops = [1, 2].map(() => app.recordings.transcribe({ token, transcriptionOptions: local }));
	const [result, same] = await Promise.all(stops);

	// The very same object, not an equal one: a second run would also have used up recogniser
	// answers and added the lines again.
	expect(same).toBe(result);
	const [row] = app.rows(noteId);
	expect(result).toMatchObject({ success: true, chunkErrors: [], transcriptionId: row?.id });
	// The length is that of the longest side, not the sum: 144,000 bytes at 48,000 a second give
	// 3000 ms, although two such tracks were written.
	expect(row).toMatchObject({
		status: "completed",
		text: "question answer",
		has_audio: 1,
		audio_duration_ms: 3000,
		provider: "whisper",
		model: "base",
	});
	expect(app.lines(noteId)).toEqual(["you: typed meanwhile", "you: question", "?: answer"]);
	// A WAV header of 44 bytes and three seconds of sound: the sides are mixed into one channel,
	// so two tracks don't double the size.
	expect(app.audioStorageManager.getAudioBuffer(row!.id)).toHaveLength(44 + 3 * 48_000);
	expect([existsSync(sessionDir), app.left]).toEqual([false, [token]]);
	// The summary is planned when the recording is finished, and only if its note has words by
	// then. Two stops still finish it once.
	expect(app.schedule).toHaveBeenCalledOnce();
	// A finished recording leaves the map, so its token is as unknown as one that never existed.
	expect(await app.recordings.transcribe({ token })).toMatchObject({ error: "Invalid session token" });
});

test.each([
	["headphones", false, 2],
	["loudspeakers, which the microphone hears", true, 1],
	["nobody who could take out an echo", null, 1],
])("who greets in the same words as the others, with %s", async (_case, hasEcho, count) => {
	const app = startRecordings(undefined, undefined, {
		withoutEcho: async (session, tracks) => {
			// Null says that nobody could look for an echo; the unchanged tracks say that there
			// was none. The two must stay apart, because the same words on both sides count twice
			// in the second case and once in the first.
			if (!hasEcho) return hasEcho === null ? null : [...tracks];
			const [mic, system] = tracks as [RecordedTrack, RecordedTrack];
			// The copy has the same sound as before. What tells that an echo was taken out is that
			// the track now lies at the cleaned path.
			copyFileSync(mic.path, cleanedPath(session));
			return [{ ...mic, path: cleanedPath(session) }, system];
		},
	});
	const noteId = app.newNote();
	const { token } = app.open(noteId);
	app.say(token, "mic", 900);
	app.say(token, "system", 900);
	// One answer for both sides, so that the number of lines depends on the echo alone.
	app.recognise.mockResolvedValue(heard("good morning to you all"));
	await app.recordings.transcribe({ token, transcriptionOptions: local });
	expect(app.lines(noteId)).toHaveLength(count);
});

test("a sentence that is dictated while a conversation is transcribed stands behind it, also after another try", async () => {
	const { app, noteId, token } = startTalk();
	app.store.appendDictationToNote(noteId, "before");
	app.recognise.mockImplementation(async () => heard("question"));
	// An answer for one call goes before the standing one, so the first attempt dictates in the
	// middle and the retry gets the plain answer.
	app.recognise.mockImplementationOnce(async () => {
		// Its time is five seconds ahead, so this row is surely newer than the recording's own.
		// `_saidAfter` looks at the rows that are newer than that one.
		app.store.saveTranscription("after", null, {
			noteId,
			timestamp: new Date(Date.now() + 5000).toISOString(),
		});
		// A dictated line has no time. It is known as later because its text is found in a newer
		// row; "before" has no such row and so stays in front.
		app.store.appendDictationToNote(noteId, "after");
		return heard("question");
	});
	await app.recordings.transcribe({ token, transcriptionOptions: local });
	const lines = ["you: before", "you: question", "you: after"];
	expect(app.lines(noteId)).toEqual(lines);
	// The note has two rows by now, the recording's and the dictated one, so the text has to tell
	// them apart.
	const { id } = app.rows(noteId).find(({ text }) => text === "question")!;
	// The retry takes out its own line by the row's id and puts the new one in front of the later
	// lines: from "before, after" it makes "before, question, after" again.
	await app.retranscription.retry(id, { hearer: onThisComputer() });
	expect(app.recognise).toHaveBeenCalledTimes(2);
	expect(app.lines(noteId)).toEqual(lines);
});

test("a window hears that it has to capture the computer's sound itself", async () => {
	const app = startRecordings();
	// `systemAudioArmed` is false, so nothing is captured on this side; the strategy tells the
	// window how to do it.
	expect(await app.recordings.startSystemCapture(app.open(app.newNote()).token)).toEqual({
		success: true,
		systemAudioMode: "loopback",
		systemAudioStrategy: "loopback",
		systemAudioArmed: false,
	});
});

test("the other side of a conversation has the name of the only one who was invited", async () => {
	const app = startRecordings();
	const noteId = app.newNote();
	// With a single participant there is only one person the other voice can be.
	app.store.updateNote(noteId, { participants: JSON.stringify([{ displayName: "Ada" }]) });
	const { token } = app.open(noteId);
	app.say(token, "system", 900);
	app.recognise.mockResolvedValueOnce(heard("answer"));
	await app.recordings.transcribe({ token, transcriptionOptions: local });
	// `labelOneOnOne` returns nothing that could be awaited, so the name may come after the
	// transcription has answered.
	await settled(() => app.lines(noteId)[0] === "speaker_0: answer");
	expect(app.store.getNote(noteId)?.transcript).toContain('"speakerName":"Ada"');
});

test("a recording that begins while the last one is transcribed stays out of its note", async () => {
	const app = startRecordings();
	const notes = [app.newNote(), app.newNote()] as const;
	// The promise's executor runs at once, so the real resolver has replaced this empty function
	// before anything calls it.
	let finishFirst = (_answer: SpeechAnswer) => {};
	app.recognise.mockReturnValueOnce(new Promise((resolve) => (finishFirst = resolve)));
	const record = (noteId: number) => {
		const { token } = app.open(noteId);
		app.say(token, "mic", 900);
		return app.recordings.transcribe({ token });
	};
	const first = record(notes[0]);
	// The first recording must have taken its pending answer before the next one is queued, or the
	// two could be mixed up.
	await settled(() => app.recognise.mock.calls.length === 1);
	app.recognise.mockResolvedValueOnce(heard("second"));
	// The second one runs to its end while the first still waits for its engine, so neither can
	// lean on the other's state.
	await record(notes[1]);
	finishFirst(heard("first"));
	await first;
	expect(notes.map(app.lines)).toEqual([["you: first"], ["you: second"]]);
});

// The last column lists the notes that are left, each as its title and the number of its rows.
test.each([
	["of a conversation get a new one, with their recording", { isDictation: false }, true, [["Talk", 1]]],
	["where no recordings are kept, get a new one", { isDictation: false }, false, [["Talk", 0]]],
	["of a dictation are left to whoever dictates", { isDictation: true }, true, []],
])("words for a note that was deleted meanwhile, %s", async (_case, more, persistRecording, notes) => {
	const app = startRecordings();
	const noteId = app.newNote();
	const { token } = app.open(noteId, { ...local, persistRecording }, more);
	app.say(token, "mic", 900);
	app.store.deleteNote(noteId);
	// The note shall be gone for good here, not merely marked as deleted, so the title has to come
	// from what the session remembered when it was opened.
	app.store.emptyDeletedNotes(noteId);
	app.recognise.mockResolvedValueOnce(heard("words"));
	const result = await app.recordings.transcribe({ token });
	const found = app.store.getNotes();
	// A dictation finds no note, and its answer says so with null; whoever dictates then places
	// the words.
	expect(result).toMatchObject({ success: true, noteId: found[0]?.id ?? null });
	expect(found.map(({ id, title }) => [title, app.rows(id).length])).toEqual(notes);
	expect(found.map(({ id }) => app.lines(id))).toEqual(found.map(() => ["you: words"]));
	// A row that moved to the new note must not stay with the old one. For a dictation it stays,
	// as there is nowhere to move it.
	expect(app.rows(noteId).map(({ text }) => text)).toEqual(found.length > 0 ? [] : ["words"]);
});

test("a conversation whose note went with its folder has a note of the same title", async () => {
	const { store, newNote, open, say, recordings, recognise } = startRecordings();
	const noteId = newNote();
	const folder = store.createFolder("Old");
	if (!folder.success) throw new Error(folder.error);
	store.updateNote(noteId, { folder_id: folder.folder.id });
	const { token } = open(noteId);
	say(token, "mic", 900);
	store.deleteFolder(folder.folder.id);
	recognise.mockResolvedValueOnce(heard("words"));
	await recordings.transcribe({ token });
	expect(store.getNotes().map(({ title }) => title)).toEqual(["Talk"]);
});

test("of a deleted recording nothing stays", async () => {
	const { app, noteId, token, sessionDir } = startTalk();
	// The row is there before any engine is asked, so it can be deleted while the engine is still
	// listening.
	app.recognise.mockImplementationOnce(async () => {
		app.store.deleteTranscription(app.rows(noteId)[0]!.id);
		return heard("words");
	});
	expect(await app.recordings.transcribe({ token })).toMatchObject({ error: "Cancelled" });
	expect([app.lines(noteId), existsSync(sessionDir)]).toEqual([[], false]);
});

test("a conversation that is tried again while its note is deleted has both sides when that comes back", async () => {
	const { app, noteId, token } = startTalk();
	app.recognise.mockRejectedValue(new Error("engine is down"));
	await app.recordings.transcribe({ token });
	// The note is read before it is deleted, because `restoreNote` needs it as it was.
	const note = app.store.getNote(noteId)!;
	const retry = () => app.retranscription.retry(app.rows(noteId)[0]!.id, { hearer: onThisComputer() });
	// The reset takes away the standing refusal, which would otherwise answer the second retry
	// too.
	app.recognise.mockReset().mockImplementationOnce(async () => {
		app.store.deleteNote(noteId);
		return heard("words");
	});
	// The note is gone but may come back, so this attempt ends without touching the tracks. The
	// next retry needs them.
	expect(await retry()).toMatchObject({ error: "Cancelled" });
	app.store.restoreNote(note, []);
	app.recognise.mockResolvedValueOnce(heard("words"));
	await retry();
	expect(app.lines(noteId)).toEqual(["you: words"]);
});

test("a disk that is full for a while is told once, and leaves a line where words are missing", async () => {
	const { app, noteId, token } = startTalk();
	// The method is replaced on the prototype, so it also fails for the track that was opened
	// before.
	const track = vi.spyOn(SessionTrack.prototype, "add").mockImplementation(() => {
		throw new Error("no room");
	});
	// Two pieces are refused, but only the first changes whether something is being lost, so the
	// window is told once.
	app.say(token, "mic", 900, 900);
	track.mockRestore();
	// A side counts as stored again when a piece succeeds more than 2000 ms after its last
	// refusal; 3000 ms are enough. Only the date is faked, so promises and timers go on as usual.
	vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3000 });
	app.say(token, "mic", 900);
	vi.useRealTimers();
	const told = (app.page as FakePage).sentOn("batch-recording-error");
	expect(told).toMatchObject([{ error: "no room" }, { error: null }]);
	app.recognise.mockResolvedValueOnce(heard("words"));
	await app.recordings.transcribe({ token });
	// The missing second has a line of its own, made from the time of its first refusal. Sorting
	// leaves the order out of this test.
	expect(app.lines(noteId).toSorted()).toEqual(["you: [audio not transcribed]", "you: words"]);
});

test("words that the store can't take come into the note as soon as it can", async () => {
	const { app, noteId, token, sessionDir } = startTalk();
	app.recognise.mockResolvedValueOnce(heard("words"));
	const refuse = () => {
		throw new Error("database or disk is full");
	};
	// Neither a row nor a line in the note can be written, so the words have no place in the store
	// at all.
	const refusals = [vi.spyOn(app.store, "saveTranscription"), vi.spyOn(app.store, "updateNote")];
	for (const refusal of refusals) refusal.mockImplementation(refuse);
	expect(await app.recordings.transcribe({ token })).toMatchObject({ success: false, code: "NOT_STORED" });
	// This leaves time for another attempt while the store still refuses. The tracks must outlast
	// that, as nothing else is stored yet.
	await new Promise((resolve) => setTimeout(resolve, 50));
	expect([app.lines(noteId), existsSync(sessionDir)]).toEqual([[], true]);
	for (const refusal of refusals) refusal.mockRestore();
	await settled(() => !existsSync(sessionDir));
	expect([app.lines(noteId), app.rows(noteId)]).toMatchObject([["you: words"], [{ status: "completed" }]]);
});

test("a discarded recording leaves nothing", async () => {
	const { app, noteId, token, sessionDir } = startTalk();
	// One second was said, hence 48,000 bytes. There is no row to remove, because rows are made
	// when transcribing begins.
	expect(await app.recordings.discard(token)).toMatchObject({ success: true, micBytes: 48_000 });
	expect([existsSync(sessionDir), app.rows(noteId)]).toEqual([false, []]);
});

test("words that nobody waits for any more stay out of the note, and can be had later", async () => {
	const { app, noteId, token, sessionDir } = startTalk();
	app.recognise.mockImplementationOnce(async () => {
		// Transcribing has begun, so this doesn't delete the session. It only aborts the signal,
		// and the row and its sound stay for a retry.
		await app.recordings.discard(token);
		return heard("words");
	});
	expect(await app.recordings.transcribe({ token })).toMatchObject({
		segments: [],
		transcriptionId: app.rows(noteId)[0]?.id,
	});
	expect([app.lines(noteId), existsSync(sessionDir)]).toEqual([[], true]);
	expect(app.rows(noteId)).toMatchObject([{ status: "failed", has_audio: 1 }]);
});

test("what an engine refuses twice is marked in the note, and found when it is tried again", async () => {
	const { app, noteId, token } = startTalk();
	app.say(token, "system", 0, 900);
	const down = new Error("engine is down");
	// The microphone's piece is heard at the first call. The system's piece is asked for twice,
	// and the second refusal makes it a missing part.
	app.recognise
		.mockResolvedValueOnce(heard("question"))
		.mockRejectedValueOnce(down)
		.mockRejectedValueOnce(down);
	const result = await app.recordings.transcribe({ token });
	expect(result).toMatchObject({ chunkErrors: ["system chunk 1: engine is down"] });
	expect(app.lines(noteId)).toEqual(["?: [audio not transcribed]", "you: question"]);

	const [row] = app.rows(noteId);
	app.recognise.mockRejectedValue(down);
	// Even the side that was heard before fails now. The line of the first attempt and the mark
	// must both stay, since a failed retry brings nothing better.
	expect(await app.retranscription.retry(row!.id, { hearer: byService() })).toMatchObject({
		error: "mic chunk 1: engine is down",
	});
	expect(app.lines(noteId)).toHaveLength(2);
	app.recognise.mockReset().mockResolvedValueOnce(heard("question")).mockResolvedValueOnce(heard("answer"));
	const parakeet = { hearer: onThisComputer("nvidia") };
	expect(await app.retranscription.retry(row!.id, parakeet)).toMatchObject({ success: true });
	expect(app.lines(noteId)).toEqual(["you: question", "?: answer"]);
	// A retry changes the row that is there and adds no other. The provider is now that of the
	// engine which heard it last.
	expect(app.rows(noteId)).toMatchObject([{ id: row!.id, text: "question answer", provider: "nvidia" }]);
	expect(app.kept.find(row!.id)).toBeNull();
});

test("a conversation of which an engine has lost a part can be tried again", async () => {
	const { app, noteId, token } = startTalk();
	// An incomplete answer is used and still counted as an error: its words go into the note, and
	// the row's id is handed back for another try.
	app.recognise.mockResolvedValueOnce({ ...heard("question"), incomplete: true });
	expect(await app.recordings.transcribe({ token })).toMatchObject({
		chunkErrors: ["mic chunk 1: Some of it is missing"],
		transcriptionId: app.rows(noteId)[0]!.id,
	});
	expect(app.lines(noteId)).toEqual(["you: question"]);
});

test("a network that is gone for a moment costs a conversation no words", async () => {
	const { app, noteId, token } = startTalk();
	app.say(token, "system", 0, 900);
	const offline = Object.assign(new Error("offline"), { code: "ENETUNREACH" });
	// The same two refusals that cost a part its words when an engine is down don't do so here:
	// the code marks a network failure, and the piece is asked for a third time.
	app.recognise
		.mockResolvedValueOnce(heard("question"))
		.mockRejectedValueOnce(offline)
		.mockRejectedValueOnce(offline)
		.mockResolvedValueOnce(heard("answer"));
	expect(await app.recordings.transcribe({ token })).toMatchObject({ chunkErrors: [] });
	expect(app.lines(noteId)).toEqual(["you: question", "?: answer"]);
});

test("a network that was never there is told at once, whoever was silent", async () => {
	const { app, token } = startTalk();
	app.say(token, "system", 0);
	const offline = Object.assign(new Error("offline"), { code: "ENETUNREACH" });
	app.recognise.mockRejectedValue(offline);
	await app.recordings.transcribe({ token, transcriptionOptions: local });
	// Two calls in all, for both sides. Here nothing has been recognised before the network
	// failed, so no longer wait is made for it.
	expect(app.recognise).toHaveBeenCalledTimes(2);
});

test("without recordings kept only the words stay, and a failed attempt can still be tried again", async () => {
	const app = startRecordings();
	const noteId = app.newNote();
	const record = () => {
		const { token, sessionDir } = app.open(noteId, { ...local, persistRecording: false });
		app.say(token, "mic", 900);
		// The promise is wrapped in an object, so the caller has the folder's path without waiting
		// for the words.
		return { result: app.recordings.transcribe({ token }), sessionDir };
	};
	app.recognise.mockResolvedValueOnce(heard("one"));
	const { result, sessionDir } = record();
	expect(await result).toMatchObject({ success: true, transcriptionId: null });
	expect([app.rows(noteId), existsSync(sessionDir)]).toEqual([[], false]);

	app.recognise.mockRejectedValue(new Error("engine is down"));
	await record().result;
	const [row] = app.rows(noteId);
	// The row is the only way to a retry, so a failure keeps it although no recordings are to be
	// kept. Once the retry succeeds, the row and the sound go.
	expect(row).toMatchObject({ status: "failed", error_message: "mic chunk 1: engine is down" });
	app.recognise.mockReset().mockResolvedValueOnce(heard("two"));
	await app.retranscription.retry(row!.id, { hearer: onThisComputer() });
	expect([app.lines(noteId), app.rows(noteId), app.audioStorageManager.storedIds()]).toEqual([
		["you: one", "you: two"],
		[],
		[],
	]);
});

test.each([
	["at once", false],
	["after the next start", true],
])("who switches recordings off while one is recognised has its words alone, %s", async (_case, quits) => {
	const { app, noteId, token, sessionDir } = startTalk();
	app.recognise.mockImplementationOnce(async () => {
		app.store.setKeptSettings({ ...KEPT_SETTINGS, dataRetentionEnabled: false });
		// An engine that never answers stands for an application that is closed in the middle of
		// its work.
		return quits ? new Promise<never>(() => {}) : heard("words");
	});
	const answer = app.recordings.transcribe({ token });
	if (quits) {
		// The setting is changed inside the recogniser, so this also makes sure that it is stored
		// before the application ends.
		await settled(() => app.recognise.mock.calls.length === 1);
		app.recordings.end();
		const next = app.nextStart();
		next.recognise.mockResolvedValueOnce(heard("words"));
		next.retranscription.queue.start();
	} else await answer;
	await settled(() => !existsSync(sessionDir));
	const left = [app.rows(noteId), app.audioStorageManager.storedIds()];
	expect([app.lines(noteId), ...left]).toEqual([["you: words"], [], []]);
});

test.each([
	["crashes", "process-gone"],
	["is loaded anew", "loaded"],
] as const)("a window that %s has stopped its recording", async (_case, event) => {
	const app = startRecordings();
	const noteId = app.newNote();
	app.say(app.open(noteId).token, "mic", 900);
	app.recognise.mockResolvedValueOnce(heard("words"));
	// With the window gone nobody asks for the words: the recording is transcribed with the
	// options it was opened with, and in the background.
	app.page.events.emit(event as "loaded");
	await settled(() => app.lines(noteId).length > 0);
	expect(app.lines(noteId)).toEqual(["you: words"]);
});

test("after a crash or a quit the next start transcribes what there is, with the engine it was made for", async () => {
	const app = startRecordings();
	const [spoken, halfDone] = [app.newNote(), app.newNote()] as const;
	const engine = { provider: "cloud", mode: "byok", cloudProvider: "groq", cloudModel: "m" } as const;
	// It was never stopped, and it has another engine than the second one, so the next start must
	// read the engine from the session.
	app.say(app.open(spoken, engine).token, "system", 900, 900);
	app.open(app.newNote()); // nothing was said
	const { token } = app.open(halfDone);
	app.say(token, "mic", 900);
	app.recognise.mockReturnValue(new Promise(() => {}));
	void app.recordings.transcribe({ token });
	await settled(() => app.recognise.mock.calls.length === 1);
	app.recordings.end();
	await app.recordings.closeFiles();

	const next = app.nextStart();
	// The answer is the name of the route, so each line shows which engine was asked.
	next.recognise.mockImplementation(async (_wav, { hearer: { route } }) => heard(route));
	next.retranscription.queue.start();
	await next.kept.recover();
	expect(next.interrupt).toHaveBeenCalledTimes(1); // the other one had been stopped
	await settled(() => next.lines(spoken).length + next.lines(halfDone).length === 2);
	expect([next.lines(spoken), next.lines(halfDone)]).toEqual([["?: ownKey"], ["you: whisper"]]);
	expect(next.rows(spoken)).toMatchObject([{ status: "completed", provider: "groq", has_audio: 1 }]);
	const left = () => readdirSync(join(app.dataPath, "note-audio"), { recursive: true }).map(String);
	await settled(() => !left().some((name) => name.endsWith(".pcm")));
	// Looking again must find nothing to do: a session that was left behind would get a second row
	// here.
	await next.kept.recover();
	expect(next.rows(spoken)).toHaveLength(1);
});

test("what is moved to another note while it is recorded has its words there, after a crash, too", async () => {
	const { app, noteId, token } = startTalk();
	const other = app.newNote();
	app.recordings.move(token, other);
	// Nothing was ended or closed before, as in a crash. The new note is known only because `move`
	// had it remembered at once.
	const next = app.nextStart();
	next.recognise.mockResolvedValue(heard("words"));
	next.retranscription.queue.start();
	await next.kept.recover();
	await settled(() => next.lines(other).length > 0);
	expect([next.lines(noteId), next.rows(noteId)]).toEqual([[], []]);
});

test("who closes the application in the middle of a long recording goes on from there", async () => {
	const app = startRecordings();
	const noteId = app.newNote();
	const { token, sessionDir } = app.open(noteId);
	// Seventy seconds in pieces of 30 make three: 30, 30 and 10.
	app.say(token, "mic", ...Array.from({ length: 70 }, () => 900));
	app.recognise.mockResolvedValueOnce(heard("one")).mockReturnValue(new Promise(() => {}));
	const engine = { provider: "local", localProvider: "nvidia" } as const;
	void app.recordings.transcribe({ token, transcriptionOptions: engine, chunkSeconds: 30 });
	// The second call shows that the first piece is done and its words are written down.
	await settled(() => app.recognise.mock.calls.length === 2);
	app.recordings.end();
	// A crash can cut a line in half. It has to be passed over without losing the whole lines
	// before it.
	appendFileSync(join(sessionDir, "heard.jsonl"), '\n["mic 14'); // half of another piece

	const next = app.nextStart();
	// Two answers for three pieces: "one" must come from the file, or it would be heard again as
	// "two".
	next.recognise.mockResolvedValueOnce(heard("two")).mockResolvedValueOnce(heard("three"));
	next.retranscription.queue.start();
	await next.kept.recover();
	await settled(() => next.lines(noteId).length > 0);
	expect(next.lines(noteId)).toEqual(["you: one", "you: two", "you: three"]);
	await settled(() => !existsSync(sessionDir));
});

test("what nobody has recognised yet outlives the retention", async () => {
	const { app, noteId, token } = startTalk();
	app.recognise.mockReturnValue(new Promise(() => {}));
	void app.recordings.transcribe({ token });
	await settled(() => app.recognise.mock.calls.length === 1);
	app.recordings.end();
	onTestFinished(() => void vi.useRealTimers());
	// Nine days on, which is more than the seven that sound is kept below.
	vi.setSystemTime(Date.now() + 9 * 86_400_000);

	const next = app.nextStart();
	next.recognise.mockResolvedValue(heard("Hello"));
	const cleanUp = () => next.audioStorageManager.cleanupExpiredAudio(7, app.store);
	expect(cleanUp()).toEqual({ deleted: 0, kept: 1 });
	next.retranscription.queue.start();
	await next.kept.recover();
	await settled(() => next.lines(noteId).length === 1);
	await vi.waitFor(() => expect(cleanUp()).toEqual({ deleted: 1, kept: 0 })); // its job ends a moment after its words
});

test("what an earlier version was recording among the note files is found there", async () => {
	const { app, noteId } = startTalk();
	app.recordings.end();
	await app.recordings.closeFiles();
	const noteFilesPath = temporaryFolder();
	// The folder is moved, not copied, so the session can be found only among the note files.
	renameSync(join(app.dataPath, "note-audio"), join(noteFilesPath, "audio-notes"));
	app.store.setKeptSettings({ ...KEPT_SETTINGS, noteFilesEnabled: true, noteFilesPath });
	const next = app.nextStart();
	await next.kept.recover();
	expect(next.rows(noteId)).toHaveLength(1);
});

test("nobody is asked to go on with a meeting whose recording goes on by itself after a crash", async () => {
	const { app, noteId } = startTalk();
	app.store.updateNote(noteId, { calendar_event_id: "marked" });
	app.recordings.end();
	await app.recordings.closeFiles();
	const next = app.nextStart();
	await next.kept.recover();
	// Its row shows that the recording was found. For a note without an event, the test of a crash
	// above expects the same function to be called once.
	expect([next.rows(noteId).length, next.interrupt.mock.calls]).toEqual([1, []]);
});

test("a conversation that a crash has cut off is found in a home that was copied to another computer", async () => {
	const app = startRecordings();
	const noteId = app.newNote();
	app.say(app.open(noteId).token, "mic", 900);
	app.recordings.end();
	await app.recordings.closeFiles();
	// The copy lies at another path, so a session has to be found by where its folder is now.
	const copy = join(temporaryFolder(), "copy");
	cpSync(app.dataPath, copy, { recursive: true });

	const next = app.nextStart(copy);
	next.recognise.mockResolvedValue(heard("Hello"));
	await next.kept.recover();
	await settled(() => next.lines(noteId).length === 1);
	expect(next.lines(noteId)).toEqual(["you: Hello"]);
});

test("a conversation that waits after a crash is heard by whoever is chosen until its turn comes", async () => {
	const app = startRecordings();
	const notes = [app.newNote(), app.newNote()] as const;
	for (const noteId of notes) app.say(app.open(noteId).token, "mic", 900);
	app.recordings.end();
	await app.recordings.closeFiles();

	const next = app.nextStart();
	let answerFirst = () => {};
	const first = new Promise<void>((resolve) => {
		answerFirst = resolve;
	});
	next.recognise.mockImplementation(async (_wav, { hearer: { route } }) => {
		// The first conversation holds the queue until it is let go, so the second one is still
		// waiting when its engine is changed.
		if (route === "whisper") await first;
		return heard(route);
	});
	await next.kept.recover();
	const [waiting] = next.rows(notes[1]);
	const parakeet = { hearer: onThisComputer("nvidia") };
	// This isn't awaited yet: it ends after the first conversation, which is let go only on the
	// next line.
	const retried = next.retranscription.retry(waiting!.id, parakeet);
	answerFirst();
	expect(await retried).toMatchObject({ success: true });
	expect(notes.map(next.lines)).toEqual([["you: whisper"], ["you: parakeet"]]);
});

test("both sides go when their recording is deleted or expires, and with all sound", async () => {
	const app = startRecordings();
	app.recognise.mockRejectedValue(new Error("engine is down"));
	const fail = async () => {
		const noteId = app.newNote();
		const { token, sessionDir } = app.open(noteId);
		app.say(token, "mic", 900);
		await app.recordings.transcribe({ token });
		return { id: app.rows(noteId)[0]!.id, sessionDir };
	};
	const [one, old, other] = [await fail(), await fail(), await fail()];
	const running = app.open(app.newNote());
	const left = () => [one, old, other, running].map(({ sessionDir }) => existsSync(sessionDir));
	const countFiles = () => app.audioStorageManager.getStorageUsage().fileCount;
	// Each of the three failed recordings has its mixed sound and one track. The running one has
	// heard nothing yet.
	expect(countFiles()).toBe(6);
	app.audioStorageManager.deleteAudio(one.id);
	await vi.waitFor(() => expect(left()).toEqual([false, true, true, true]));
	// The age is taken from the file's own time, so setting that to 1970 makes it older than
	// thirty days.
	utimesSync(app.audioStorageManager.getAudioPath(old.id)!, 0, 0);
	app.audioStorageManager.cleanupExpiredAudio(30, app.store);
	await vi.waitFor(() => expect(left()).toEqual([false, false, true, true]));
	app.audioStorageManager.deleteAllAudio();
	expect(countFiles()).toBe(0);
	// The running one stays even when all sound is deleted, as its recording still writes there.
	await vi.waitFor(() => expect(left()).toEqual([false, false, false, true]));
});

test("both sides of a conversation go with its words when all sound was deleted meanwhile", async () => {
	const { app, noteId, token, sessionDir } = startTalk();
	// The engine already has its sound, so the words still come; afterwards nothing may keep the
	// tracks.
	app.recognise.mockImplementationOnce(async () => {
		app.audioStorageManager.deleteAllAudio();
		app.store.clearAudioFlagsExcept([]);
		return heard("words");
	});
	await app.recordings.transcribe({ token });
	expect([app.lines(noteId), existsSync(sessionDir)]).toEqual([["you: words"], false]);
});

test("who records into the same note again at once keeps the first words of that", async () => {
	const { newNote, open, say, recordings, recordingRows, recognise, lines } = startRecordings();
	const noteId = newNote();
	const { token } = open(noteId);
	// The whole microphone side counts as unheard, with an end far beyond any clock, so the words
	// must come from the stored track.
	const missing = [{ source: "mic" as const, from: 0, to: Number.MAX_SAFE_INTEGER }];
	const finish = async () => ({ segments: [], missing, isStored: true });
	recordings.transcribeRunning(token, { hear() {}, discard() {}, end() {}, finish });
	say(token, "mic", 900);
	recognise.mockImplementationOnce(async () => {
		// It has a time but no id, like a line that is heard live. Such lines give way to the
		// recording whose span they fall into; this one is said after the stop and must stay.
		const next = { text: "next", source: "mic" as const, timestamp: Date.now() };
		recordingRows.changeTranscript(noteId, (before) => [...before, next]);
		return heard("first");
	});
	await recordings.transcribe({ token });
	expect(lines(noteId).toSorted()).toEqual(["?: next", "you: first"]);
});
