import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { STREAMING_SERVICES } from "#helpers/speech/streaming/dictationStreams.ts";
import type { SpeechService } from "#helpers/speech/streaming/speechService.ts";
import { silentLog } from "#testing/silentLog.ts";
import { type Dialect, startStandInStreaming } from "#testing/standInStreaming.ts";
import { heard, second, startRecordings } from "#testing/startRecordings.ts";
import type { MeetingSegmentEvent, MeetingStartOptions } from "#types/meetings.ts";
import type { CaptureSource } from "#types/transcript.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { onThisComputer } from "#utils/speech/whoHears.ts";
import { MeetingTranscription } from "./meetingTranscription.ts";

let stand: Awaited<ReturnType<typeof startStandInStreaming>> | undefined;
// The promise goes back to the test runner, so the service is down before the next test starts its
// own.
afterEach(() => stand?.end());

const noCanceller = {
	isAvailable: () => false,
	start: async () => false,
	stop: async () => {},
	processMicBuffer: () => false,
	processSystemBuffer: () => false,
};
const own: MeetingStartOptions = { provider: "openai-realtime", mode: "byok" };
const local: MeetingStartOptions = { provider: "local", localProvider: "whisper", localModel: "base" };

/** The application's own parts around a service on this machine. */
async function startMeetings(dialect: Dialect = "openai-realtime", changes: Partial<SpeechService> = {}) {
	stand = await startStandInStreaming(dialect);
	const app = startRecordings();
	// The real service's description with another address. The changes come last, so a test can
	// still point it elsewhere.
	const service = { ...STREAMING_SERVICES[dialect], url: stand.url, ...changes };
	const told: string[] = [];
	// Notes what the page is told in a form that is easy to compare: errors begin with "!",
	// partials are left out, and finals and retractions keep their order.
	app.page.send = (channel: string, event: unknown) => {
		if (channel === "meeting-transcription-error") told.push(`! ${String(event)}`);
		if (channel !== "meeting-transcription-segment") return;
		const { type, source, text } = event as MeetingSegmentEvent;
		if (type !== "partial") told.push(`${type} ${source}: ${text}`);
	};
	// Stands where the address of the cloud is asked for, so a call shows that somebody other than
	// the chosen service was about to be used.
	const asked = vi.fn<() => null>(() => null);
	const liveNotes: (number | null)[] = [];
	let isInForce = true;
	const follows = new Set<() => void>();
	const leaveService = () => {
		// The flag changes before anybody is told, so a follower that asks isListening at once
		// gets the new answer.
		isInForce = false;
		for (const follow of follows) follow();
	};
	const meetings = new MeetingTranscription({
		...app,
		databaseManager: app.store,
		pageRecordings: app.recordings,
		systemAudioPlan: { getSystemAudioAccess: async () => ({ mode: "unsupported" }) as never },
		liveCallTranscriber: {
			// A started live call leaves its note's id, an ended one leaves null, so the list
			// shows the order of both.
			beginStreaming: ({ noteId }) => liveNotes.push(noteId),
			relayFinal() {},
			relayRetract() {},
			endStreaming: () => liveNotes.push(null),
		},
		environmentManager: {
			// Read at each call, so a test can change the key midway. keys is declared further
			// down, which works because nobody calls this while the constructor runs.
			getOpenAIKey: () => keys.openai,
			getAssemblyAIKey: () => "",
			getDeepgramKey: () => "key",
		},
		cloudSpeech: { getUrl: asked as never, getAuthHeader: () => null },
		createCanceller: () => noCanceller,
		speechInForce: {
			isListening: () => isInForce,
			onChange: (follow) => {
				follows.add(follow);
				return () => void follows.delete(follow);
			},
		},
		services: { ...STREAMING_SERVICES, [dialect]: service },
		log: silentLog,
	});
	const keys = { openai: "sk-test" };
	// One second of sound for each level. The level can be found again in the samples that the
	// service received, and 0 makes a silent second.
	const say = (source: CaptureSource, ...levels: number[]) => {
		for (const level of levels) meetings.send(second(level), source);
	};
	// Sessions are counted in the order in which they were opened. The microphone's line opens
	// with the meeting and is 0; the others' side opens with its first sound and is usually 1.
	const session = (index: number) => vi.waitUntil(() => stand!.sessions[index]);
	const isOpen = async (options: MeetingStartOptions) =>
		expect(await meetings.start(app.page, options)).toMatchObject({ success: true });
	// The sound files that are still on the disk; an empty list means that nothing was left
	// behind.
	const kept = () =>
		readdirSync(join(app.dataPath, "meeting-audio"), { recursive: true }).filter((name) =>
			String(name).endsWith(".pcm"),
		);
	return { ...app, meetings, told, keys, asked, say, session, isOpen, kept, liveNotes, leaveService };
}

