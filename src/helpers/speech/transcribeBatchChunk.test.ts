/*
 * Checks how one piece of a recording is passed on to an engine and what becomes of the answer.
 * `recognise` is a mock, so no sound is decoded: the first table looks at the choice it receives,
 * the second at how its answers and failures are turned into results. The last test makes sure
 * that options without a route never reach it.
 */
import { expect, test, vi } from "vitest";
import type { BatchTranscriptionOptions } from "#types/meetings.ts";
import type { Recognise, SpeechAnswer } from "./recognise.ts";
import { transcribeBatchChunk } from "./transcribeBatchChunk.ts";

/**
 * Shared by all tests here, which is why one looks at the last call and another clears the calls
 * first.
 */
const recognise = vi.fn<Recognise>();
const ask = async (
	options: Partial<BatchTranscriptionOptions>,
	answer: SpeechAnswer | Error,
	isDictation = false,
) => {
	// Each answer is used up by one call, so a row can't inherit that of the row before.
	if (answer instanceof Error) recognise.mockRejectedValueOnce(answer);
	else recognise.mockResolvedValueOnce(answer);
	const needs = { recognise, speechSettings: { getSttNormalizeOptions: () => ({}) } };
	// The provider is "cloud" unless a row says otherwise, and then a mode is needed for the piece
	// to go anywhere.
	const asked = { provider: "cloud", ...options } as BatchTranscriptionOptions;
	return transcribeBatchChunk(new Uint8Array(2), asked, { context: "meeting", isDictation }, needs);
};
const heard = { success: true, text: "Hi." };
const hints = { language: "en", initialPrompt: "Zed" };

test.each<[Partial<BatchTranscriptionOptions>, object, isDictation?: boolean]>([
	[
		{ provider: "local", localModel: "small", ...hints },
		{ hearer: { route: "whisper", model: "small" }, ...hints },
	],
	[{ provider: "local", localProvider: "nvidia" }, { hearer: { route: "parakeet" } }],
	[
		{ mode: "byok", cloudProvider: "groq", cloudModel: "m", ...hints },
		{ hearer: { route: "ownKey", provider: "groq", model: "m" }, language: "en" },
	],
	[
		{ mode: "byok", cloudProvider: "openai", ...hints },
		{ hearer: { route: "ownKey", provider: "openai" }, ...hints },
		true,
	],
	[
		{ mode: "byok", cloudProvider: "openrouter", ...hints },
		{ hearer: { route: "ownKey", provider: "openrouter" }, ...hints },
	],
])("a piece of a recording for %j goes to %j", async (options, choice, isDictation) => {
	expect(await ask(options, heard, isDictation)).toEqual(heard);
	// The first argument is the sound, which is left out. Matching is partial: a row names what
	// has to be in the choice, and further fields don't make it fail.
	expect(recognise.mock.lastCall?.slice(1)).toMatchObject([choice, { context: "meeting", isPiece: true }]);
});

/**
 * The position in the list serves as start time, so the lines that are kept can be told apart from
 * those dropped.
 */
const lines = (...texts: string[]) => texts.map((text, start) => ({ text, start }));
const noSpeech = { success: false, code: "NO_SPEECH_DETECTED", message: "No speech detected" };
/**
 * Forty repetitions are far beyond what speech explains; three of them are expected to stay, in
 * the text as in the lines.
 */
const loop = Array.from({ length: 40 }, () => "Thank you.");
test.each<[string, SpeechAnswer | Error, object]>([
	[
		"keeps when something was said",
		{ ...heard, segments: lines("Hi.") },
		{ ...heard, segments: lines("Hi.") },
	],
	[
		"loses repetitions in text and lines alike",
		{ success: true, text: loop.join(" "), segments: lines(...loop) },
		{ text: "Thank you. Thank you. Thank you.", segments: lines(...loop.slice(0, 3)) },
	],
	["may be silent", { success: false, message: "No audio detected" }, noSpeech],
	["may be empty", { success: true, text: "" }, noSpeech],
	["may fail", new Error("Corvalen API URL not configured"), { message: "Corvalen API URL not configured" }],
])("a piece %s", async (_case, answer, expected) => {
	// A rejected `recognise` is expected here as an ordinary result with a message: the call
	// itself must not reject.
	expect(await ask({ mode: "orvasi" }, answer)).toMatchObject(expected);
});

test("without a way to go a piece goes nowhere", async () => {
	recognise.mockClear();
	// The default provider isn't local and no mode is given, which is the combination that is
	// refused.
	const message = "Unsupported batch transcription options";
	expect(await ask({}, heard)).toEqual({ success: false, message });
	expect(recognise).not.toHaveBeenCalled();
});
