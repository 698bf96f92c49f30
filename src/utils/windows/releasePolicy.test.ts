/*
 * Checks the comparison of versions and the release policy built on it, for an installed 1.5.0.
 * Rows change single fields of one published policy.
 */
import { expect, test } from "vitest";
import { compareSemver, decideReleasePolicy } from "./releasePolicy.ts";

// Parts compare as numbers, so 10 beats 9, and anything after the patch is ignored.
test.each([
	["1.10.0", "1.9.9", 1],
	[" v1.4.0-beta.2", "1.4.0.7", 0],
	["1.4.2", "1.5.0", -1],
	["1.4", "1.4.0", null],
	[null, "1.4.0", null],
])("%j to %j", (version, other, expected) => {
	const difference = compareSemver(version, other);
	// Null must pass through untouched, since Math.sign(null) is 0 and would read as equal.
	expect(difference && Math.sign(difference)).toBe(expected);
});

const published = { latest_version: "2.0.0", min_version: "1.0.0", release_notes: "Faster", enabled: true };
// Being switched off is decided first, even below the minimum. An unreadable latest version
// likewise outweighs a minimum of 9.0.0, so no update is forced.
test.each([
	[
		"a newer version",
		{},
		expect.objectContaining({ updateAvailable: true, forceUpdate: false, latestVersion: "2.0.0" }),
	],
	[
		"below the minimum",
		{ min_version: "1.5.1" },
		expect.objectContaining({ forceUpdate: true, minVersion: "1.5.1" }),
	],
	[
		"below the minimum, nothing newer",
		{ min_version: "1.6.0", latest_version: "1.5.0" },
		expect.objectContaining({ forceUpdate: true }),
	],
	[
		"no minimum, no notes",
		{ min_version: "", release_notes: null },
		expect.objectContaining({ minVersion: "0.0.0", releaseNotes: "" }),
	],
	["up to date", { latest_version: "1.5.0" }, null],
	["switched off", { enabled: false, min_version: "9.0.0" }, null],
	["a version that can't be read", { latest_version: "2.0", min_version: "9.0.0" }, "invalid"],
])("%s", (_case, change, expected) => {
	const decided = decideReleasePolicy({ ...published, ...change }, "1.5.0", "staging");
	expect(decided).toEqual(expected);
});