test("words are told as they are spoken, and the note has the last one before the stop answers", async () => {
	const { meetings, newNote, lines, told, say, session, isOpen, rows } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("system", 900);
	(await session(1)).final(1, "How many people will come?");
	await vi.waitUntil(() => told.length === 1);
	// Set before the stop, since these words come with the end of the line. They can be in the
	// transcript only if stop waits for them.
	stand!.lastWords = ["We need chairs."];
	expect(await meetings.stop()).toMatchObject({
		success: true,
		transcript: expect.stringContaining("chairs"),
	});
	expect(lines(noteId)).toEqual(["speaker_0: How many people will come?", "speaker_0: We need chairs."]);
	// Everything was heard live, so no recording is stored for the note.
	expect(rows(noteId)).toEqual([]);
});

test("what is said while the line is broken comes first on the next one", async () => {
	const { meetings, newNote, lines, say, session, isOpen, kept } = await startMeetings("deepgram-realtime");
	const noteId = newNote();
	await isOpen({ provider: "deepgram-realtime", mode: "byok", noteId });
	say("mic", 900, 0);
	const first = await session(0);
	first.final(1, "Before.");
	// Two seconds of 48,000 bytes have to be with the service before the line breaks, otherwise
	// the test wouldn't know what was lost.
	await vi.waitUntil(() => first.sound.length >= 2 * 48_000);
	say("mic", 800);
	first.socket.terminate();
	await new Promise((resolve) => setTimeout(resolve, 300));
	say("mic", 700);
	await new Promise((resolve) => setTimeout(resolve, 1000));
	say("mic", 600);
	const next = await session(1);
	// Four seconds arrive on the new line: the silent one, 800 from just before the break, and 700
	// and 600 from after it. The second with 900 already has its words and isn't sent again.
	await vi.waitUntil(() => next.sound.length === 4 * 48_000);
	expect([0, 1, 2, 3].map((at) => next.sound.readInt16LE(at * 48_000))).toEqual([0, 800, 700, 600]);
	stand!.lastWords = ["Meanwhile."];
	await meetings.stop();
	expect([lines(noteId).toSorted(), kept()]).toEqual([["?: Before.", "?: Meanwhile."], []]);
});

test("what is said into a note that was deleted meanwhile finds a new one", async () => {
	const { meetings, newNote, store, say, session, isOpen, recognise, rows, told } = await startMeetings();
	const noteId = newNote();
	const event = { id: "talk", calendar_id: "work", start_time: "2027-03-01T10:00:00Z" };
	store.upsertCalendarEvents([{ ...event, end_time: event.start_time, attendees: "[1]" }]);
	store.updateNote(noteId, { calendar_event_id: "talk" });
	await isOpen({ ...own, noteId });
	store.deleteNote(noteId);
	// Deleting alone keeps the note among the deleted ones; after this it is gone for good, and
	// the words can't go back into it.
	store.emptyDeletedNotes();
	say("system", 900);
	(await session(1)).final(1, "How many people will come?");
	await vi.waitUntil(() => told.length === 1);
	await meetings.stop();
	const [recording] = store.getTranscriptions();
	expect(recording?.text).toContain("How many people will come?");
	// Nothing is stored under the old note, and the recording points to a note that is alive.
	expect([rows(noteId), store.isLiveNote(recording?.note_id ?? 0)]).toEqual([[], true]);
	// The calendar's event follows to the new note, which also takes over its attendees.
	expect(store.getNoteByCalendarEventId("talk")).toMatchObject({
		id: recording?.note_id,
		participants: "[1]",
	});
	expect(recognise).not.toHaveBeenCalled(); // nobody is asked twice
});

