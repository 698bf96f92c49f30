/*
 * Plays through what becomes of spoken sound when a window or the application ends at various
 * moments. Store and sound folder are real ones for the test, and only the conversions are faked.
 * Sound goes in through keep, gets its row through store or takeUp, and is read back from the
 * audio storage. Several tests build SpokenRecordings twice over the same data, which is what a
 * next start finds.
 */
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import type { SpokenRecording } from "#bridge/contract/dictation.ts";
import { AudioStorageManager } from "#helpers/store/audioStorageManager.ts";
import { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import { createBroadcasting } from "#helpers/windows/broadcast.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { SpokenRecordings } from "./spokenRecordings.ts";

/**
 * After the header of 44 bytes come 3000 samples of two bytes. At the 1000 samples a second that
 * are asked for, each one is a millisecond.
 */
const WAV_OF_THREE_SECONDS = new Uint8Array(44 + 2 * 3000);

function open() {
	const { store } = openTestStore();
	const dataPath = temporaryFolder();
	const audio = new AudioStorageManager(dataPath, silentLog);
	const told: string[] = [];
	const broadcasting = createBroadcasting({ broadcast: (channel) => void told.push(channel) });
	const hub = { databaseManager: store, audioStorageManager: audio, ...broadcasting };
	// Each call forgets which rows were awaited, as a crash does, but keeps store and files. The
	// constructor notes the rows that are "processing" at that moment, so it matters when a test
	// calls this.
	const start = () =>
		new SpokenRecordings({
			...hub,
			recordingChanges: new RecordingChanges(hub),
			ffmpeg: {
				convertBufferToWav: async () => WAV_OF_THREE_SECONDS,
				toSpeechMp3: async () => Buffer.from("both parts"),
			},
			dataPath,
			log: silentLog,
		});
	const heard = (id: number) => Buffer.from(audio.getAudioBuffer(id) ?? []).toString();
	return { store, audio, told, start, heard };
}
const recording = (noteId: number | null = null): SpokenRecording => ({
	id: randomUUID(),
	noteId,
	startedAt: Date.UTC(2025, 2, 14, 9, 5, 7),
});
const say = (recordings: SpokenRecordings, what: SpokenRecording, ...parts: string[]) => {
	let size = 0;
	// Each answer is where the next part has to begin: "one " gives 4, and "two " from there gives
	// 8.
	for (const part of parts) size = recordings.keep(what, size, Buffer.from(part));
	return size;
};

test("what was said before a crash has a row after the next start, and is offered once", async () => {
	const { store, told, start, heard } = open();
	say(start(), recording(7), "one ", "two ");
	const next = start();
	const [id] = next.takeUp();
	// takeUp answers before the sound is measured; the duration is written in the background.
	await new Promise(setImmediate);
	expect(store.getTranscriptionById(id!)).toMatchObject({
		status: "failed",
		error_message: "Interrupted",
		note_id: 7,
		timestamp: "2025-03-14 09:05:07",
		has_audio: 1,
		audio_duration_ms: 3000,
	});
	expect(heard(id!)).toBe("one two ");
	expect(told).toContain("transcription-added");
	// The first takeUp has moved the file to its row and emptied its list. A new start finds the
	// row "failed", no longer "processing", so it isn't offered there either.
	expect([next.takeUp(), start().takeUp()]).toEqual([[], []]);
});

test("a part that is sent again, or doesn't follow on what is there, changes nothing", () => {
	const recordings = open().start();
	const spoken = recording();
	expect(say(recordings, spoken, "one ", "two ")).toBe(8);
	// The file holds 8 bytes, so neither 4 nor 99 is its end. Nothing is written, and the answer
	// tells the sender where to go on.
	expect([
		recordings.keep(spoken, 4, Buffer.from("two ")),
		recordings.keep(spoken, 99, Buffer.from("x")),
	]).toEqual([8, 8]);
});

test("rows whose window crashed while their words were recognised are interrupted, finished ones aren't", () => {
	const { store, start, heard } = open();
	const recordings = start();
	const [done, lost] = [1, 2].map(() => {
		const spoken = recording();
		say(recordings, spoken, "words");
		const { id } = store.createPendingTranscription();
		expect(recordings.store(spoken, id, { durationMs: 900 })).toBe(true);
		return id;
	}) as [number, number];
	store.finalizeTranscription(done, { text: "Words" });
	// Both rows are still awaited, but only the one that is "processing" counts as interrupted.
	expect(recordings.takeUp()).toEqual([lost]);
	expect(store.getTranscriptionById(lost)).toMatchObject({
		error_message: "Interrupted",
		audio_duration_ms: 900,
	});
	expect([heard(done), heard(lost)]).toEqual(["words", "words"]);

	// The application itself ends while words are recognised.
	const { id } = store.createPendingTranscription();
	store.updateTranscriptionAudio(id, { hasAudio: true });
	// This has to come before the reset: the constructor remembers rows that are "processing", and
	// takeUp offers them once they are "failed".
	const next = start();
	store.resetStuckTranscriptions();
	expect(next.takeUp()).toEqual([id]);
	const again = start();
	store.createTranscriptionJob({ transcriptionId: id, kind: "initial" });
	expect(again.takeUp()).toEqual([]); // its words come by themselves
});

test("sound whose row was written just before the crash finds that row", () => {
	const { store, start, heard } = open();
	const spoken = recording();
	say(start(), spoken, "words");
	const { id } = store.createPendingTranscription({ clientTranscriptionId: spoken.id });
	// The row is found by the recording's own id, so no second one is made. It is noted both by
	// the constructor and as awaited, yet a set offers it once.
	expect([start().takeUp(), heard(id)]).toEqual([[id], "words"]);
});

test("what two microphones have heard becomes one recording, which players play to its end", async () => {
	const { store, audio, start, heard } = open();
	const recordings = start();
	const [spoken, deleted] = [recording(), recording()];
	// In latin1 each character is one byte, so these four come through unchanged; UTF-8 would make
	// two of each one above 7f.
	const part = Buffer.from("1a45dfa3", "hex").toString("latin1");
	const ids = [spoken, deleted].map((what) => {
		recordings.keep(what, 0, Buffer.from(`${part} one ${part} two`, "latin1"));
		const { id } = store.createPendingTranscription();
		recordings.store(what, id);
		return id;
	}) as [number, number];
	// The joining has already read this sound and waits for its conversion. It looks for the file
	// again before it saves, or the deleted sound would come back.
	audio.deleteAudio(ids[1]);
	await new Promise(setImmediate);
	expect(ids.map(heard)).toEqual(["both parts", ""]);
});

test("discarded sound is gone, all sound means this as well, and no name leads elsewhere", () => {
	const { audio, start } = open();
	const recordings = start();
	const [one, other] = [recording(), recording()];
	for (const spoken of [one, other]) say(recordings, spoken, "words");
	recordings.discard(one);
	audio.deleteAllAudio();
	// The order counts: takeUp creates the folder again when it lists the files.
	expect([existsSync(audio.spokenFolder), recordings.takeUp()]).toEqual([false, []]);
	// The name is checked before any folder or file is touched, and an id with slashes doesn't fit
	// its pattern.
	expect(() => recordings.keep({ ...one, id: "../../notes" }, 0, Buffer.from("x"))).toThrow("No recording");
});
