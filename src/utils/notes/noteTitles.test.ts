/*
 * Checks which titles count as placeholders, how a meeting's title gets its date, what a title
 * becomes as a file name, and which title is taken from an answer. Apart from the translation
 * files, which are read from disk, the inputs stand in the tables. The answers come from a
 * callback within the test, so each row fixes the reply as well as the title expected from it.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { SUPPORTED_UI_LANGUAGES } from "#locales/uiLanguages.ts";
import { buildMeetingNoteTitle } from "./buildMeetingNoteTitle.ts";
import { fileTitle } from "./fileTitle.ts";
import { generateTitle } from "./generateTitle.ts";
import { isPlaceholderNoteTitle } from "./isPlaceholderNoteTitle.ts";

test.each([
	[" UNTITLED\n note ", true],
	["новая заметка", true],
	["", true],
	[undefined, true],
	["Untitled 2", false],
	["My new note", false],
])("the title %j: nobody's %s", (title, expected) => {
	expect(isPlaceholderNoteTitle(title)).toBe(expected);
});

test.each(SUPPORTED_UI_LANGUAGES)("what new notes are called in %s is replaced", (language) => {
	const file = new URL(`../../locales/${language}/translation.json`, import.meta.url);
	const { dictationNotePicker, notes } = JSON.parse(readFileSync(file, "utf8"));
	const titles = [dictationNotePicker.newNoteTitle, notes.list.untitledNote];
	// Comparing what is left over with an empty list makes a failure show the titles that weren't
	// recognised.
	expect(titles.filter((title) => !isPlaceholderNoteTitle(title))).toEqual([]);
});

/**
 * Months count from 0, so 11 is December. The time is local, so 14:30 is expected in whatever zone
 * the test runs.
 */
const start = new Date(2026, 11, 21, 14, 30);
test.each([
	["Design \n sync", start, "en", "Design sync — Dec 21, 2:30 PM"],
	["Design sync", start.toISOString(), "de", "Design sync — 21. Dez., 14:30"],
	["Holidays", "2026-05-01", "en", "Holidays — May 1"],
	["Design sync", "soon", "en", "Design sync"],
	["Design sync", null, "en", "Design sync"],
	[" untitled ", start, "en", "untitled"],
	["", start, "en", "New note"],
])("a meeting called %j at %s in %s", (summary, time, locale, expected) => {
	// Formatted times may hold a narrow no-break space, as before "PM", so blanks of every kind
	// are made equal first.
	expect(buildMeetingNoteTitle(summary, time, { locale }).replace(/\s/g, " ")).toBe(expected);
});
test("a language that doesn't exist still gets a date", () => {
	// Intl throws a RangeError for a malformed tag like this one. Only the beginning and the
	// minutes are compared, as the date's format isn't fixed here.
	expect(buildMeetingNoteTitle("Sync", start, { locale: "not a tag" })).toMatch(/^Sync — .*30/);
});

// The length is bound by UTF-8 bytes: 66 signs of 3 bytes make 198, and so do 11 families of 18. A
// family is never cut apart.
test.each([
	["a\0b", "a-b"],
	["a/b: c?", "a-b- c-"],
	["会".repeat(95), "会".repeat(66)],
	["👩‍👩‍👧".repeat(20), "👩‍👩‍👧".repeat(11)],
	[null, "Untitled"],
])("a file for the note %j", (title, name) => {
	expect(fileTitle(title)).toBe(name);
});

// An empty title means that the answer gave none: 99 letters pass, 100 don't. "1. Budget for May"
// loses its number, but "1. Mai: Ausflug" keeps it as a day.
test.each([
	['"Plan for "May""\n', 'Plan for "May"'],
	["Ann's plan", "Ann's plan"],
	["t".repeat(99), "t".repeat(99)],
	["t".repeat(100), ""],
	["## **Budget** for `Q3`\n\nIt fits.", "Budget for Q3"],
	['Title: "Tables to buy"', "Tables to buy"],
	["- Tables to buy", "Tables to buy"],
	["Titel: „Neue Tische“", "Neue Tische"],
	['Title: Chairs and "tables"', 'Chairs and "tables"'],
	["Here is a title for these notes:", ""],
	["Here is a concise title for these notes: Budget", "Budget"],
	["1. Budget for May\n2. May's budget", "Budget for May"],
	["Hier ist ein Titel: Ausflug", "Ausflug"],
	["Title page: draft", "Title page: draft"],
	["1. Mai: Ausflug", "1. Mai: Ausflug"],
	["[Draft] Budget 2026", "[Draft] Budget 2026"],
	["Sorry for the delay: Ana", "Sorry for the delay: Ana"],
	["I can't attend: notes", "I can't attend: notes"],
	["Meeting with Ana:", "Meeting with Ana"],
	["'Ana's plan'", "Ana's plan"],
	["Fix __init__.py import", "Fix __init__.py import"],
	["Here is a title:\n\n**New tables**", "New tables"],
	["```\nNew tables\n```", "New tables"],
	["I'm sorry, I can't generate a title.", ""],
	["I cannot create a title without notes.", ""],
	['```json\n{"title":"Tables"}\n```', "Tables"],
	['{"title":"Tables","words":1}', ""],
	[" ", ""],
])("the answer %j gives a title", async (answer, expected) => {
	let read = "";
	const title = await generateTitle("x".repeat(5000), async (text) => {
		read = text;
		return answer;
	});
	// Of the 5000 characters only 2000 may reach the callback.
	expect([title, read.length]).toEqual([expected, 2000]);
});