test("what is heard while the disk is full comes into the note as soon as there is room", async () => {
	const { meetings, newNote, lines, store, batchRecordings, say, session, isOpen, told } =
		await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	const full = () => {
		throw new Error("no space left on device");
	};
	// Both ways to the disk fail, the note's and that of the sound, so the words exist in memory
	// alone when the meeting stops.
	const disk = vi.spyOn(store, "updateNote").mockImplementation(full);
	vi.spyOn(batchRecordings, "writeChunk").mockReturnValue({
		success: false,
		error: "no space left on device",
	});
	say("system", 900);
	(await session(1)).final(1, "How many people will come?");
	await vi.waitUntil(() => told.length === 1);
	expect(await meetings.stop()).toMatchObject({ success: false });
	expect(lines(noteId)).toEqual([]);
	// Just the note can be written again, writeChunk still fails. The line must come by itself, as
	// nobody calls stop a second time.
	disk.mockRestore();
	await vi.waitUntil(() => lines(noteId).length > 0);
	expect(lines(noteId)).toEqual(["?: How many people will come?"]);
});

test("only words that the service has lost are recognised from the recording, and nothing stands there twice", async () => {
	const { meetings, newNote, lines, say, session, isOpen, recognise, rows, told } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("system", 900, 0);
	(await session(1)).final(1, "How many people will come?");
	await vi.waitUntil(() => told.length === 1);
	say("mic", 900, 0);
	await new Promise((resolve) => setTimeout(resolve, 400)); // so long it has been said
	// The service gives up on one utterance of the microphone, but the line stays open.
	(await session(0)).say({
		type: "conversation.item.input_audio_transcription.failed",
		item_id: "item-2",
		error: { message: "Too busy" },
	});
	await vi.waitUntil(() => told.includes("! Too busy"));
	recognise.mockResolvedValue(heard("We need chairs."));
	expect(await meetings.stop()).toMatchObject({ transcript: expect.stringContaining("people") });
	// Once, for the microphone's lost stretch. The others' side had its words and isn't recognised
	// again.
	expect(recognise).toHaveBeenCalledTimes(1);
	expect(lines(noteId).toSorted()).toEqual(["speaker_0: How many people will come?", "you: We need chairs."]);
	expect(rows(noteId)).toMatchObject([{ status: "completed", has_audio: 1 }]);
	// Either order will do, as the two sides were spoken almost together.
	expect(rows(noteId)[0]?.text).toMatch(/people.*chairs|chairs.*people/);
});

test("what was heard stays where it is heard again, and nobody knows a word in it", async () => {
	const { meetings, newNote, lines, say, session, isOpen, recognise, told } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("system", 900);
	(await session(1)).final(1, "How many people will come?");
	say("mic", 900, 0);
	const line = await session(0);
	line.final(1, "We need chairs.");
	await new Promise((resolve) => setTimeout(resolve, 400)); // so long it has been said
	// The failure is that of item-2, while the words above belong to item 1 of the same line, so
	// they lie close to a stretch that counts as lost.
	line.say({
		type: "conversation.item.input_audio_transcription.failed",
		item_id: "item-2",
		error: { message: "Too busy" },
	});
	await vi.waitUntil(() => told.includes("! Too busy"));
	// A success without words differs from a failure: the stretch was listened to and nothing was
	// found, so it neither removes the line that stands there nor adds a mark.
	recognise.mockResolvedValue({ success: true, text: "" });
	await meetings.stop();
	expect([recognise.mock.calls.length, lines(noteId).toSorted()]).toEqual([
		1,
		["?: We need chairs.", "speaker_0: How many people will come?"],
	]);
});

test("a line that the service corrects replaces the old one", async () => {
	const { meetings, newNote, lines, say, session, isOpen, told } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("system", 900);
	const other = await session(1);
	// The same number twice is the same utterance. The second final corrects the first, so the old
	// line has to be retracted before the new one is told.
	other.final(1, "how many");
	other.final(1, "How many?");
	await vi.waitUntil(() => told.length === 3);
	expect(told).toEqual(["final system: how many", "retract system: how many", "final system: How many?"]);
	await meetings.stop();
	expect(lines(noteId)).toEqual(["speaker_0: How many?"]);
});

