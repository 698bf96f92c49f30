/*
 * Checks how a note's text stays right while others write it too: what the editor has to redraw,
 * where a highlight ends, and how typed words and foreign changes come together. The tests of
 * EditedText set `now` by hand, as typing does, and pass the store's news to `receive`. Those
 * about a crash carry `unsaved` from one instance into `resume` of a second one, which begins with
 * the stored text.
 */
import { expect, test } from "vitest";
import { BODY, EditedText } from "./editedText.ts";
import { findHighlightRun } from "./findHighlightRun.ts";
import { mergePendingEdit, mergePendingTitle } from "./mergePendingEdit.ts";
import { planEditorSync } from "./planEditorSync.ts";

const chip = "[brew:7|Plan|2026-01-31 10:00:00]\n";

// Blanks at the end make no difference by themselves. What is appended counts from the last word
// of the previous text, so its blank lines come along; a text that goes on within the same line is
// replaced.
test.each([
	["Text", "Text\n\n", { kind: "noop" }],
	["Text\n\n", "Text", { kind: "noop" }],
	[null, " \n", { kind: "noop" }],
	["", "Text", { kind: "append", markdown: "Text" }],
	["Text\n\n", `Text\n\n${chip}`, { kind: "append", markdown: `\n\n${chip}` }],
	["Text", "Text and more", { kind: "replace" }],
	["Text", "Other\n\nText", { kind: "replace" }],
])("from %j to %j", (previous, next, plan) => {
	expect(planEditorSync(previous, next)).toEqual(plan);
});

// A run takes at least five signs, so "====" fails by its length. "===x===" is refused at 0 for
// the sign behind the marks, and at 1 for the one before them.
test.each([
	["==x==", 0, "x"],
	["a ==b c== d", 2, "b c"],
	["==x==y==", 0, "x"],
	["a == b == c", 2, undefined],
	["====", 0, undefined],
	["===x===", 0, undefined],
	["===x===", 1, undefined],
	["==x ==", 0, undefined],
	["==a\nb==", 0, undefined],
	["==open", 0, undefined],
	["==x==", -1, undefined],
])("the highlight of %j at %i holds %j", (text, pos, content) => {
	const run = findHighlightRun(text, pos, text.length);
	expect(run ? text.slice(run.contentStart, run.contentEnd) : undefined).toBe(content);
});

/**
 * Each case overrides only what differs from this: one word typed, nothing new from outside.
 */
const typed = { base: "One", local: "One two", incoming: "One" };
test.each([
	["the echo of the own save", { incoming: "One t", ownWrite: "One t" }, "One two", "own_write"],
	["nothing new outside", {}, "One two", "unchanged"],
	["nothing typed here", { local: "One", incoming: "Other" }, "Other", "local_clean"],
	["rewritten outside", { incoming: "Other" }, "One two", "not_append"],
	["continued on the same line", { incoming: "One three" }, "One two", "not_block"],
	["there already", { local: `One two\n\n${chip}`, incoming: `One\n\n${chip}` }, null, "already_present"],
	["a new block", { base: "One\n\n\n", incoming: `One\n\n${chip}` }, `One two\n\n${chip}`, "appended"],
	["a new block after CRLF", { incoming: "One\r\n\r\nNew" }, "One two\r\n\r\nNew", "appended"],
	["the first block", { base: null, incoming: chip }, `One two\n\n${chip}`, "appended"],
])("%s", (_case, change, content, reason) => {
	const input = { ...typed, ...change };
	// A null in the table means that the typed text comes back unchanged.
	expect(mergePendingEdit(input)).toEqual({ content: content ?? input.local, reason });
});

// Unlike bodies, titles aren't mixed: one of the two is kept whole.
test("a title that was retyped stays", () => {
	expect(mergePendingTitle("Old", "Old", "New")).toBe("New");
	expect(mergePendingTitle("Old", "Mine", "New")).toBe("Mine");
});

type Step = ["typed" | "told" | "refused", string] | ["saved"];
// With two saves under way, the echo of the first only shortens the list of sent texts. Were it
// merged, the typed "A" would equal the base "A", count as untouched, and the deleted "helo" would
// return. In the case of the overwritten block, "AB" is still under way when "C" is merged in, so
// the joined text needs a save of its own.
test.each<[string, Step[], string, { isUnsaved: boolean }]>([
	["news from before the own save", [["typed", "AB"], ["saved"], ["told", "A"]], "AB", { isUnsaved: false }],
	[
		"the echo of the first of two saves",
		[["typed", "A\n\nhelo"], ["saved"], ["typed", "A"], ["saved"], ["told", "A\n\nhelo"]],
		"A",
		{ isUnsaved: false },
	],
	[
		"typed and taken back while rewritten",
		[
			["typed", "AB"],
			["typed", "A"],
			["told", "C"],
		],
		"C",
		{ isUnsaved: false },
	],
	[
		"a block that the own save overwrote",
		[["typed", "AB"], ["saved"], ["told", "A\n\nC"]],
		"AB\n\nC",
		{ isUnsaved: true },
	],
	["a refused save", [["typed", "AB"], ["saved"], ["refused", "AB"]], "AB", { isUnsaved: true }],
])("%s", (_case, steps, now, { isUnsaved }) => {
	const text = new EditedText("A", BODY);
	for (const [step, value = ""] of steps) {
		if (step === "typed") text.now = value;
		else if (step === "saved") text.send();
		else if (step === "told") text.receive(value);
		else text.takeBack(value);
	}
	// `isUnsaved` compares with the last text sent, and with the last one reported only when none
	// is under way. That is why a refused save has to be taken back: "AB" is then compared with
	// "A" again.
	expect([text.now, text.isUnsaved]).toEqual([now, isUnsaved]);
});

