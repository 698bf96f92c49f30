/*
 * Checks the functions behind an answer on plain data, without rendering: how markers in the text
 * become numbered links, and what is read from tool calls for cards, doubts and steps.
 */
import { expect, test } from "vitest";
import type { MessageToolCall } from "#types/chat.ts";
import { linkSources } from "./linkSources.ts";
import { collectNoteResultCards, findFailedChange, notesOfStep, queryOfStep } from "./noteResultCards.ts";

/**
 * 62 seconds are the 1:02 of the marker below. After two notes this moment gets the number 3.
 */
const moment = { seconds: 62, speaker: "you" as const, text: "" };
// With the citations [7, 3] note 3 is second in the list, so it gets 2 although the text names it
// first. Cases without citations or callSources have them collected from the text. The blank
// before a badge goes, except after the mark of a list entry.
test.each([
	[
		"numbers are those of the list, not of the text",
		{ content: "A [[note:3]] and B [[note:7]].", citations: [7, 3] },
		"A[2](note://3) and B[1](note://7).",
	],
	[
		"links of the model's own",
		{ content: "A [1](note://9), [the plan](note://7).", citations: [7] },
		"A, the plan.",
	],
	["a source that isn't listed goes", { content: "A [[note:9]].", citations: [7] }, "A."],
	[
		"moments come after the notes",
		{ content: "So. [[t:1:02]]", citations: [7, 3], callSources: [moment] },
		"So.[3](calltime://62)",
	],
	[
		"while it grows, in the order of the text",
		{ content: "A [[note:7]] [[t:0:05]]" },
		"A[1](note://7)[2](calltime://5)",
	],
	[
		"a badge that begins an entry",
		{ content: "- [[note:7]]\n1. [[note:7]]" },
		"- [1](note://7)\n1. [1](note://7)",
	],
])("%s", (_case, message, expected) => {
	expect(linkSources(message)).toBe(expected);
});

/**
 * The name serves as the id too, and more can override any part of a completed call.
 */
const call = (name: string, more: Partial<MessageToolCall> = {}): MessageToolCall => ({
	id: name,
	name,
	arguments: "{}",
	status: "completed",
	...more,
});
test("what the agent has written stands in cards, each note once", () => {
	// Note 4 has no title in its metadata, so it comes from the result, with the inner quotes
	// kept. Note 5 keeps the title of its first call, and neither the failed update nor the mere
	// reading gives a card.
	const calls = [
		call("create_note", { metadata: { id: 4 }, result: 'Created note: "For "Ana""' }),
		call("update_note", { metadata: { id: 5, title: "Shed" } }),
		call("update_note", { metadata: { id: 5, title: "Shed again" } }),
		call("update_note", { metadata: { id: 6 }, status: "error" }),
		call("get_note", { metadata: { id: 7 } }),
	];
	expect(collectNoteResultCards(calls)).toEqual([
		{ noteId: 4, title: 'For "Ana"' },
		{ noteId: 5, title: "Shed" },
	]);
});

/**
 * Called without a guard, it is a plain failure.
 */
const failed = (guard?: string) => call("create_note", { status: "error", metadata: { guard } });
// A later success makes up for a plain failure, but a success before one at the write limit leaves
// the change partly done. The guards declined and repeat tell of nothing, nor does a failed
// get_note, which changes no note.
test.each([
	["a change that failed", [failed()], "nothingChanged"],
	["one that worked in the end", [failed(), call("create_note")], null],
	["one too many", [call("create_note"), failed("write_limit")], "partlyChanged"],
	["one that the user declined, asked for twice", [failed("declined"), failed("repeat")], null],
	["a lookup that failed", [call("get_note", { status: "error" })], null],
])("whether an answer tells of changes that never were: %s", (_case, calls, told) => {
	expect(findFailedChange(calls)).toBe(told);
});

test("a step tells what it has looked for and found", () => {
	// The second entry has a text for an id and no title, and is dropped.
	const notes = [{ id: 4, title: "Shed" }, { id: "5" }];
	expect(notesOfStep(call("search_notes", { metadata: { notes } }))).toEqual([{ id: 4, title: "Shed" }]);
	// The same metadata counts for nothing under get_note.
	expect(notesOfStep(call("get_note", { metadata: { notes } }))).toEqual([]);
	// A query is trimmed; one that is a number, or JSON that breaks off, gives an empty text and
	// doesn't throw.
	expect(
		['{"query":" shed "}', '{"query":7}', "{"].map((json) => queryOfStep(call("", { arguments: json }))),
	).toEqual(["shed", "", ""]);
});