test("without a key nothing begins, and nobody else is asked", async () => {
	const { meetings, page, newNote, keys, asked, kept, isOpen } = await startMeetings();
	// A key of blanks counts as none.
	keys.openai = " ";
	expect(await meetings.start(page, { ...own, noteId: newNote() })).toEqual({
		success: false,
		error: "No OpenAI API key configured. Add your key in Settings.",
	});
	expect([asked.mock.calls, kept()]).toEqual([[], []]);
	// The refused start must leave nothing behind that would block the next one.
	keys.openai = "sk-test";
	await isOpen(own);
	await meetings.stop();
});

test("without a network the recording begins all the same, and is heard at its end", async () => {
	const nowhere = { url: "ws://127.0.0.1:9" };
	const { newNote, lines, isOpen, say, recognise, meetings, told } = await startMeetings(
		"openai-realtime",
		nowhere,
	);
	const noteId = newNote();
	// isOpen expects success, so a service that can't be reached doesn't keep the recording from
	// beginning; the page just learns of the error.
	await isOpen({ ...own, noteId });
	expect(told).toEqual([expect.stringContaining("ECONNREFUSED")]);
	say("mic", 900);
	await new Promise((resolve) => setTimeout(resolve, 1000)); // so long it has been said
	recognise.mockResolvedValue(heard("We need chairs."));
	await meetings.stop();
	expect(lines(noteId)).toEqual(["you: We need chairs."]);
});

test("a line that was opened ahead serves only a meeting that wants the same", async () => {
	const { meetings, keys, isOpen } = await startMeetings();
	expect(await meetings.prepare(own)).toEqual({ success: true });
	expect(await meetings.prepare(own)).toEqual({ success: true, alreadyPrepared: true });
	await isOpen(own);
	// Still one session: the meeting took the line that was opened ahead instead of opening its
	// own.
	expect(stand!.sessions).toHaveLength(1);
	expect(meetings.cancel()).toEqual({ success: false, reason: "recording-active" });
	await meetings.stop();
	await meetings.prepare(own);
	keys.openai = "sk-other";
	await isOpen(own);
	// The first was prepared and used. The second was prepared too, but the key changed before the
	// start, so the meeting opened a third with the new key.
	expect(stand!.sessions.map(({ request }) => request.headers.authorization)).toEqual([
		"Bearer sk-test",
		"Bearer sk-test",
		"Bearer sk-other",
	]);
	await meetings.stop();
});

test("who stops while the line opens has never begun, and may begin anew", async () => {
	const { meetings, page, recordings, newNote, open, lines, isOpen } = await startMeetings();
	// Keeps the line from opening for two seconds, so that the second start and the discarding
	// below fall into the first start.
	stand!.faults.delayMs = 2000;
	const noteId = newNote();
	const { token } = open(noteId);
	const starting = meetings.start(page, { ...own, noteId, token });
	recordings.write({ token, source: "mic", buffer: second(900) });
	expect(await meetings.start(page, own)).toMatchObject({ error: "Operation in progress" });
	// Discarding the recording ends the start that still waits for the line, which then answers
	// without success.
	await recordings.discard(token);
	expect(await starting).toMatchObject({ success: false });
	stand!.faults.delayMs = 0;
	await isOpen({ ...own, noteId });
	await meetings.stop();
	// The second of sound from the discarded recording has left nothing in the note, and neither
	// has the new meeting, in which nobody spoke.
	expect(lines(noteId)).toEqual([]);
});

test("a recording that is over can't begin, and the live call stays with the one that runs", async () => {
	const { meetings, page, newNote, isOpen, liveNotes } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	expect(await meetings.start(page, { ...own, noteId: newNote(), token: "over" })).toMatchObject({
		success: false,
	});
	// The refused start neither began a live call for its own note nor ended the one that runs.
	expect(liveNotes).toEqual([noteId]);
	await meetings.stop();
	expect(liveNotes).toEqual([noteId, null]);
});

