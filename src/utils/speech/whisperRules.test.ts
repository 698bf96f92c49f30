/*
 * Pins down the rules around a local whisper server without starting one: each test hands plain
 * values to imported functions and compares what comes back. The cases follow a recognition from
 * its preparation (threads, arguments, voice detection) through failure messages to the reply and
 * the joining of pieces. Nothing is mocked; the only values shared between tests are constants.
 */
import { expect, test } from "vitest";
import { lastWords } from "./lastWords.ts";
import { findSpeechFailure, isWhisperServerGoneError } from "./localSpeechFailures.ts";
import { joinHeardPieces, parseWhisperResult } from "./parseWhisperResult.ts";
import { buildWhisperServerArgs, getVadSignature, resolveWhisperThreads } from "./whisperServerArgs.ts";
import {
	resolveContextSileroEnabled,
	resolveWhisperVadSettings,
	sanitizeWhisperVadConfig,
} from "./whisperVad.ts";

// Zero isn't a usable count, so it is taken as 4 processors; 4 - 2 = 2 is then raised to the
// minimum of 4. With 8 processors 6 threads remain, and 32 - 2 = 30 is cut to 8.
test.each([
	[0, 4],
	[1, 4],
	[8, 6],
	[32, 8],
])("%i processors run %i threads", (processors, threads) => {
	expect(resolveWhisperThreads(processors)).toBe(threads);
});

test("the server's command line", () => {
	const options = { modelPath: "/m/ggml-base.bin", port: 8178, path: "/p", threads: 6 };
	const plain =
		"--model /m/ggml-base.bin --host 127.0.0.1 --port 8178 --request-path /p --threads 6 --language auto --max-context 64";
	// Voice detection that is switched on but has no model path adds no flags at all.
	expect(buildWhisperServerArgs({ ...options, vadEnabled: true }).join(" ")).toBe(plain);
	// No vadConfig is given, so these numbers are the defaults that sanitizing fills in.
	expect(buildWhisperServerArgs({ ...options, vadEnabled: true, vadModelPath: "/v.bin" }).join(" ")).toBe(
		`${plain} --vad --vad-model /v.bin --vad-threshold 0.5 --vad-min-speech-duration-ms 250 ` +
			"--vad-min-silence-duration-ms 200 --vad-max-speech-duration-s 30 --vad-speech-pad-ms 100 --vad-samples-overlap 0.5",
	);
});

test("equal settings have equal signatures, whatever their order", () => {
	const vad = { vadEnabled: true, vadModelPath: "/v.bin" };
	const { threshold, ...others } = sanitizeWhisperVadConfig();
	// The spread puts threshold last. Sanitizing rebuilds the object in its own field order before
	// it becomes text, so the order given here can't show, and a config left out equals the
	// defaults spelled out.
	expect(getVadSignature({ ...vad, vadConfig: { ...others, threshold } })).toBe(getVadSignature(vad));
	expect(getVadSignature({ ...vad, vadConfig: { ...others, threshold: 0.6 } })).not.toBe(
		getVadSignature(vad),
	);
	expect(getVadSignature({ ...vad, vadEnabled: false })).toBe("vad:off");
});

test("only false switches a context's voice detection off", () => {
	// The text "no" is not the value false, so the meeting switch stays on; the threshold of 2 is
	// pulled back to its upper limit.
	const settings = resolveWhisperVadSettings({
		meetingSileroEnabled: "no",
		dictationSileroEnabled: false,
		threshold: 2,
	});
	expect(settings.threshold).toBe(0.95);
	// Without a context, dictation is meant, and its switch is off here.
	expect(resolveContextSileroEnabled(settings)).toBe(false);
	expect(resolveContextSileroEnabled(settings, "meeting")).toBe(true);
	// The cast lets an unknown context through; its setting is undefined, which isn't false
	// either.
	expect(resolveContextSileroEnabled(settings, "another" as "meeting")).toBe(true);
});

// A cancelled request doesn't count as a lost server even though its message also contains "socket
// hang up". A status of 500 is an answer, so the server is still there.
test.each([
	["read ECONNRESET", true],
	["whisper-server request failed: socket hang up", true],
	["connect ECONNREFUSED 127.0.0.1:8178", true],
	["whisper-server is not running", true],
	["Transcription cancelled: socket hang up", false],
	["whisper-server returned status 500: x", false],
])("%s: gone %s", (message, isGone) => {
	expect(isWhisperServerGoneError(new Error(message))).toBe(isGone);
});