// The columns are the common base, the typed text, what others stored, and the result. Where both
// changed the same words the typed ones win, but the others' changes elsewhere still come in: "one
// and" stays beside their "2". Blanks at the end of the typed text survive, as in "one two ".
test.each([
	["lines of others", "one\ntwo\nthree", "one\ntwo\nthree and", "One\ntwo\nthree", "One\ntwo\nthree and"],
	[
		"changes of others above and below",
		"one\ntwo\nthree",
		"one\ntwo and\nthree",
		"1\ntwo\n3",
		"1\ntwo and\n3",
	],
	["a line of others between two", "one\ntwo\nthree", "1\ntwo\n3", "one\n2\nthree", "1\n2\n3"],
	["others' changes of this line and another", "one\ntwo", "one and\ntwo", "other\n2", "one and\n2"],
	["a block of others", "one", "one two", "one\n\nnew", "one two\n\nnew"],
	["a title of others", "one ", "one two ", "New\n\none", "New\n\none two "],
	[
		"a title written by who doesn't know this line yet",
		"one\n\ntw",
		"one\n\ntwo",
		"New\n\none",
		"New\n\none\n\ntwo",
	],
	["words of others at the same place", "one", "one two", "one new", "one two new"],
	["a line of others above this one", "one", "two one", "New\n\none", "New\n\ntwo one"],
	["a line of others above one that became another", "- one", "one", "New\n\n- one", "New\n\none"],
	["words of others between two", "one two three", "1 two 3", "one and two three", "1 and two 3"],
	[
		"words of others without blanks",
		"来週椅子を買う。",
		"来週新しい椅子を買う。",
		"再来週椅子を探す。",
		"再来週新しい椅子を探す。",
	],
	[
		"a word of others in a line that is struck out",
		"one\n\ntwo\n\nthree",
		"one\n\nthree",
		"one\n\ntwo 2\n\nthree",
		"one\n\n 2\n\nthree",
	],
	["a word of others between two that became one", "word1 word2", "other2", "word1 and word2", "other2 and"],
	["what others add to the line that both changed", "one", "one two", "other\nnew", "one two\nnew"],
	["a line of others that stands there already", "ok\none", "ok\none two", "ok\none\nok", "ok\none two\nok"],
	["the same words", "one", "one two", "one two", "one two"],
	["the same line", "one", "one two", "other", "one two"],
])("typing goes on beside %s", (_case, base, typed, told, now) => {
	const text = new EditedText(base, BODY);
	text.now = typed;
	// Nothing was sent, so even a text equal to the typed one is merged and not taken for an echo.
	text.receive(told);
	expect(text.now).toBe(now);
});

test.each([
	["words of a paragraph", " "],
	["paragraphs", "\n\n"],
])("others change the first and the last of 1,500 %s while somebody types between them", (_case, between) => {
	const words = Array.from({ length: 1500 }, (_, at) => `word${at}`);
	const text = new EditedText(words.join(between), BODY);
	text.now = words.with(700, "typed").join(between);
	// A new first word and a corrected last one leave no common beginning or end to cut off, so
	// the merge has to deal with the whole length.
	text.receive(["new", ...words.with(-1, "corrected")].join(between));
	expect(text.now).toBe(["new", ...words.with(700, "typed").with(-1, "corrected")].join(between));
});

test("others add 500 words at each side of the one that is typed", () => {
	const minutes = Array.from({ length: 500 }, (_, at) => `word${at}`).join(" ");
	const text = new EditedText("Plan now End", BODY);
	text.now = "Plan nowhere End";
	// Of the three words in the base, only "now" is still there unchanged, between two equal runs
	// of 500 words.
	text.receive(`The plan ${minutes} now ${minutes} Ends`);
	expect(text.now).toBe(`The plan ${minutes} nowhere ${minutes} Ends`);
});

// The untouched note is known by its sign and simply gets the typed text. "one twelve" shares "tw"
// with the typed "two", two letters of three and so at least half: the words count as stored and
// aren't added again. "other" holds none of them, so "two" goes below.
test.each([
	["as it was", "one", "one two"],
	["with the own words already", "one two", "one two"],
	["with another block", "one\n\nnew", "one two\n\nnew"],
	["rewritten", "other", "other\n\ntwo"],
	["stored, with more below", "one two\n\nthree", "one two\n\nthree"],
	["stored later than their copy", "one twelve", "one twelve"],
])("after a crash the words come back into a note that is %s", (_case, stored, now) => {
	const typed = new EditedText("one", BODY);
	typed.now = "one two";
	const next = new EditedText(stored, BODY);
	next.resume(typed.unsaved);
	expect(next.now).toBe(now);
});

test("after a crash an item of a list stands beside the one that others wrote in its place", () => {
	const typed = new EditedText("List", BODY);
	typed.now = "List\n- [ ] milk";
	const next = new EditedText("List\n- [ ] eggs", BODY);
	// Both items begin with "- [ ] ", but signs and blanks don't count as stored letters.
	// Otherwise "milk" would be taken for saved and lost.
	next.resume(typed.unsaved);
	// Either order will do, as long as both items are there.
	expect(next.now).toMatch(/eggs[^]*milk|milk[^]*eggs/);
});
