/*
 * Drives the audio store against real files in a temporary folder and compares both its answers
 * and what is left on the disk. Before each test a new manager creates the audio folder, so `put`
 * can write there directly, with names and ages of its own choosing. Those file times decide what
 * counts as newest or expired.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { AudioStorageManager } from "./audioStorageManager.ts";

const bytes = new Uint8Array([1, 2, 3]);
let dataPath: string;
let folder: string;
let audio: AudioStorageManager;
beforeEach(() => {
	dataPath = temporaryFolder();
	folder = join(dataPath, "audio");
	audio = new AudioStorageManager(dataPath, silentLog);
});
const put = (name: string, ageDays = 0) => {
	writeFileSync(join(folder, name), bytes);
	// Plain numbers are seconds to utimesSync, not milliseconds.
	const time = Date.now() / 1000 - ageDays * 86_400;
	utimesSync(join(folder, name), time, time);
};

// "soon" doesn't match the date pattern and adds no digits; aac isn't in the table of kinds and
// becomes webm.
test.each([
	["the digits of its row's time", "2025-03-14 09:05:07", "webm", "Corvalen-2025-03-14-09-05-07-42.webm"],
	["its id alone without a time", null, ".MP3", "Corvalen-42.mp3"],
	["the usual kind for one that isn't played", "soon", "aac", "Corvalen-42.webm"],
])("a recording is named by %s", (_case, timestamp, extension, name) => {
	const path = join(folder, name);
	expect(audio.saveAudio(42, bytes, timestamp, extension)).toEqual({ success: true, path });
	expect(Buffer.from(audio.getAudioBuffer(42) ?? [])).toEqual(Buffer.from(bytes));
});

test("a recording finds its own file only, the newest of several, and loses them all", () => {
	put("Corvalen-2025-01-01-00-00-00-14.webm");
	put("4.webm", 2);
	put("Corvalen-2025-01-01-00-00-00-4.wav", 1);
	expect([audio.getAudioMime(4), audio.getAudioMime(5)]).toEqual(["audio/wav", null]);
	// Nothing is found for 5, and zero removed of zero found is a success.
	expect([audio.deleteAudio(4), audio.deleteAudio(5)]).toEqual([{ success: true }, { success: true }]);
	expect(readdirSync(folder)).toEqual(["Corvalen-2025-01-01-00-00-00-14.webm"]);
});

test("a copied file keeps its kind and takes the place of what was there", async () => {
	audio.saveAudio(7, bytes, "2025-01-01 00:00:00");
	const source = join(dataPath, "talk.OGG");
	// The source doesn't exist yet, so the copy fails before the old webm is touched.
	expect(await audio.saveAudioFromFile(7, source)).toEqual({ success: false });
	writeFileSync(source, bytes);
	expect(await audio.saveAudioFromFile(7, source)).toMatchObject({ success: true });
	expect(readdirSync(folder)).toEqual(["Corvalen-7.ogg"]);
});

test("expired sound goes, and its row knows unless newer sound is left", () => {
	const { store } = openTestStore();
	const ids = [1, 2, 3].map(() => store.saveTranscription("text").id);
	for (const id of ids) store.updateTranscriptionAudio(id, { hasAudio: true, provider: "local" });
	put("Corvalen-2024-05-01-10-00-00-1.webm", 8);
	put("2.webm", 8);
	put("Corvalen-2.webm", 1);
	put("3.webm", 6);
	put("notes.txt", 100);
	// Past 3 days are both files of 8 days and the one of 6; past 7 days just the first two.
	expect([audio.countExpired(3, store), audio.countExpired(7, store)]).toEqual([3, 2]);
	// Asking for 30 days doesn't spare the files of 8, because the number is clamped. Kept is 4
	// listed minus 2 expired.
	expect(audio.cleanupExpiredAudio(30, store)).toEqual({ deleted: 2, kept: 2 });
	expect(ids.map((id) => store.getTranscriptionById(id)?.has_audio)).toEqual([0, 1, 1]);
	expect(store.getTranscriptionById(1)?.provider).toBe("local");
});

test("sound from before the clock was put right isn't taken for old", () => {
	// Without fake timers this mocks the date alone; the uptime stays real, so the computer seems
	// to have started 30 days earlier.
	vi.setSystemTime(Date.now() - 30 * 86_400_000);
	const early = new AudioStorageManager(dataPath, silentLog);
	put("5.webm");
	vi.useRealTimers();
	put("6.webm", 8);
	// File 5 dates from before the clock was set and is moved 30 days forward; 6 is dated later
	// and keeps its 8 days.
	expect(early.cleanupExpiredAudio(7)).toEqual({ deleted: 1, kept: 1 });
	expect(audio.cleanupExpiredAudio(7)).toEqual({ deleted: 0, kept: 1 }); // nor at the next start
});

test("all sound is measured and deleted, other files stay, and what resists isn't counted", () => {
	for (const name of ["1.webm", "2.wav", "3.mp3", "notes.txt"]) put(name);
	expect(audio.getStorageUsage()).toEqual({ fileCount: 3, totalBytes: 9 });
	mkdirSync(join(folder, "4.flac")); // can't be deleted as a file
	expect(audio.deleteAllAudio()).toEqual({ deleted: 3 });
	expect(readdirSync(folder)).toEqual(["4.flac", "notes.txt"]);
	expect(audio.storedIds()).toEqual([4]);
});

test("half a file of a crash is cleared away", () => {
	put("Corvalen-9.webm.part");
	// The manager of beforeEach swept the folder before this file was there, so it takes a second
	// start.
	new AudioStorageManager(dataPath, silentLog);
	expect(readdirSync(folder)).toEqual([]);
});
