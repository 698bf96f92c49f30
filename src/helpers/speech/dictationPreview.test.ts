import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { sanitizeWhisperVadConfig } from "#utils/speech/whisperVad.ts";
import { DictationPreview } from "./dictationPreview.ts";
import { ParakeetManager } from "./parakeetManager.ts";

/** What the engine was asked, oldest first; the test answers. */
let requests: { seconds: number; answer: (text: string) => void }[];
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
			resizeTranscriptionPreview: () => ({ success: false, error: "no window" }),
		},
		whisperManager: {
			transcribeLocalWhisper: (audio) =>
				new Promise((resolve) => {
					const seconds = ((audio as Uint8Array).length - 44) / 32_000;
					requests.push({ seconds, answer: (text) => resolve({ success: true, text }) });
				}),
		},
		parakeetManager: new ParakeetManager({ resourcesPath: null, packaged: false }),
		speechSettings: {
			getWhisperVadOptionsForContext: () => ({ vadEnabled: true, vadConfig: sanitizeWhisperVadConfig() }),
		},
		log: { warn: () => {}, error: () => {} },
	});
});
afterEach(() => {
	preview.hide();
	vi.useRealTimers();
});

const start = () => preview.start({ provider: "whisper", model: "base" });
const hear = (seconds: number, loudness = 1000) =>
	preview.hear(new Uint8Array(new Int16Array(seconds * 16_000).fill(loudness).buffer));
const wait = () => vi.advanceTimersByTimeAsync(1500);

test("each pass covers what was said since the last one, and the last words come with the stop", async () => {
	hear(1); // before the start
	start();
	hear(1);
	hear(0.5);
	await wait();
	requests[0]?.answer(" we need \n");
	await wait();
	hear(1);
	const stopped = preview.stop({ showCleanup: true });
	requests[1]?.answer("new chairs");
	await stopped;
	hear(1);
	preview.complete("We need new chairs.");
	await wait();
	expect(requests.map(({ seconds }) => seconds)).toEqual([1.5, 1]);
	expect(shown).toEqual(["open", "we need", "new chairs", "polishing", "final: We need new chairs."]);
});

test("silence costs no recognition", async () => {
	start();
	hear(2, 50);
	await wait();
	await preview.stop();
	expect(requests).toEqual([]);
	expect(shown).toEqual(["open", "held"]);
});

test("late words neither reach the next dictation nor a finished text", async () => {
	start();
	hear(1);
	await wait();
	start();
	hear(1);
	await wait(); // the next dictation has a pass of its own
	requests[0]?.answer("old");
	await preview.stop(); // without a second pass
	preview.complete("Done.");
	requests[1]?.answer("late");
	await wait();
	expect(requests).toHaveLength(2);
	expect(shown).toEqual(["open", "open", "held", "final: Done."]);
});

test("no text closes the preview, which then has no size", async () => {
	start();
	expect(preview.resize(420, 100)).toEqual({ success: false, error: "no window" });
	preview.complete("  ");
	expect(preview.resize(420, 100)).toEqual({ success: false, error: "Preview session not active" });
	await preview.stop();
	preview.complete("Late.");
	expect(shown).toEqual(["open", "closed"]);
});
