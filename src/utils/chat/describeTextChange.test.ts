/*
 * Draws a described change as plain text, so that a whole comparison can be read as one expected
 * string. Each case gives the text before and after, the drawing, and the two counts: lines that
 * go, and lines that lose words.
 */
import { expect, test } from "vitest";
import { describeTextChange } from "./describeTextChange.ts";

/**
 * Both ends count: list(6, 9) has four lines.
 */
const list = (from: number, to: number) =>
	Array.from({ length: to - from + 1 }, (_, at) => `- Thing ${from + at}`).join("\n");
/**
 * Nine repeats make far more than 24 words and signs, so the stretch that stays is shortened in
 * its middle.
 */
const prose = `We met at nine. ${"The harbour was calm and everybody had slept well. ".repeat(9)}Then we left.`;

/** Words that go in brackets, new ones with a plus, stretches that stay as their length. */
const drawn = (before: string, after: string) => {
	const { rows, removed, changed } = describeTextChange(before, after);
	const signs = { kept: ["", ""], gone: ["[", "]"], new: ["+", "+"] };
	const lines = rows.map((row) =>
		typeof row === "number" ? `(${row})` : row.map(({ is, text }) => signs[is].join(text)).join(""),
	);
	return [lines.join("\n"), removed, changed];
};

// Lines that share too few words aren't paired: "Last" and "The last" differ in case, so one goes
// and one comes. A line that only gains words, as with the milk, adds to neither count. Lines
// without a visible sign, U+2800 included, are left out before comparing, so the last case has
// three equal lines and no change.
test.each([
	[
		"one line in place of a list",
		list(1, 3),
		"- Lamp",
		"[- Thing 1]\n[- Thing 2]\n[- Thing 3]\n+- Lamp+",
		3,
		0,
	],
	["a line below a long list", list(1, 9), `${list(1, 9)}\n- Lamp`, "(8)\n- Thing 9\n+- Lamp+", 0, 0],
	["a line above it", list(1, 9), `- Lamp\n\n${list(1, 9)}`, "+- Lamp+\n- Thing 1\n(8)", 0, 0],
	[
		"one of many alike",
		list(1, 9),
		`${list(1, 4)}\n${list(6, 9)}`,
		"(3)\n- Thing 4\n[- Thing 5]\n- Thing 6\n(3)",
		1,
		0,
	],
	[
		"the first and the last line of a very long note",
		`Open\n${list(1, 900)}\nLast`,
		`New\nOpen\n${list(1, 900)}\nThe last`,
		"+New+\nOpen\n(899)\n- Thing 900\n[Last]\n+The last+",
		1,
		0,
	],
	["a word", "Call Ann on Tuesday.", "Call Ann on Friday.", "Call Ann on [Tuesday]+Friday+.", 0, 1],
	["more words in a line", "- eggs", "- eggs, milk", "- eggs+, milk+", 0, 0],
	["without blanks between words", "四月の予算会議", "五月の予算会議", "[四月]+五月+の予算会議", 0, 1],
	[
		"the last sentence of a long paragraph",
		prose,
		prose.replace(" Then we left.", ""),
		"We met at nine. The harbour was calm and everybody had … well. The harbour was calm and everybody had slept well. [Then we left.]",
		0,
		1,
	],
	["empty lines only", "one\n\ntwo\n\u2800\nthree", "one\ntwo\nthree\n", "(3)", 0, 0],
])("a change is shown by what goes and comes: %s", (_case, before, after, lines, removed, changed) => {
	expect(drawn(before, after)).toEqual([lines, removed, changed]);
});
