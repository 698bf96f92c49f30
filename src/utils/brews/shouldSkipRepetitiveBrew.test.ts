import { expect, test } from "vitest";
import { makeNoteSourceHash } from "./noteSourceHash.ts";
import { resolveLastBrewedTranscriptionAt, shouldSkipRepetitiveBrew } from "./shouldSkipRepetitiveBrew.ts";

test.each([
	["", null, "v2:811c9dc500001505:0"],
	["abc", null, "v2:1a47e90b0b885c8b:3"],
	["abc", "  ", "v2:1a47e90b0b885c8b:3"],
	["abc", " xyz ", "v2:7ca2a5d93a72b391:11"],
	[undefined, "xyz", "v2:ba800a4faa70460b:8"],
	["é", null, "v2:6c0b6c440002b68e:1"],
	["😀", null, "v2:cb31c4b800762822:2"],
])("body %j with transcript %j", (content, transcript, expected) => {
	expect(makeNoteSourceHash(content, transcript)).toBe(expected);
});

const sourceHash = makeNoteSourceHash("abc");
const facts = {
	sourceHash,
	lastBrewSourceHash: "3:abc",
	latestTranscriptionAt: "2026-01-31 10:00:00",
	lastBrewedTranscriptionAt: "2026-01-31T10:00:00.000Z",
};
test.each([
	["the same source", { lastBrewSourceHash: sourceHash }, "unchanged_since_last_brew"],
	["another source", { lastBrewSourceHash: makeNoteSourceHash("abd") }, null],
	["an older hash and no newer recording", {}, "no_new_transcription"],
	["an older hash and a newer recording", { latestTranscriptionAt: "2026-01-31 10:01:00" }, null],
	["no hash and no recording", { lastBrewSourceHash: null, latestTranscriptionAt: null }, null],
	["no hash and no earlier summary", { lastBrewSourceHash: null, lastBrewedTranscriptionAt: "" }, null],
])("%s", (_case, change, expected) => {
	expect(shouldSkipRepetitiveBrew({ ...facts, ...change })).toBe(expected);
});

test("a note without recordings remembers the time of its summary", () => {
	expect(resolveLastBrewedTranscriptionAt([{ timestamp: "2026-01-31 10:00:00" }])).toBe(
		"2026-01-31 10:00:00",
	);
	expect(resolveLastBrewedTranscriptionAt([])).toMatch(/^\d{4}-\d\d-\d\dT[\d:.]+Z$/);
});
