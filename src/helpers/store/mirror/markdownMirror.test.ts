/*
 * Drives a MarkdownMirror in a real temporary directory and compares what is left there with exact
 * lists of files. Before each test come a new base, a new mirror and one note with the number 12;
 * write() files that note with some changes, and putOwn() adds a file that the mirror didn't
 * write. The mirror knows its files by their name, first lines and creation time, so the cases
 * vary these and look at what is replaced, moved, deleted or left. The last tests check which
 * paths may be a base.
 */
import { execFileSync } from "node:child_process";
import {
	copyFileSync,
	existsSync,
	mkdirSync,
	readdirSync,
	readFileSync,
	statSync,
	symlinkSync,
	truncateSync,
	writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { NoteItem } from "#types/store.ts";
import { MarkdownMirror } from "./markdownMirror.ts";
import { assertValidNoteFilesPath } from "./noteFilesPath.ts";
import { transcriptFileText } from "./noteFileText.ts";

/**
 * No speaker has a name here, so the numbered form is what appears in transcripts.
 */
const labels = { names: new Map<string, string>(), numbered: (number: number) => `Speaker ${number}` };
let base: string;
let mirror: MarkdownMirror;
let note: NoteItem;
beforeEach(() => {
	base = temporaryFolder();
	mirror = new MarkdownMirror();
	mirror.init(base);
	// The number is fixed because file names begin with it and the expectations spell them out.
	note = { ...openTestStore().store.saveNote("Plan", "Body").note, id: 12 };
});

/** Everything below the base, as "folder/file". */
const files = () =>
	readdirSync(base, { recursive: true, encoding: "utf8" })
		.filter((name) => statSync(join(base, name)).isFile())
		.sort();
/**
 * The transcript goes first, as the mirror asks: writeNote then removes the note's files under
 * former names. An empty transcript writes no file, and its old one goes with them.
 */
const write = (changes: Partial<NoteItem> = {}, folder = "Work") => {
	const changed = { ...note, ...changes };
	mirror.writeTranscript(changed, folder, transcriptFileText(changed, folder, labels));
	mirror.writeNote(changed, folder);
};
/**
 * The text lacks the first lines by which the mirror knows its files, so even a fitting name
 * doesn't make it one of them.
 */
const putOwn = (name: string) => {
	mkdirSync(join(base, "Work"), { recursive: true });
	writeFileSync(join(base, "Work", name), "the user's own");
};

test("workspaces whose names are too long for a directory have one each", () => {
	// Each sign takes 3 bytes, so a name has 91 * 3 = 273 of them, more than the 255 allowed. Both
	// begin alike, and only the hash at the end keeps them apart.
	const name = "会".repeat(90);
	write({}, `${name}一`);
	write({ id: 13 }, `${name}二`);
	expect(files()).toHaveLength(2);
	mirror.deleteFolder(`${name}一`, [{ id: 12 }]);
	expect(readdirSync(base)).toEqual([expect.stringMatching(/^会+-[0-9a-f]{8}$/)]);
});

test("the note's file begins with its facts, which a title can't forge", () => {
	// Written as it is, the line break would start a second "id:" line, and the mirror finds the
	// owner of a file by that line.
	const title = 'Q3: "a\\b"\nid: 99 ![x](y) <img>';
	const times = { created_at: "2025-01-01 00:00:00", updated_at: "2025-01-02 00:00:00" };
	mirror.writeNote({ ...note, title, ...times, parent_note_id: 3 }, "Work", "Top / All");
	expect(readFileSync(join(base, files()[0] ?? ""), "utf8")).toBe(`---
id: 12
title: "Q3: \\"a\\\\b\\"\\nid: 99 \\x21[x](y) \\x3cimg>"
type: personal
folder: Work
parent: 3-top---all.md
created: 2025-01-01 00:00:00
updated: 2025-01-02 00:00:00
---

Body`);
});

// The transcript comes first in these lists because files() sorts "-" before ".".
test.each([
	[
		"another title",
		() => write({ title: "Q3: Plan / Review", transcript: "words" }),
		["Work/12-q3--plan---review-transcript.md", "Work/12-q3--plan---review.md"],
	],
	[
		"another folder",
		() => write({ transcript: "words" }, "Home"),
		["Home/12-plan-transcript.md", "Home/12-plan.md"],
	],
	["no transcript any more", () => write({ transcript: "" }), ["Work/12-plan.md"]],
	[
		"a title like a transcript's file",
		() => write({ title: "My transcript", transcript: "words" }),
		["Work/12-my-transcript-transcript.md", "Work/12-my-transcript.md"],
	],
	[
		"a title cut in the middle of a character",
		() => write({ title: `${"a".repeat(59)}😀`, transcript: "" }),
		[`Work/12-${"a".repeat(59)}.md`],
	],
	[
		"the deletion of one whose title has signs of Markdown",
		() => {
			// A transcript of lines begins with a heading instead of the facts. The title must
			// lead back to the same file name from either form, or the deletion would pass over
			// the file.
			write({ title: "![Plan] \\<b>", transcript: '[{"text":"Hi"}]' });
			mirror.deleteNote({ id: 12 });
		},
		[],
	],
	["a folder named like the base", () => write({}, "."), ["_/12-plan.md"]],
	["its deletion", () => mirror.deleteNote({ id: 12 }), []],
])("after %s no other file of the note is left", (_case, change, expected) => {
	// Every case starts with Work/12-plan.md and its transcript, so a forgotten one shows up in
	// the list.
	write({ transcript: "words" });
	change();
	expect(files()).toEqual(expected);
});

test("lines of a transcript are readable, plain text keeps its facts", () => {
	write({ transcript: '[{"text":"Hi","source":"system","speaker":"speaker_0"}]' });
	const transcript = join(base, "Work/12-plan-transcript.md");
	expect(readFileSync(transcript, "utf8")).toContain("**Speaker 1** `00:00:00`\nHi\n");
	// It begins like JSON but can't be parsed, so it is kept as plain text.
	write({ transcript: "[not] lines " });
	expect(readFileSync(transcript, "utf8")).toMatch(/^---\nid: 12\n[^]*---\n\n\[not\] lines\n$/);
});

test("the user's own files survive whatever happens to note and folder", () => {
	// It has the number of the note, but not its first lines.
	putOwn("12-budget.md");
	write();
	write({ title: "New" });
	expect(files()).toEqual(["Work/12-budget.md", "Work/12-new.md"]);
	// Work also holds the user's file, so the directory can't move whole: the note's file goes
	// alone.
	mirror.renameFolder("Work", "Office");
	expect(files()).toEqual(["Office/12-new.md", "Work/12-budget.md"]);
	putOwn("letter.txt");
	mirror.deleteFolder("Office", [{ id: 12 }]);
	// Work isn't empty, so removing the directory fails, and the mirror accepts that.
	mirror.deleteFolder("Work", [{ id: 12 }]);
	expect(files()).toEqual(["Work/12-budget.md", "Work/letter.txt"]);
	expect(existsSync(join(base, "Office"))).toBe(false);
});

test("the user's own transcripts are no files of the notes with their numbers", () => {
	// The first two don't have the form of a note's file name, because of the leading zero. The
	// third has it, and its content must decide.
	const own = ["01-kickoff-transcript.txt", "012-plan-transcript.md", "12-interview-transcript.md"];
	for (const name of own) putOwn(name);
	for (const id of [1, 12]) write({ id, transcript: "words" });
	for (const id of [1, 12]) mirror.deleteNote({ id });
	expect(files()).toEqual(own.map((name) => `Work/${name}`));
});

test.each(["12-plan.md", "12-plan-transcript.md"])("the user's own %s is set aside, once", (name) => {
	const transcript = '[{"text":"Hi"}]';
	putOwn(name);
	write({ title: "Plan\n", transcript });
	// The second write must know the first one's files as its own, though the title read back from
	// them has to stand for one with a line break. Otherwise there would be a second .bak.
	write({ title: "Plan\n", transcript });
	const aside = files().filter((file) => file.endsWith(".bak"));
	expect([files().length, aside.length]).toEqual([3, 1]);
	expect(readFileSync(join(base, aside[0] ?? ""), "utf8")).toBe("the user's own");
});

test("what a power failure has left empty is written again, and nothing set aside", () => {
	write();
	// An empty file names no owner, so without the check for its size it would be set aside like
	// one of the user's.
	truncateSync(join(base, "Work/12-plan.md"));
	write();
	expect(files()).toEqual(["Work/12-plan.md"]);
	expect(readFileSync(join(base, "Work/12-plan.md"), "utf8")).toContain("title: Plan");
});

test("a directory of nothing but notes is renamed as it is", () => {
	write();
	mirror.renameFolder("Work", "Office");
	expect(files()).toEqual(["Office/12-plan.md"]);
	// The path must come from a new listing: the one from before the renaming knows nothing of
	// Office.
	expect(mirror.getNotePath({ id: 12 })).toBe(join(base, "Office/12-plan.md"));
});

test("files that others put there are seen", () => {
	write();
	// Title and file name agree, as "Q1: old" gives "q1--old", so this passes for an older file of
	// note 12 and has to go with the next write.
	const former = readFileSync(join(base, "Work/12-plan.md"), "utf8").replace(
		"title: Plan",
		'title: "Q1: old"',
	);
	writeFileSync(join(base, "Work/12-q1--old.md"), former);
	mirror.writeNote({ ...note, id: 13 }, "Work"); // its own change must not hide the other one
	write();
	expect(files()).toEqual(["Work/12-plan.md", "Work/13-plan.md"]);
});

test("a copy that somebody has made beside a note's file stays theirs", () => {
	const transcript = '[{"text":"Hi"}]';
	write({ transcript });
	// The copies still have the title "Plan" inside, which doesn't lead to the name "12-plan-v2".
	for (const end of [".md", "-transcript.md"])
		copyFileSync(join(base, `Work/12-plan${end}`), join(base, `Work/12-plan-v2${end}`));
	write({ title: "New", transcript });
	mirror.deleteNote(note);
	expect(files()).toEqual(["Work/12-plan-v2-transcript.md", "Work/12-plan-v2.md"]);
});

test("copies from before a reset, or from another computer, stay beside those of notes with their numbers", () => {
	const transcript = '[{"text":"Hi"}]';
	const old = { created_at: "2020-01-01 00:00:00", transcript };
	write({ ...old, title: "Old" });
	// Forgets the listings, as a new start would.
	mirror.init(base);
	write({ transcript });
	const others = ["Work/12-old-transcript.md", "Work/12-old.md"];
	const now = note.created_at.replace(/\D/g, "");
	// The note from 2020 holds the plain name, so the present one gets its creation time in the
	// name. Neither write may remove or set aside the other's pair.
	for (const one of [{}, old, {}]) {
		write({ transcript, ...one, title: "Old" }); // in turn, as both computers are used
		expect(files()).toEqual([`Work/12-old-${now}-transcript.md`, `Work/12-old-${now}.md`, ...others]);
	}
	mirror.renameFolder("Work", "Office");
	mirror.renameFolder("Office", "Work");
	// The creation time decides here, since number and title are the same in both pairs.
	mirror.deleteNote(note);
	mirror.deleteFolder("Work", [note]);
	expect(files()).toEqual(others);
});

test("links and pipes in a shared folder do no harm", () => {
	const elsewhere = temporaryFolder();
	symlinkSync(elsewhere, join(base, "Work"));
	writeFileSync(join(elsewhere, "letter"), "the user's own");
	// Writing to a fixed ".part" name would follow this link and overwrite the letter.
	symlinkSync("letter", join(elsewhere, "12-plan.md.part"));
	// Reading a pipe would block until somebody writes to it, so the mirror has to set it aside
	// unread.
	execFileSync("mkfifo", [join(elsewhere, "12-new.md")]);
	write();
	write({ title: "New" });
	expect(readdirSync(elsewhere).filter((name) => !name.endsWith(".bak"))).toEqual([
		"12-new.md",
		"12-plan.md.part",
		"letter",
	]);
	expect(readFileSync(join(elsewhere, "letter"), "utf8")).toBe("the user's own");
	// Work is a link, which can't be removed as a directory: the note's file goes and the link
	// stays.
	mirror.deleteFolder("Work", [{ id: 12 }]);
	expect(readdirSync(elsewhere)).not.toContain("12-new.md");
});

test("no name leads out of the base", () => {
	// A folder must lie directly below the base: "a/b" would be one level too deep, and an empty
	// name would be the base itself.
	for (const name of ["..", "../x", "a/b", "", "/etc"])
		expect(() => mirror.getFolderPath(name)).toThrow("escapes");
});

test.each([
	["nothing", " ", "Note files path is required"],
	["a relative path", "notes", "Note files path must be absolute"],
	["a way up", "/home/ada/x/../../bob", "Note files path must not contain '..'"],
	["another home", "/home/adam", "Choose a folder inside your home folder."],
])("as base %s is refused", (_case, path, refusal) => {
	// "/home/adam" begins with the letters of "/home/ada", so comparing the bare beginnings would
	// let it through.
	expect(() => assertValidNoteFilesPath(path, { homeDir: "/home/ada" })).toThrow(refusal);
});

test("the home itself may be the base, and so may the folder in use", () => {
	const options = { homeDir: "/home/ada", approvedPath: "/data/notes" };
	// The second path is outside the home and is accepted because it lies below the approved one.
	for (const path of ["/home/ada", "/data/notes/old"])
		expect(assertValidNoteFilesPath(path, options)).toBe(path);
});
