import { expect, test } from "vitest";
import type { ListedNote } from "#types/store.ts";
import { foundNotes } from "./foundNotes.ts";

const note = (id: number, title: string) => ({ id, title, content: "" }) as ListedNote;

test.each([
	["summary", ["Plan", "Lecture"]], // may stand in an older one, which only the store knows
	["10:30", ["Plan"]],
	["C++", []],
])("of what the store finds for %s, notes without it are left out", (query, titles) => {
	const found = [note(1, "Plan for 10:30"), note(2, "Lecture 10, page 30, Chapter 2")];
	const shown = foundNotes([], { query, found, isBehind: false });
	expect(shown.map(({ title }) => title.split(" ")[0])).toEqual(titles);
});
