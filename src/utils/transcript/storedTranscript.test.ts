/*
 * Checks how stored transcripts of any form become lines, and that lines become the same text
 * again. Whatever can't be read as lines has to come back as the owner's words.
 */
import { expect, test } from "vitest";
import {
	existingSegmentsFromNoteTranscript,
	parseTranscriptSegments,
	serializeTranscriptSegments,
} from "./storedTranscript.ts";

const owner = (text: string) => [
	{ id: "stored-0", text, source: "mic", speaker: "you", speakerIsPlaceholder: false },
];

// Only a truly empty array counts as empty; one whose entries have no text is kept as plain text.
// Ids are numbered after unusable entries are dropped, so the line behind `null` is still
// "stored-0".
test.each([
	["nothing", null, []],
	["an empty list", " [ ] ", []],
	["plain text", " Hello ", owner("Hello")],
	["words behind a bracketed remark", "[laughs] Hello", owner("[laughs] Hello")],
	["a list without any words", '[{"speaker":"you"}]', owner('[{"speaker":"you"}]')],
	["an unknown source", '[{"text":"Hi","source":"phone"}]', [{ id: "stored-0", text: "Hi", source: "mic" }]],
	[
		"a recording id given as text",
		'[null,{"text":"Hi","source":"system","transcriptionId":"12"}]',
		[{ id: "stored-0", text: "Hi", source: "system" }],
	],
])("reads %s", (_case, stored, expected) => {
	expect(existingSegmentsFromNoteTranscript(stored)).toEqual(expected);
});

// The null name has to survive, since only undefined fields are left out on reading. The made-up
// id and `endTimestamp` must not be written.
test("what was read is written back byte for byte, without what only lives in memory", () => {
	const stored =
		'[{"text":"Hi","source":"mic","transcriptionId":3,"timestamp":5,"speaker":"you","speakerName":null}]';
	const lines = parseTranscriptSegments(stored).map((line) => ({ ...line, endTimestamp: 9 }));
	expect(serializeTranscriptSegments(lines)).toBe(stored);
});
