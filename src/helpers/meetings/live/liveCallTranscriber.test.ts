/*
 * Drives a `LiveCallTranscriber` over sound files on disk, with a mocked engine and a clock that
 * the tests move by hand. `record` begins a call on a microphone file that can grow, `until` lets
 * time and file work take turns, and the assertions read the broadcast updates or the snapshot.
 * Each test gets a new transcriber with an interval of ten seconds. Nobody watches at first, so no
 * pass runs before a page watches or a question asks for one.
 */
import { appendFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { liveCallHandlers } from "#helpers/ipc/meetings/liveCallHandlers.ts";
import type { Recognise } from "#helpers/speech/recognise.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { LiveCallUpdate } from "#types/liveCall.ts";
import { bytesOf } from "#utils/speech/pcmSamples.ts";
import { LiveCallTranscriber } from "./liveCallTranscriber.ts";

const START = 1_800_000_000_000;
const INTERVAL_MS = 10_000;
/**
 * 24,000 samples of 16 bits make a second, so `sound(5)` is 240,000 bytes.
 */
const sound = (seconds: number) => bytesOf(new Int16Array(24_000 * seconds).fill(900));

let updates: LiveCallUpdate[];
let told: boolean[];
let recognise: ReturnType<typeof vi.fn<Recognise>>;
let call: LiveCallTranscriber;
beforeEach(() => {
	// `setImmediate` stays real: `until` needs it to let file reads and writes finish while the
	// mocked clock stands still.
	vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"], now: START });
	updates = [];
	told = [];
	recognise = vi.fn<Recognise>(async () => ({ success: true, text: "words" }));
	call = new LiveCallTranscriber({
		recognise,
		withoutEcho: async (_session, tracks) => [...tracks],
		speechSettings: { getSttNormalizeOptions: () => ({}) },
		broadcastToWindows: (_channel, ...[update]) => void updates.push(update as LiveCallUpdate),
		trayManager: { setLiveCallRecording: (isRecording) => void told.push(isRecording), updateTrayMenu() {} },
		log: silentLog,
	});
	// Comes before any call, so it publishes nothing and the first revision a test sees is 1.
	call.setIntervalSeconds(INTERVAL_MS / 1000);
});
afterEach(() => vi.useRealTimers());

function record(seconds: number, { token = "one", onlyIfIdle = false } = {}) {
	const folder = temporaryFolder();
	const [micPath, systemPath] = [join(folder, "mic"), join(folder, "system")];
	writeFileSync(micPath, sound(seconds));
	// An empty track, so a window asks the engine about the microphone alone.
	writeFileSync(systemPath, "");
	const live = { transcriptionOptions: { provider: "local" }, vadScope: "meeting", onlyIfIdle } as const;
	call.beginBatch({ token, noteId: 7, kind: "meeting", startedAt: START, micPath, systemPath, live });
	return { token, goOn: (more: number) => appendFileSync(micPath, sound(more)) };
}
/** When the lines of each update were said, in seconds of the call. */
const heard = () => updates.flatMap(({ added = [] }) => added.map((line) => (line.timestamp - START) / 1000));
const meta = () => {
	const { meta } = call.snapshot();
	if (!meta.sessionId) throw new Error("No call");
	return meta;
};
/** Time passes only between passes. */
async function until(isSo: () => boolean): Promise<void> {
	// Ten intervals are 100 s of the mocked clock. That clock stands still during a pass, so a
	// pass that hangs runs into the test runner's limit, not into this one.
	const end = Date.now() + 10 * INTERVAL_MS;
	while (!isSo()) {
		if (Date.now() > end) throw new Error(`Not in ten intervals: ${String(isSo)}`);
		if (meta().status !== "transcribing") await vi.advanceTimersByTimeAsync(100);
		await nextTurn();
	}
}

test("who looks late sees the newest words first, then older ones; later passes follow the interval", async () => {
	const { goOn } = record(60);
	await vi.advanceTimersByTimeAsync(2 * INTERVAL_MS);
	expect(recognise).not.toHaveBeenCalled(); // nobody looks
	call.watch(1);
	await until(() => heard().length === 6);
	// The first pass takes the window from 50 to 60 s. Five more follow a second apart, each one
	// window further back, before the ten seconds of rest are over.
	expect(heard()).toEqual([50, 40, 30, 20, 10, 0]);
	expect(call.snapshot().segments.map(({ timestamp }) => timestamp)).toEqual(
		[0, 10, 20, 30, 40, 50].map((seconds) => START + seconds * 1000),
	);
	// Null while an older part is still due, so this waits for the countdown to the next new
	// words.
	await until(() => meta().nextPassAt !== null);
	expect(meta()).toMatchObject({ transcribedThroughSeconds: 60, backfillSeconds: 0, behind: false });
	goOn(5);
	await until(() => heard().length === 7);
	expect(heard().at(-1)).toBe(60);
	expect(updates.map(({ revision }) => revision)).toEqual(updates.map((_update, index) => index + 1));
});

test("a stop ends the pass in flight, and nothing of it is shown", async () => {
	const { token } = record(5);
	const answers: AbortSignal[] = [];
	// The engine answers only when its signal is aborted, and then with success, so the pass
	// itself has to drop the text.
	recognise.mockImplementation(async (_wav, _choice, { signal }) => {
		answers.push(signal!);
		return new Promise((resolve) =>
			signal!.addEventListener("abort", () => resolve({ success: true, text: "late" })),
		);
	});
	call.watch(1);
	await until(() => answers.length === 1);
	// A pass is under way, so the question gets what is known and starts no second one.
	expect(await call.catchUp()).toMatchObject({ ran: false, reason: "busy" });
	call.markFinishing(token);
	await vi.advanceTimersByTimeAsync(2 * INTERVAL_MS);
	expect([meta().status, heard(), answers.length]).toEqual(["finishing", [], 1]);
	// The token of some other call leaves this one as it is.
	call.endBatch("another");
	expect(meta().status).toBe("finishing");
	call.endBatch(token);
	expect([meta().status, meta().active, told]).toEqual(["ended", false, [true, false]]);
});

test("what the engine refuses is heard again an interval later", async () => {
	record(5);
	// Refuses once; the answer from `beforeEach` serves the next pass.
	recognise.mockRejectedValueOnce(new Error("engine is down"));
	call.watch(1);
	await until(() => meta().lastError === "engine is down");
	const failedAt = Date.now();
	await until(() => heard().length === 1);
	// `until` moves the clock in steps of 100 ms, so the time measured may fall a little short of
	// the interval.
	expect(Date.now() - failedAt).toBeGreaterThan(0.9 * INTERVAL_MS);
	expect(meta().lastError).toBeNull();
});

test.each([
	[3, 7],
	[8, 8], // else a slow engine would never rest
])("after %d s of work the next pass begins %d s later", async (took, rest) => {
	record(5);
	recognise.mockImplementation(async () => {
		// Moves the date without firing timers, so the work seems to have taken that long. After 3
		// s the remaining 7 s of the interval are the rest; after 8 s only 2 s would remain, so
		// the rest is as long as the work.
		vi.setSystemTime(Date.now() + took * 1000);
		return { success: true, text: "words" };
	});
	call.watch(1);
	await until(() => heard().length === 1 && meta().nextPassAt !== null);
	const { nextPassAt, lastPassAt } = meta();
	expect(Math.round((nextPassAt! - lastPassAt!) / 1000)).toBe(rest);
});

test("a question waits for the last words, also when nobody watches", async () => {
	const { goOn } = record(15);
	// Fifteen unheard seconds still count as current; one more makes the next question run a pass.
	expect(await call.catchUp()).toMatchObject({ ran: false, reason: "current" });
	goOn(1);
	expect(await call.catchUp()).toMatchObject({ ran: true, reason: "pending", snapshot: { segments: [{}] } });
});

test("who can't be seen watches no longer, nor does a page that is loaded anew", async () => {
	const { windows } = fakeShell();
	const window = windows.create({ width: 1, height: 1 });
	const { page } = window;
	window.show();
	const handlers = liveCallHandlers({
		liveCallTranscriber: call,
		windowManager: { noteLiveCallWatcher() {} },
		windows,
	});
	const { goOn } = record(5);
	await handlers.liveCallWatch.fromPage(page);
	await until(() => heard().length === 1);
	window.hide();
	// Hiding takes the last watcher away, and the countdown goes with it.
	expect(updates.at(-1)?.meta).toMatchObject({ watching: false, nextPassAt: null });
	window.show();
	expect(meta().watching).toBe(true);
	// Showing the window has set a pass without delay, but the clock hasn't moved since. The load
	// ends the watching and clears that timer.
	page.events.emit("loaded");
	window.show();
	goOn(5);
	await vi.advanceTimersByTimeAsync(3 * INTERVAL_MS);
	expect([heard(), meta().watching]).toEqual([[0], false]);
});

test("the next call takes over, but no dictation does; a service's lines come and go", () => {
	record(1);
	record(1, { token: "dictation", onlyIfIdle: true });
	expect(meta().sessionId).toBe("one");
	const engine = { route: "cloud-realtime", provider: "deepgram", model: null } as const;
	call.beginStreaming({ noteId: 8, startedAt: START, engine });
	const line = { text: " Yes. ", source: "mic", timestamp: START + 2000 } as const;
	call.relayFinal(line);
	// Only a blank, so it adds no line.
	call.relayFinal({ ...line, text: " " });
	expect(call.snapshot().segments).toMatchObject([{ text: "Yes.", speaker: "you" }]);
	expect(meta()).toMatchObject({ mode: "stream", transcribedThroughSeconds: 2 });
	call.endStreaming();
	// After the end a new line is refused, yet one already shown can be taken back.
	call.relayFinal(line);
	call.relayRetract(line);
	// The tray hears of one recording, not two, because the second call took over without a pause.
	expect([call.snapshot().segments, updates.at(-1)?.removed?.length, told]).toEqual([[], 1, [true, false]]);
});
