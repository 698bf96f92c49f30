/*
 * Drives `DictationPreview` under a fake clock, with a window and a recogniser that only record
 * what they are asked. `hear` feeds sound, `wait` lets time pass, and the tests settle entries of
 * `requests` by hand, which lets an answer come late. What the window was told collects in
 * `shown`, in order.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DictationPreview } from "./dictationPreview.ts";

/** What the engine was asked, oldest first; the test answers. */
let requests: { seconds: number; signal?: AbortSignal; answer: (text: string) => void }[];
/** What the window was told. */
let shown: string[];
let preview: DictationPreview;

beforeEach(() => {
	vi.useFakeTimers();
	requests = [];
	shown = [];
	const tell = (text: string) => void shown.push(text);
	preview = new DictationPreview({
		windowManager: {
			showTranscriptionPreview: async () => tell("open"),
			appendTranscriptionPreview: tell,
			holdTranscriptionPreview: ({ showCleanup } = {}) => tell(showCleanup ? "polishing" : "held"),
			completeTranscriptionPreview: (text) => tell(`final: ${text}`),
			hideTranscriptionPreview: () => tell("closed"),
			// This error differs from the preview's own refusal, so a test can tell whether a call
			// got through to the window.
			resizeTranscriptionPreview: () => ({ success: false, error: "no window" }),
		},
		recognise: (audio, _choice, { signal }) =>
			new Promise((resolve) => {
				// Takes off 44 bytes of header and divides by 16,000 samples of 2 bytes: 48,044
				// bytes are 1.5 seconds.
				const seconds = (audio.length - 44) / 32_000;
				requests.push({ seconds, signal, answer: (text) => resolve({ success: true, text }) });
			}),
		log: { warn: () => {}, error: () => {} },
	});
});
afterEach(() => {
	// Comes before the real clock returns, while the preview still runs on the fake one.
	preview.hide();
	vi.useRealTimers();
});

const start = () => preview.start({ provider: "whisper", model: "base" });
const hear = (seconds: number, loudness = 1000) =>
	preview.hear(new Uint8Array(new Int16Array(seconds * 16_000).fill(loudness).buffer));
/**
 * The async variant also lets pending promises settle, so answers given before it reach the
 * window.
 */
const wait = () => vi.advanceTimersByTimeAsync(1500);

test("each pass covers what was said since the last one, and none outlives the recording", async () => {
	hear(1); // before the start
	start();
	hear(1);
	hear(0.5);
	await wait();
	requests[0]?.answer(" we need \n");
	await wait();
	hear(1);
	await wait();
	hear(1);
	preview.stop({ showCleanup: true });
	// The first pass has 1 + 0.5 seconds, without the second heard before the start. The last
	// second heard before `stop` gets no pass.
	expect(requests.map(({ seconds, signal }) => [seconds, signal?.aborted])).toEqual([
		[1.5, true],
		[1, true],
	]);
	requests[1]?.answer("late");
	hear(1);
	await wait();
	preview.complete("We need new chairs.");
	expect(requests).toHaveLength(2);
	expect(shown).toEqual(["open", "we need", "polishing", "final: We need new chairs."]);
});

test("silence costs no recognition", async () => {
	start();
	// A level of 50, against the 1000 that `hear` uses elsewhere.
	hear(2, 50);
	await wait();
	preview.stop();
	expect(requests).toEqual([]);
	expect(shown).toEqual(["open", "held"]);
});

test("late words don't reach the next dictation", async () => {
	start();
	hear(1);
	await wait();
	// Starts anew without a stop, while the first request is still unanswered.
	start();
	hear(1);
	await wait(); // the next dictation has a pass of its own
	requests[0]?.answer("old");
	requests[1]?.answer("new");
	await wait();
	expect(shown).toEqual(["open", "open", "new"]);
});

test("no text closes the preview, which then has no size", async () => {
	start();
	expect(preview.resize(420, 100)).toEqual({ success: false, error: "no window" });
	preview.complete("  ");
	// The blank text has ended the session, so the window is no longer asked.
	expect(preview.resize(420, 100)).toEqual({ success: false, error: "Preview session not active" });
	preview.stop();
	preview.complete("Late.");
	expect(shown).toEqual(["open", "closed"]);
});
