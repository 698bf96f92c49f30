import { expect, test } from "vitest";
import { type DictationPlace, findMove } from "./dictationPlace.ts";

const said: DictationPlace = { window: 7, noteId: 1 };

test.each<[string, Partial<DictationPlace>, Partial<DictationPlace>, ReturnType<typeof findMove>]>([
	["the same place", {}, {}, null],
	["another window", {}, { window: 8, noteId: null }, "elsewhere"],
	["no window", {}, { window: 0, noteId: null }, "elsewhere"],
	["another note", {}, { noteId: 2 }, "missed"],
	["its title", {}, { noteId: "title 1" }, "missed"],
	["the search beside the note", {}, { noteId: "field" }, "missed"],
	["the search, said into the chat", { noteId: "chat" }, { noteId: "field" }, "missed"],
	[
		"another note, where the system tells of no window",
		{ window: null },
		{ window: null, noteId: 2 },
		"missed",
	],
	["the next field of a form", { field: "a" }, { field: "b" }, "missed"],
	["a field that isn't known", { field: "a" }, { field: null }, null],
	["a page that doesn't answer", {}, { noteId: null }, null],
])("words and %s", (_case, before, after, expected) => {
	expect(findMove({ ...said, ...before }, { ...said, ...after })).toBe(expected);
});
