/*
 * Checks which colour each line of a note gets and which number a speaker id stands for. Colours
 * depend on all lines together, so a case passes its whole list and compares the whole list of
 * results. Expected values are slots from 1 to 8, with null for the owner.
 */
import { expect, test } from "vitest";
import type { TranscriptSegment } from "#types/transcript.ts";
import { speakerColors, speakerNumber } from "./speakerLooks.ts";

const line = (speaker: string | undefined, more: Partial<TranscriptSegment> = {}): TranscriptSegment => ({
	id: "",
	text: "",
	source: "system",
	speaker,
	...more,
});
/**
 * The same lines are used twice: first to hand out the slots, then to look up each line's colour.
 */
const colorsOf = (lines: TranscriptSegment[], names = {}) => lines.map(speakerColors(lines, names, "You"));

// The owner takes up no slot, so the ninth other speaker finds eight in use, and 8 % 8 leads back
// to colour 1.
test("the ninth speaker has the first one's colour, the owner has none", () => {
	const others = Array.from({ length: 9 }, (_, number) => line(`speaker_${number}`));
	expect(colorsOf([line("you"), ...others])).toEqual([null, 1, 2, 3, 4, 5, 6, 7, 8, 1]);
});

// Slots go by name before id. A speaker called by the owner's word still uses up slot 1, which is
// why the next one gets 2. The owner's line locked to "Bo" shares Bo's colour.
test.each([
	[
		"two ids with one name",
		[line("speaker_0"), line("speaker_3", { speakerName: "ana" })],
		{ speaker_0: "Ana" },
		[1, 1],
	],
	[
		"somebody called by the owner's word",
		[line("speaker_0"), line("speaker_1")],
		{ speaker_0: " YOU " },
		[null, 2],
	],
	[
		"a microphone's line given to somebody",
		[line("speaker_0", { source: "mic", speakerName: "Ana" })],
		{},
		[1],
	],
	[
		"lines that were named by themselves",
		[
			line("speaker_0"),
			line("speaker_0", { speakerName: "Bo", speakerLocked: true }),
			line(undefined, { speakerName: "Cy", speakerLocked: true }),
			line("you", { source: "mic", speakerName: "Bo", speakerLocked: true }),
		],
		{ speaker_0: "Ana" },
		[1, 2, 3, 2],
	],
	["the owner under another name", [line("you", { source: "mic" })], { you: "Mira" }, [1]],
	[
		"the others without a name, beside the owner",
		[line(undefined), line(undefined, { source: "mic" })],
		{},
		[1, null],
	],
])("%s", (_case, lines, names, colors) => {
	expect(colorsOf(lines, names)).toEqual(colors);
});

test.each([
	["speaker_12", 13],
	["speaker_x", 1],
])("%s is number %s", (speaker, number) => {
	expect(speakerNumber(speaker)).toBe(number);
});
