/*
 * Answers the question about a damaged store through faked dialogs: the first yes meets a disk
 * without room, the second goes through.
 */
import { statfsSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { askForRescue } from "./askForRescue.ts";

test("who has too little room for a new store reads which disk lacks it, and is asked again", async () => {
	const folder = temporaryFolder();
	const file = join(folder, "store.db");
	const { bavail, bsize } = statfsSync(folder);
	writeFileSync(file, "");
	// The file claims 10 GB more than is free, yet takes no such room where sparse files are
	// known.
	truncateSync(file, bavail * bsize + 1e10);
	const told: string[] = [];
	let questions = 0;
	const dialogs = {
		message: async () => {
			questions++;
			return 0;
		},
		errorBox: async (_title: string, content: string) => {
			told.push(content);
			// Now 1000 bytes fit, so the loop's next look at the size lets it return true.
			truncateSync(file, 1000);
		},
	};
	expect(await askForRescue(dialogs as never, file, { isStarting: false })).toBe(true);
	expect([questions, told]).toEqual([2, [expect.stringMatching(/^The disk \/.* needs about \d+ [GT]B\./)]]);
});
