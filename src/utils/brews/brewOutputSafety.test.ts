/*
 * Runs a model's Markdown through chip removal and rewriting, and compares the text together with
 * the kinds of change, in the order first met.
 */
import { expect, test } from "vitest";
import { prepareBrewForNoteBody } from "./brewOutputSafety.ts";

// An empty first cell is named by its row's position, hence "Row 2". Three backticks don't close a
// fence of four, so the quote mark after them stays. A removed chip isn't listed as a change.
test.each([
	[
		"| Name | Role |\n|---|:--:|\n| Ann | Lead |\n|  | Scribe |",
		"- Ann\n  - Role: Lead\n- Row 2\n  - Role: Scribe",
		["table"],
	],
	["|a|\n|--|\n|x|y|\n\nz", "- x\n  - y\n\nz", ["table"]],
	["a|b\n--|--\nx \\| y|`p \\|\\| q\\|`", "- x | y\n  - b: `p || q|`", ["table"]],
	["|a|b|\n|-|-|", "|a|b|\n|-|-|", []],
	["a | b\nc", "a | b\nc", []],
	["```\n|a|\n|--|\n---\n> q\n``\n```\n> q", "```\n|a|\n|--|\n---\n> q\n``\n```\nq", ["quote"]],
	["````\n```\n> q", "````\n```\n> q", []],
	["---\na\n\n***\nb", "a\n\nb", ["rule"]],
	["Title\n---\n\n- - -", "Title\n---\n\n- - -", []],
	["> one \n>> two\n    > code\n\n|a|\n|--|", "one\n> two\n    > code", ["quote", "table"]],
	["a [brew:7|x|y] b", "a  b", []],
	[undefined, "", []],
])("%j", (markdown, text, changes) => {
	expect(prepareBrewForNoteBody(markdown)).toEqual({ text, changes });
});
