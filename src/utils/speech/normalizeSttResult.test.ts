/*
 * Checks how an engine's raw answer becomes either a success with text or a failure with a
 * message. Bare text and whole result objects go through different functions, and the two
 * detectors for refusals and sound remarks are also tried on their own. The tables expect the same
 * `noSpeech` result however silence is told.
 */
import { expect, test } from "vitest";
import { normalizeProviderSttResult, normalizeSttResult } from "./normalizeSttResult.ts";
import { isLikelySttRefusalOrCommentary, isTranscriptionAnnotationOnly } from "./sttRefusal.ts";

const noSpeech = { success: false, code: "NO_SPEECH_DETECTED", message: "No speech detected" };
/**
 * Reads like a refusal but may have been dictated, so the option `detectRefusal` decides what
 * becomes of it.
 */
const apology = "I'm sorry, I will be late.";
/** Changes a little with each turn, so no exact comparison finds it. */
const drifting = Array.from(
	{ length: 700 },
	(_, turn) => `so we go on and on ${"abcdefgh"[(turn * turn) % 7]}`,
).join(" ");
/**
 * No word occurs twice here, so the loop in the joined text lies in the part behind it.
 */
const speech = Array.from({ length: 450 }, (_, index) => `word${index}`).join(" ");

// 200 times "no" with blanks between are 599 characters; the 8 of "no no no" stay, so 591 are
// removed. A refusal that loops must still be known as one.
test.each([
	["a plain sentence", "  Good morning.  ", {}, { success: true, text: "Good morning." }],
	["no text", 12, {}, noSpeech],
	["blanks", " \n", {}, noSpeech],
	["a remark about a sound", "[Music]", {}, noSpeech],
	["a dictated apology", apology, {}, { success: true, text: apology }],
	["an apology by an engine that chats", apology, { detectRefusal: true }, noSpeech],
	["the same in a loop", `${apology} `.repeat(100), { detectRefusal: true }, noSpeech],
	[
		"a sentence in a loop",
		Array(200).fill("no").join(" "),
		{},
		{ success: true, text: "no no no", repetitionCollapsed: { unit: "no", repeats: 200, removedChars: 591 } },
	],
])("%s", (_case, text, options, expected) => {
	expect(normalizeSttResult(text, options)).toEqual(expected);
});

// The cut text and `removedChars` must add up to the full length, and `uncutText` must hold all of
// it.
test("a loop that drifts is cut, unless the user wants everything; the record keeps it", () => {
	const text = `${speech} ${drifting}`;
	const cut = normalizeSttResult(text);
	if (!cut.success) throw new Error(cut.message);
	expect(cut.text.startsWith("word0 word1 ")).toBe(true);
	expect(cut.loopTruncated?.removedChars).toBe(text.length - cut.text.length);
	expect(cut.uncutText).toBe(text);
	expect(normalizeSttResult(text, { truncateRunaway: false })).toEqual({ success: true, text });
});

// Silence may be told by `error`, `message` or `code`. Another failure keeps its code, and one
// without a word gets a general message.
test.each([
	["nothing", null, noSpeech],
	["silence in the cloud's words", { success: false, error: "No speech detected in audio" }, noSpeech],
	["silence in an engine's words", { success: false, message: "no audio detected" }, noSpeech],
	["silence by its code", { success: false, code: "NO_SPEECH_DETECTED", message: "?" }, noSpeech],
	[
		"another failure",
		{ success: false, code: "AUTH_EXPIRED", message: "Session expired" },
		{ success: false, code: "AUTH_EXPIRED", message: "Session expired" },
	],
	["a failure without a word", { success: false }, { success: false, message: "Transcription failed" }],
	["text without a verdict", { text: " Hi " }, { success: true, text: "Hi" }],
])("an engine answers %s", (_case, result, expected) => {
	expect(normalizeProviderSttResult(result)).toEqual(expected);
});

// The first text has 34 characters; 467 more make 501, and it no longer counts as a refusal.
test.each([
	["I am sorry, I can't process audio.", true],
	[`I am sorry, I can't process audio.${"x".repeat(467)}`, false],
	["NO SPEECH DETECTED", true],
	["The audio files were empty", true],
	["I'm an AI", true],
	["I'm aiming", false],
	["I’m sorry", false],
	["", false],
])("a refusal? %s", (text, expected) => {
	expect(isLikelySttRefusalOrCommentary(text)).toBe(expected);
});

// The two brackets may differ in kind and a full stop may follow, but a word outside them makes it
// speech, and 41 characters inside are too many.
test.each([
	["[Music] [Applause].", true],
	["[Music)", true],
	["()", true],
	["Hello [Music]", false],
	["(laughs) Hello", false],
	["[[Music]]", false],
	["[Music", false],
	[`[${"x".repeat(41)}]`, false],
	["[Music] …", false],
	["", false],
])("only remarks? %s", (text, expected) => {
	expect(isTranscriptionAnnotationOnly(text)).toBe(expected);
});
