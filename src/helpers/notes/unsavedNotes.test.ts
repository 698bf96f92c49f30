/*
 * Walks one folder of unsaved words through a crash: a first instance writes the files, and a
 * second one over the same folder stands for the restart, which must find only whole files with
 * the latest words.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { UnsavedNotes } from "./unsavedNotes.ts";

test("typed words are there after a crash, and gone with nothing left once the store has them", () => {
	const dataPath = temporaryFolder();
	const typed = (now: string) => ({ content: { now, base: "", over: [] } });
	const before = new UnsavedNotes(dataPath);
	expect([before.ids(), before.find(7)]).toEqual([[], null]);
	for (const words of ["first", "latest"]) before.keep(7, typed(words));
	before.keep(8, typed("other"));
	const folder = join(dataPath, "unsaved-notes");
	writeFileSync(join(folder, "9.json.part"), "{"); // killed while it was written

	// Making it removes 9.json.part, so note 9 isn't listed and the folder can be empty at the
	// end.
	const after = new UnsavedNotes(dataPath);
	expect([after.ids(), after.find(7)]).toEqual([[7, 8], typed("latest")]);
	writeFileSync(join(folder, "8.json.part"), "{"); // the disk was full
	for (const id of after.ids()) after.keep(id, null);
	expect(readdirSync(folder)).toEqual([]);
});
