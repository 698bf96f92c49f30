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
	["12", { noteId: 12, transcriptionId: null }],
	["12:r7", { noteId: 12, transcriptionId: 7 }],
	["12:r0", { noteId: 12, transcriptionId: 0 }],
	["007", { noteId: 7, transcriptionId: null }],
	...["0", "12:r", "12:R7", " 12", "-3", "12:r7\n", "9007199254740992", "", null].map(
		(key) => [key, null] as const,
	),
])("the run key %j", (key, expected) => {
	expect(parseRunKey(key)).toEqual(expected);
	if (expected && key !== "007") expect(formatRunKey(expected.noteId, expected.transcriptionId)).toBe(key);
});

const state = (status: BrewRunState["status"]) => ({ status, actionName: "Plan" });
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