// Null is an expected result: a timeout has no code of its own. Where a startup message also tells
// of a whisper context that couldn't be initialized, the model gets the blame, not a crash.
test.each([
	["whisper", "FFmpeg not found - required for audio conversion", "ffmpeg_not_found"],
	["whisper", "FFmpeg exited with code 1: Invalid data", "ffmpeg_error"],
	["whisper", "whisper-server binary not found. Please ensure", "whisper_not_found"],
	["whisper", "Audio buffer is empty - no audio data received", "no_audio_data"],
	["whisper", 'Whisper model "base" not downloaded.', "model_not_found"],
	["whisper", "process died during startup: x\nerror: failed to initialize whisper context", "model_damaged"],
	["whisper", "whisper-server request failed: socket hang up", "engine_crashed"],
	["whisper", "whisper-server request timed out", null],
	["parakeet", "sherpa-onnx binary not found.", "parakeet_not_found"],
	["parakeet", "Audio buffer is empty", null],
] as const)("%s: %s", (engine, message, code) => {
	expect(findSpeechFailure(engine, new Error(message))).toBe(code);
});

const chatter = Array.from({ length: 50 }, (_, line) => `whisper_model_load: n_line = ${line}`).join("\n");
// The long row has 190 + 1 + 9 + 1 + 6 = 207 characters, over the 200 that fit, so its first line
// goes as a whole. A single line of 300 is cut instead of dropped.
test.each([
	[
		"a paragraph of its own",
		`${chatter}\n\ncouldn't bind to server socket\n\n`,
		"couldn't bind to server socket",
	],
	["the last lines", "loading model\nbad magic\nfailed\n", "loading model\nbad magic\nfailed"],
	["as many as people read", `${"x".repeat(190)}\nbad magic\nfailed`, "bad magic\nfailed"],
	["one long line", "x".repeat(300), "x".repeat(200)],
	["nothing", "\n", ""],
])("why a program gave up stands at its end: %s", (_case, output, expected) => {
	expect(lastWords(output)).toBe(expected);
});

const noAudio = { success: false, message: "No audio detected" };
// A blank marker means silence only when it is the whole text. Segments need words and times to be
// kept, and a reply without a usable one has no segments in its result.
test.each([
	[
		"line feeds and double blanks",
		{ text: " Hello\n big  world\n" },
		{ success: true, text: "Hello big world" },
	],
	[
		"lines of a script without blanks",
		{ text: "天気がいいので\n散歩に行きます。\n OK.\n" },
		{ success: true, text: "天気がいいので散歩に行きます。OK." },
	],
	["nothing but a marker", { text: " [BLANK_AUDIO] \n" }, noAudio],
	[
		"a marker within speech stays",
		{ text: "a [BLANK_AUDIO] b" },
		{ success: true, text: "a [BLANK_AUDIO] b" },
	],
	["no text", { text: 7 }, noAudio],
	[
		"the command line's form",
		{ transcription: [{ text: " One" }, { text: " two" }] },
		{ success: true, text: "One two" },
	],
	["text in place of JSON", "just words", { success: true, text: "just words" }],
	[
		"segments without words or place",
		{
			text: "a",
			segments: [{ text: " a\n", start: 0, end: 1 }, { text: "[BLANK_AUDIO]", start: 1 }, { text: "b" }],
		},
		{ success: true, text: "a", segments: [{ text: "a", start: 0, end: 1 }] },
	],
	["no usable segment", { text: "a", segments: [{ text: "a" }] }, { success: true, text: "a" }],
])("a reply: %s", (_case, reply, expected) => {
	expect(parseWhisperResult(reply)).toEqual(expected);
});

test("pieces of a recording become one answer, silent ones left out", () => {
	const spoken = { success: true, text: "b", segments: [{ text: "b", start: 1, end: 2 }] };
	// Times within a piece count from its own beginning, so 1 and 2 become 601 and 602. The first
	// piece has text but no segments and adds none.
	expect(
		joinHeardPieces([
			{ start: 0, result: { success: true, text: "a" } },
			{ start: 300, result: noAudio },
			{ start: 600, result: spoken },
		]),
	).toEqual({ success: true, text: "a b", segments: [{ text: "b", start: 601, end: 602 }] });
	expect(joinHeardPieces([{ start: 0, result: noAudio }])).toEqual(noAudio);
	const lost = { start: 300, result: null };
	// A null result is a lost piece, not a silent one: the marker stands in its place and the
	// answer is flagged incomplete.
	expect(joinHeardPieces([{ start: 0, result: spoken }, lost], "[lost]")).toMatchObject({
		text: "b [lost]",
		incomplete: true,
	});
});
