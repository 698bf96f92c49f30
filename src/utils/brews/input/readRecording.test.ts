/*
 * Runs readRecording over a small table in which the lines kept, their recording or the
 * recording's own text differ from row to row, and compares the whole string that comes back.
 */
import { expect, test } from "vitest";
import type { TranscriptSegment } from "#types/transcript.ts";
import { readRecording } from "./readRecording.ts";

const line = (text: string, more: Partial<TranscriptSegment> = {}): TranscriptSegment => ({
	id: text,
	text,
	source: "mic",
	transcriptionId: 1,
	...more,
});
/**
 * The first line has two spaces and the recording's text one. They match because both are
 * normalised for the comparison, yet the output keeps both spaces.
 */
const lines = [line("See you  Friday?"), line("Yes.", { source: "system", speakerName: "Eva" })];
test.each([
	["its lines, with their names", "See you Friday? Yes.", lines, "You: See you  Friday?\nEva: Yes."],
	[
		"what a room has said, of which only names are known",
		"",
		[line("Hello"), line("Hi", { speakerName: "Eva" })],
		"Hello\nEva: Hi",
	],
	["nothing that was struck out", "See you Friday? Yes.", lines.slice(1), "Eva: Yes."],
	[
		"the new words where the note has kept the former ones",
		"Seh ju Freitag? Jes.",
		lines,
		"Seh ju Freitag? Jes.",
	],
	[
		"its own words where no line is known to be its",
		" Yes. ",
		[line("Yes.", { transcriptionId: 2 })],
		"Yes.",
	],
])("a summary of one recording reads %s", (_case, text, all, read) => {
	expect(readRecording({ id: 1, text }, all)).toBe(read);
});
