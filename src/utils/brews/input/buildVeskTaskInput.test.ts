/*
 * Compares the built input with its exact text, since headings, blank lines and order are all part
 * of what the model reads. The first test combines every kind of material under the default
 * limits; the table then varies the limits for a single earlier summary.
 */
import { expect, test } from "vitest";
import type { ChatContextMessage, NoteBrew } from "#types/store.ts";
import { buildVeskTaskInput } from "./buildVeskTaskInput.ts";

const brew = (name: string, content: string) =>
	({ action_name: name, created_at: "2026-01-31 10:00:00", content }) as NoteBrew;
const said = (role: string, content: string) => ({ role, content }) as ChatContextMessage;
const HISTORY = "## Previous Brews (for continuity — do not repeat verbatim)\n";
const headOf = (name: string) => `### ${name} (2026-01-31 10:00:00)`;

test("a note with everything", () => {
	// By default the two newest summaries keep their text and the third is only a title. The
	// system message drops out because its role has no label. The body is trimmed, but a message
	// keeps its inner spaces, as "Why? " shows.
	const material = {
		rawContent: " \n Body \n",
		transcriptBlock: "## Meeting Transcript\nYou: Hi",
		chatMessages: [said("system", "x"), said("user", "Why? "), said("assistant", "So.\nThere.")],
		priorBrews: [brew("C", "three"), brew("B", "two"), brew("A", "one")],
	};
	expect(buildVeskTaskInput(material)).toBe(
		[
			"## Note Text (pre-context — build on this)\nBody",
			"## Conversation / Transcript\n## Meeting Transcript\nYou: Hi",
			"## Linked Agent Conversation\nUser: Why? \nAssistant: So.\nThere.",
			`${HISTORY}${headOf("C")}\nthree`,
			`${headOf("B")}\ntwo`,
			"### Earlier brews (titles only)\n- A (2026-01-31 10:00:00)",
		].join("\n\n"),
	);
	expect(buildVeskTaskInput({ rawContent: " ", transcriptBlock: "\n", priorBrews: [] })).toBe("");
});

// 😀 takes two UTF-16 units, so a cap of 3 would halve it and the cut falls back to "ab". A cap of
// 0 and a count of NaN give way to the defaults, while a count of 0 is valid and leaves titles
// only.
test.each([
	["as long as allowed", { brewCharCap: 4 }, "abcd", `${headOf("A")}\nabcd`],
	["longer", { brewCharCap: 3 }, "abcd", `${headOf("A")}\nabc\n…`],
	["cut within a character", { brewCharCap: 3 }, "ab😀d", `${headOf("A")}\nab\n…`],
	[
		"with limits that are none",
		{ brewCharCap: 0, brewFullCount: Number.NaN },
		"abcd",
		`${headOf("A")}\nabcd`,
	],
	["by title", { brewFullCount: 0 }, "abcd", "### Earlier brews (titles only)\n- A (2026-01-31 10:00:00)"],
	["without text", {}, "", headOf("A")],
])("an earlier summary %s", (_case, limits, content, expected) => {
	expect(buildVeskTaskInput({ priorBrews: [brew("A", content)], ...limits })).toBe(HISTORY + expected);
});