// The words listed follow "Hello.", which stays in both cases. If the rest is heard, the whole
// sentence replaces the broken "How many"; if not, the broken line stays and a mark stands behind
// it.
test.each([
	["hears the rest", heard("How many people will come?"), ["?: How many people will come?"]],
	["can't hear it either", null, ["speaker_0: How many", "?: [audio not transcribed]"]],
])("after a crash the note has what was said, and the next start %s", async (_case, rest, told) => {
	const { newNote, lines, say, session, isOpen, nextStart } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("system", 900, 900);
	(await session(1)).final(1, "Hello.");
	await new Promise((resolve) => setTimeout(resolve, 50));
	(await session(1)).final(2, "How many");
	// Nobody has called stop: the note is written while the meeting runs, and that is what a crash
	// leaves.
	await vi.waitUntil(() => lines(noteId).length > 0, { interval: 200 });
	expect(lines(noteId)).toEqual(["speaker_0: Hello.", "speaker_0: How many"]);

	// A second set of parts over the same data plays the next start; the first one is never
	// stopped.
	const next = nextStart();
	next.recognise.mockImplementation(async () => rest ?? Promise.reject(new Error("No engine")));
	await next.kept.recover();
	await vi.waitFor(() => expect(lines(noteId)).toEqual(["speaker_0: Hello.", ...told]));
});

test("who quits while the last words are awaited finds them after the next start", async () => {
	const { meetings, newNote, lines, say, session, isOpen, recordings, nextStart } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("mic", 900);
	stand!.faults.thinksMs = 5000;
	const { messages } = await session(0);
	void meetings.stop();
	// The commit shows that stop has asked for the last words. The service thinks for five
	// seconds, so quitting now falls into that wait.
	await vi.waitUntil(() => messages.includes("input_audio_buffer.commit"));
	recordings.end();
	await recordings.closeFiles();

	const next = nextStart();
	next.recognise.mockResolvedValue(heard("Ten."));
	await next.kept.recover();
	await vi.waitUntil(() => lines(noteId).length > 0);
	expect(lines(noteId)).toEqual(["you: Ten."]);
	expect(next.interrupt).not.toHaveBeenCalled();
});

test("a slow engine on this computer hears everything, and the next meeting keeps to its own words", async () => {
	const { meetings, newNote, lines, say, isOpen, recognise, told, store } = await startMeetings();
	const notes = [newNote(), newNote()] as const;
	// The first try fails, the clip goes back to the head of its queue, and the meeting's end
	// tries it again.
	recognise.mockRejectedValueOnce(new Error("No engine"));
	await isOpen({ ...local, noteId: notes[0] });
	say("mic", 900);
	await vi.waitUntil(() => told.length > 0);
	expect(told).toEqual(["! No engine"]);
	let answer = () => {};
	recognise.mockReturnValueOnce(
		new Promise((resolve) => {
			answer = () => resolve(heard("first"));
		}),
	);
	say("system", 900);
	const stopping = meetings.stop();
	// The second call is for the others' side, which a pass takes before the microphone. It hangs
	// until answer is called, so the first meeting is still ending while the second opens.
	await vi.waitUntil(() => recognise.mock.calls.length === 2);
	// In this order: "again" is for the microphone's clip of the first meeting, which failed
	// before, and "second" for the next meeting.
	recognise.mockResolvedValueOnce(heard("again")).mockResolvedValueOnce(heard("second"));
	await isOpen({ ...local, noteId: notes[1] });
	answer();
	await stopping;
	// Changed after the second meeting began, and yet the last call has it, because the language
	// is looked up for each clip.
	store.setKeptSettings({ ...KEPT_SETTINGS, preferredLanguage: "ja" }); // from now on
	say("mic", 900);
	await meetings.stop();
	expect(recognise.mock.lastCall?.[1]).toMatchObject({ language: "ja" });
	expect(notes.map((id) => lines(id).toSorted())).toEqual([["?: again", "speaker_0: first"], ["?: second"]]);
});

test("who has switched off that recordings are kept by its end keeps none of what is heard once more", async () => {
	const { meetings, page, newNote, open, lines, rows, say, recognise, recordings } = await startMeetings();
	const noteId = newNote();
	const { token } = open(noteId);
	await meetings.start(page, { ...local, noteId, token });
	await new Promise((resolve) => setTimeout(resolve, 1000)); // so long it has been said
	say("mic", 900);
	// The ear's own try at the end fails, so the words have to come from the recording, which the
	// second answer serves.
	recognise.mockRejectedValueOnce(new Error("No engine")).mockResolvedValue(heard("We need chairs."));
	const transcriptionOptions = { provider: "local", persistRecording: false } as const;
	await recordings.transcribe({ token, transcriptionOptions });
	// The note has the words, but no recording is stored, as persistRecording is false.
	expect([lines(noteId), rows(noteId)]).toEqual([["you: We need chairs."], []]);
});

