import { expect, test } from "vitest";
import { resolveAutoBrewScope } from "./resolveAutoBrewScope.ts";

const timestamp = "2026-01-31 10:00:00";
const recordings = [
	{ id: 3, text: "old", timestamp: "2026-01-30 10:00:00" },
	{ id: 1, text: "words", timestamp },
	{ id: 2, text: "newest", timestamp },
];
const ranges = [
	{ start: 4, end: 7 },
	{ start: 9, end: 11 },
];
const slices = [{ transcriptionId: 2, matched: true, ranges }];
const note = { hasTranscript: true, recordings, slices };

test.each([
	["its newest recording", {}, "latest_recording", false, 2],
	["all of it, where earlier summaries count", { contextEnabled: true }, "context_on", true, null],
	["what was typed", { hasTranscript: false }, "no_transcript", true, null],
	["what was dictated", { recordings: [] }, "no_recordings", false, null],
	["the recording's own words, where its lines are gone", { slices: [] }, "recording_text", false, 2],
	[
		"the whole transcript, where those are gone too",
		{ slices: [], recordings: [{ id: 2, text: " ", timestamp }] },
		"unmatched_latest",
		false,
		null,
	],
])("a note's summary reads %s", (_case, change, reason, includeNoteBody, transcriptionId) => {
	expect(resolveAutoBrewScope({ ...note, ...change })).toEqual({
		scope: transcriptionId ? "latest_recording" : "whole_note",
		includeNoteBody,
		transcriptionId,
		ranges: reason === "latest_recording" ? ranges : [],
		reason,
	});
});
