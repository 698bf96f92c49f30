import { expect, test } from "vitest";
import { buildMentionOptions, findMentionAtCaret, removeMentionText } from "./mention.ts";

test.each([
	["at the very start", "@", { start: 0, query: "" }],
	["in the text", "see @pl", { start: 4, query: "pl" }],
	["with a blank in it", "see @kitchen re", { start: 4, query: "kitchen re" }],
	["of 40 letters", `@${"a".repeat(40)}`, { start: 0, query: "a".repeat(40) }],
	["of 41 letters", `@${"a".repeat(41)}`, null],
	["within a word", "me@pl", null],
	["written wide, behind a word without blanks", "この＠会", { start: 2, query: "会" }],
	["that begins with a blank", "@ pl", null],
	["with two blanks", "@a  b", null],
	["nowhere", "see", null],
])("a mention %s", (_case, text, mention) => {
	expect(findMentionAtCaret(text, text.length)).toEqual(mention);
});

test("nothing is mentioned before the caret", () => {
	expect(findMentionAtCaret("@plan", 0)).toBeNull();
	expect(findMentionAtCaret("@plan", 3)).toEqual({ start: 0, query: "pl" });
});

test.each([
	["at the end", "see |@pl|", "see |"],
	["between blanks", "see |@pl| now", "see |now"],
	["after a line", "|@pl|, now", "|, now"],
])("taken out %s", (_case, marked, expected) => {
	const [before = "", mention = "", after = ""] = marked.split("|");
	const [start, caret] = [before.length, before.length + mention.length];
	const left = removeMentionText(before + mention + after, { start, query: mention.slice(1) }, caret);
	expect(`${left.text.slice(0, left.caret)}|${left.text.slice(left.caret)}`).toBe(expected);
});

test("only what a note has is offered", () => {
	const note = { id: 1, title: "", updatedAt: "", hasTranscript: false, hasSummary: false };
	const parts = (more: object) => buildMentionOptions([{ ...note, ...more }], "?").map(({ part }) => part);
	expect(parts({})).toEqual(["note"]);
	expect(parts({ hasTranscript: true, hasSummary: true })).toEqual(["note", "summary", "transcript"]);
});
