/*
 * Strikes one line out of a four-line transcript and checks which words its recording has left,
 * both when the recording's text matches the lines and when it differs.
 */
import { expect, test } from "vitest";
import { editNoteTranscript } from "./applyTranscriptEdit.ts";
import { parseTranscriptSegments } from "./storedTranscript.ts";

const spoken = ["Yes.", "I know Ben is ill.", "Yes.", "Bye."];
// The first row strikes the second "Yes."; a search by words would have hit the first one. In the
// last row the words differ, so nothing is removed.
test.each<[string, string, number, string]>([
	["as its lines say", spoken.join(" "), 2, "Yes. I know Ben is ill. Bye."],
	["heard anew in the same words", "Well, I know Ben is ill. Goodbye.", 1, "Well, Goodbye."],
	["heard anew with other signs", "Well, i know, Ben is ill! Goodbye.", 1, "Well, Goodbye."],
	["heard anew in other words", "Well, I know Ben's will. Goodbye.", 1, "Well, I know Ben's will. Goodbye."],
])("of a recording whose text is %s, a struck-out line takes its own words", (_case, text, struck, left) => {
	const transcript = JSON.stringify(
		spoken.map((said) => ({ text: said, source: "mic", transcriptionId: 7 })),
	);
	const base = parseTranscriptSegments(transcript);
	const recordings = [{ id: 7, text, timestamp: null }];
	const { shortened } = editNoteTranscript(transcript, recordings, {
		base,
		edited: base.toSpliced(struck, 1),
	});
	expect(shortened).toEqual([{ id: 7, text: left }]);
});