test("what nobody heard after the computer has slept is found in the recording, where no time has passed", async () => {
	const { meetings, newNote, lines, say, isOpen, recognise } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...local, noteId });
	await new Promise((resolve) => setTimeout(resolve, 1000)); // so long it has been said
	// The real function is taken out first; otherwise the replacement would call itself without
	// end.
	const { now } = Date;
	// The clock is half an hour ahead from here on, while the recording grows by just one second.
	// The lost words carry the clock's time and must still be found at their place in the sound.
	const clock = vi.spyOn(Date, "now").mockImplementation(() => now() + 1_800_000);
	say("mic", 900);
	recognise.mockRejectedValueOnce(new Error("No engine")).mockResolvedValue(heard("We need chairs."));
	await meetings.stop();
	clock.mockRestore();
	expect(lines(noteId)).toEqual(["you: We need chairs."]);
});

test("when the clock is set back, what follows is heard at the end and stands behind what was said before", async () => {
	const { meetings, newNote, lines, say, session, isOpen, recognise, told } = await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("mic", 900);
	const line = await session(0);
	line.say({ type: "input_audio_buffer.speech_started", item_id: "item-1", audio_start_ms: 0 });
	line.final(1, "How many people will come?");
	await vi.waitUntil(() => told.length === 1);
	await new Promise((resolve) => setTimeout(resolve, 1000)); // so long it has been said
	const { now } = Date;
	// One hour back: by the clock, what follows was said before the first line. The order in the
	// note must be that of speaking all the same.
	const clock = vi.spyOn(Date, "now").mockImplementation(() => now() - 3_600_000);
	recognise.mockResolvedValue(heard("Ten."));
	say("mic", 900);
	await meetings.stop();
	clock.mockRestore();
	// Who spoke is cut off, as the words and their order are what counts here.
	expect(lines(noteId).map((line) => line.replace(/.*: /, ""))).toEqual([
		"How many people will come?",
		"Ten.",
	]);
});

test("a service that is left hears no more, and the rest is recognised from the recording", async () => {
	const { meetings, newNote, say, session, isOpen, leaveService } = await startMeetings();
	await isOpen({ ...own, noteId: newNote() });
	say("mic", 900);
	(await session(0)).final(1, "How many people will come?");
	// Hides the imported heard within this test: here it is the number of bytes that all sessions
	// have received.
	const heard = () => stand!.sessions.reduce((sum, { sound }) => sum + sound.length, 0);
	// waitUntil gives back the first sum that isn't 0, so the comparison below starts from sound
	// that did arrive.
	const before = await vi.waitUntil(heard);
	leaveService();
	say("mic", 900, 900);
	await meetings.stop();
	expect(heard()).toBe(before);
});

test("what can't be recognised at the end is marked beside what was heard, until it is tried again", async () => {
	const { meetings, newNote, say, session, isOpen, leaveService, recognise, lines, rows, retranscription } =
		await startMeetings();
	const noteId = newNote();
	await isOpen({ ...own, noteId });
	say("mic", 900);
	(await session(0)).final(1, "How many people will come?");
	await new Promise((resolve) => setTimeout(resolve, 1000)); // so long it has been said
	leaveService();
	say("mic", 900);
	recognise.mockRejectedValue(new Error("No engine"));
	await meetings.stop();
	// The failed stretch gets a mark of its own, and the line heard before the service was left
	// stays untouched.
	expect(lines(noteId)).toEqual(["?: How many people will come?", "you: [audio not transcribed]"]);

	recognise.mockResolvedValue(heard("Ten."));
	// The failure has left a stored recording, from which it can be tried again. Just the mark is
	// replaced by what is heard now.
	await retranscription.retry(rows(noteId)[0]!.id, { hearer: onThisComputer() });
	expect(lines(noteId)).toEqual(["?: How many people will come?", "you: Ten."]);
});
