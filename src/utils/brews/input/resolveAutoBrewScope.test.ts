/*
 * Checks both steps towards an automatic summary: which recordings it is about, and which parts of
 * the note it then reads. The scope rows change one thing at a time in a shared note. The
 * recording rows build their lists with a helper and compare only the ids that are left.
 */
import { expect, test } from "vitest";
import type { Flag } from "#types/store.ts";
import { findUnsummarised, resolveAutoBrewScope } from "./resolveAutoBrewScope.ts";

/**
 * Newest first, as the function expects. The expected parts run the other way, 1 before 2.
 */
const recordings = [{ id: 2 }, { id: 1 }];
const ranges = [
	{ start: 4, end: 7 },
	{ start: 9, end: 11 },
];
/**
 * Both are unmatched, but only "unsegmented" still yields a part, with empty ranges; any other
 * reason leaves the recording out.
 */
const gone = { transcriptionId: 1, matched: false, reason: "no_matching_segments" };
const plain = { transcriptionId: 1, matched: false, reason: "unsegmented" };
const own = { transcriptionId: 2, matched: true, ranges };
const note = { hasTranscript: true, recordings, slices: [plain, own] };
const words = { transcriptionId: 1, ranges: [] };

test.each([
	["what is new, as it was said", {}, "new_recordings", false, [words, { transcriptionId: 2, ranges }]],
	["all of it, where earlier summaries count", { contextEnabled: true }, "context_on", true, []],
	["what was typed", { hasTranscript: false }, "no_transcript", true, []],
	["what was dictated", { recordings: [] }, "no_recordings", false, []],
	[
		"nothing of a recording whose lines were struck out",
		{ slices: [gone, own] },
		"new_recordings",
		false,
		[{ transcriptionId: 2, ranges }],
	],
])("a note's summary reads %s", (_case, change, reason, includeNoteBody, parts) => {
	// Only the reading of new recordings lists parts, so the expected scope follows from them.
	const scope = parts.length > 0 ? "new_recordings" : "whole_note";
	expect(resolveAutoBrewScope({ ...note, ...change })).toEqual({ scope, includeNoteBody, parts, reason });
});

// Context is on here, and the answer is still null: that check comes before the one for context.
test("where all that was new is struck out, there is nothing to sum up", () => {
	const change = { recordings: [{ id: 1 }], slices: [gone], contextEnabled: true };
	expect(resolveAutoBrewScope({ ...note, ...change })).toBeNull();
});

const at = (id: number, timestamp: string, is_summarised: Flag = 0, has_words: Flag = 1) => ({
	id,
	timestamp,
	is_summarised,
	has_words,
});
// Age counts from the newest recording with words, not from now. Exactly 24 hours is already too
// old, which is why the recording of 30 January drops out in both rows.
test.each([
	["two quick dictations", [at(2, "2026-01-31 10:00:03"), at(1, "2026-01-31 10:00:00")], [2, 1]],
	[
		"a call whose words came after those of a later dictation",
		[at(3, "2026-01-31 11:00:00", 1), at(2, "2026-01-31 10:00:00"), at(1, "2026-01-31 09:00:00", 1)],
		[2],
	],
	["a silent one", [at(2, "2026-01-31 11:00:00", 0, 0), at(1, "2026-01-31 10:00:00")], [1]],
	["those of another day", [at(2, "2026-01-31 10:00:00"), at(1, "2026-01-30 10:00:00")], [2]],
	["an old one that was corrected", [at(2, "2026-01-31 10:00:00", 1), at(1, "2026-01-30 10:00:00")], []],
	["nothing new", [at(2, "2026-01-31 11:00:00", 1), at(1, "2026-01-31 10:00:00", 1)], []],
	["nothing at all", [], []],
])("%s: a summary is about what none has read", (_case, all, ids) => {
	expect(findUnsummarised(all).map(({ id }) => id)).toEqual(ids);
});
