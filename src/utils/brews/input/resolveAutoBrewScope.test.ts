import { expect, test } from "vitest";
import type { Flag } from "#types/store.ts";
import { findUnsummarised, resolveAutoBrewScope } from "./resolveAutoBrewScope.ts";

const recordings = [
	{ id: 2, text: "newest" },
	{ id: 1, text: "words" },
];
const ranges = [
	{ start: 4, end: 7 },
	{ start: 9, end: 11 },
];
const slices = [{ transcriptionId: 2, matched: true, ranges }];
const note = { hasTranscript: true, recordings, slices };
const words = { transcriptionId: 1, ranges: [] };

test.each([
	["what is new, as it was said", {}, "new_recordings", false, [words, { transcriptionId: 2, ranges }]],
	["all of it, where earlier summaries count", { contextEnabled: true }, "context_on", true, []],
	["what was typed", { hasTranscript: false }, "no_transcript", true, []],
	["what was dictated", { recordings: [] }, "no_recordings", false, []],
	[
		"the recording's own words, where its lines are gone",
		{ slices: [], recordings: recordings.slice(1) },
		"new_recordings",
		false,
		[words],
	],
	[
		"the whole transcript, where those are gone too",
		{ slices: [], recordings: [{ id: 2, text: " " }] },
		"no_words",
		false,
		[],
	],
])("a note's summary reads %s", (_case, change, reason, includeNoteBody, parts) => {
	const scope = parts.length > 0 ? "new_recordings" : "whole_note";
	expect(resolveAutoBrewScope({ ...note, ...change })).toEqual({ scope, includeNoteBody, parts, reason });
});

const at = (id: number, timestamp: string, is_summarised: Flag = 0, has_words: Flag = 1) => ({
	id,
	timestamp,
	is_summarised,
	has_words,
});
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
	["nothing new", [at(2, "2026-01-31 11:00:00", 1), at(1, "2026-01-31 10:00:00", 1)], [2]],
	["nothing at all", [], []],
])("%s: a summary is about what none has read", (_case, all, ids) => {
	expect(findUnsummarised(all).map(({ id }) => id)).toEqual(ids);
});
