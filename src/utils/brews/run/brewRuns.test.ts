/*
 * Covers run keys in both directions, the order of active summaries, and the progress of one that
 * takes several parts.
 */
import { expect, test } from "vitest";
import {
	activeBrewForNote,
	type BrewRunState,
	brewFraction,
	formatRunKey,
	listActiveBrews,
	noteBrewActivity,
	parseRunKey,
} from "./brewRuns.ts";

test.each([
	["12", 12, null],
	["12:r7", 12, 7],
	["12:r0", 12, 0],
])("the run key %s", (key, noteId, transcriptionId) => {
	expect(formatRunKey(noteId, transcriptionId)).toBe(key);
	expect(parseRunKey(key)).toEqual({ noteId, transcriptionId });
});
// Note 0, stray spaces or line breaks and a capital R are refused, as is 2 to the power of 53, the
// first whole number that is no longer safe.
test.each(["0", "12:r", "12:R7", " 12", "-3", "12:r7\n", "9007199254740992", "", null])(
	"%j is no run key",
	(key) => expect(parseRunKey(key)).toBeNull(),
);

const state = (status: BrewRunState["status"]) => ({ status, actionName: "Plan" });
/**
 * "12" stands before "5" on purpose: a Map keeps that order. "x" is processing but has no valid
 * key, so it is never listed.
 */
const states = new Map([
	["12", state("queued")],
	["5", state("queued")],
	["7", state("success")],
	["x", state("processing")],
	["12:r7", state("processing")],
]);
test("what runs comes first, then what waits in the order of asking", () => {
	expect(listActiveBrews(states).map(({ key }) => key)).toEqual(["12:r7", "12", "5"]);
	expect(activeBrewForNote(states, 12)).toMatchObject({ transcriptionId: 7, actionName: "Plan" });
	expect([12, 5, 7, null].map((id) => noteBrewActivity(states, id))).toEqual([
		"processing",
		"queued",
		null,
		null,
	]);
});

// Part 3 of 4 means two are done, hence 0.5. Part 9 of 4 is held at 1.
test.each([
	[1, 4, 0],
	[3, 4, 0.5],
	[9, 4, 1],
	[1, 1, null],
	[undefined, undefined, null],
])("part %s of %s", (chunkIndex, chunkTotal, expected) => {
	expect(brewFraction({ status: "processing", chunkIndex, chunkTotal })).toBe(expected);
	expect(brewFraction({ status: "queued", chunkIndex, chunkTotal })).toBeNull();
});
