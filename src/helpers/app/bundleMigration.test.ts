/*
 * Fills temporary folders with the files that tell an earlier installation and asks
 * BundleMigration about them, with platform and clock passed in.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { BundleMigration } from "./bundleMigration.ts";

const day = 86_400_000;
function dataWith(...names: string[]): string {
	const folder = temporaryFolder();
	// The text is no date, so a dismissal made this way parses to NaN and pauses nothing; for the
	// other files only their existence matters.
	for (const name of names) writeFileSync(join(folder, name), "some time ago");
	return folder;
}

test.each([
	["notes and settings", "darwin", ["transcriptions.db", ".env"], true],
	["a development run's notes", "darwin", ["transcriptions-dev.db", ".env"], true],
	["notes alone", "darwin", ["transcriptions.db"], false],
	["another system", "linux", ["transcriptions.db", ".env"], false],
	["an unreadable dismissal", "darwin", ["transcriptions.db", ".env", ".bundle-migrated-dismissed"], true],
])("carried over: %s", (_case, platform, names, expected) => {
	expect(new BundleMigration(dataWith(...names), platform).isReturningFromOldBundle()).toBe(expected);
});

test("a reminder pauses for a day, an answer for good", () => {
	// The clock is a variable that the closure reads, so the test moves time by itself.
	let now = day;
	const migration = new BundleMigration(dataWith("transcriptions.db", ".env"), "darwin", () => now);
	migration.markBundleMigrationDismissed();
	// One millisecond short of a full day still pauses; at exactly 86,400,000 the reminder
	// returns.
	now += day - 1;
	expect(migration.isReturningFromOldBundle()).toBe(false);
	now += 1;
	expect(migration.isReturningFromOldBundle()).toBe(true);
	migration.markBundleMigrated();
	expect(migration.isReturningFromOldBundle()).toBe(false);
});
