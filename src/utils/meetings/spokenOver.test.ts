/*
 * Plays sound to MicStretches in pieces of 100 ms and checks which spans findUntold gives back.
 */
import { expect, test } from "vitest";
import { findUntold, MicStretches } from "./spokenOver.ts";

const line = (from: number, to: number) => ({ from, to });

test.each([
	["the user's sentence over the others' voices, of which no line tells", [], [], [[4800, 7200]]],
	["nothing when the lines tell it all", [line(5000, 6900)], [], []],
	["the whole, when a line tells a half", [line(5000, 6000)], [], [[4800, 7200]]],
	["lines that begin there, to their end", [line(6500, 8000)], [], [[4800, 8000]]],
	["a line that seemed to be an echo, too", [line(5000, 6900)], [line(900, 3100)], [[800, 3200]]],
	[
		"the same behind a line that was answered late",
		[line(200, 2900), line(5000, 6900)],
		[line(900, 3100)],
		[[800, 3200]],
	],
])("what is heard again: %s", (_case, lines, leftOut, expected) => {
	const heard = new MicStretches();
	const say = (from: number, to: number, isOverOthers: boolean) => {
		for (let at = from; at < to; at += 100) heard.add({ from: at, to: at + 100 }, isOverOthers);
	};
	say(1000, 3000, false); // alone: whoever heard it live has understood it
	say(5000, 6000, true);
	// The gap of 300 ms is below the pause of 500, so 5000–7000 is one stretch, over others as a
	// whole.
	say(6300, 7000, false); // in the same breath
	say(9000, 9400, true); // a cough
	expect(findUntold(heard.list, lines, leftOut).map(({ from, to }) => [from, to])).toEqual(expected);
});
