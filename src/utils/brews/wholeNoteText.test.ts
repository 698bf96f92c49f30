import { expect, test } from "vitest";
import { wholeNoteText } from "./wholeNoteText.ts";

const brews = [
	{ id: 2, note_id: 1, content: "Costs $& more", source_content_hash: "v2:1a47e90b0b885c8b:3" },
	{ id: 1, note_id: 1, content: "# Ana\n\n- chairs", source_content_hash: null },
];
const [second, first] = ["[brew:2|Minutes|b]", "[brew:1|Minutes|a]"];

test.each([
	[
		"both summaries",
		`Ask Ben\n\n${first}\n\n${second}\n`,
		brews,
		"Ask Ben\n\n# Ana\n\n- chairs\n\nCosts $& more\n",
	],
	[
		"a deleted summary",
		`Ask Ben\n\n${first}\n\n${second}`,
		brews.slice(0, 1),
		"Ask Ben\n\n\n\nCosts $& more",
	],
	[
		"a copied chip and a summary from before there were chips",
		`Ask Ben\n\n${second}`,
		[...brews.slice(0, 1).map((brew) => ({ ...brew, note_id: 2 })), ...brews.slice(1)],
		"# Ana\n\n- chairs\n\nAsk Ben\n\nCosts $& more",
	],
	["a summary from before there were chips", "Ask Ben", brews.slice(1), "# Ana\n\n- chairs\n\nAsk Ben"],
	["a summary whose chip was removed", "Ask Ben", brews.slice(0, 1), "Ask Ben"],
	["a summary that only the note has", "Ask Ben", [], "Old\n\nAsk Ben"],
	["a summary and no text", "", brews.slice(1), "# Ana\n\n- chairs"],
])("a note with %s", (_case, content, known, expected) => {
	expect(wholeNoteText({ id: 1, content, enhanced_content: "Old" }, known)).toBe(expected);
});
