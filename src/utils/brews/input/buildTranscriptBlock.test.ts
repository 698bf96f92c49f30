/*
 * Checks when lines get a speaker's label: the second argument decides if it is given, otherwise
 * the printed lines decide for themselves.
 */
import { expect, test } from "vitest";
import type { StoredSegment } from "#types/transcript.ts";
import { buildTranscriptBlock } from "./buildTranscriptBlock.ts";

const ours: StoredSegment = { text: "Ben sees a doctor", source: "mic", speaker: "you" };
const theirs: StoredSegment = { text: "Good", source: "system" };
// The last two cases print the same line; only the system line among the note's lines puts "You: "
// before it.
test.each([
	["both sides", [ours, theirs], undefined, "You: Ben sees a doctor\nThem: Good", true],
	["a room, where anybody may have spoken", [ours], undefined, "Ben sees a doctor", false],
	["what was said into the note of a call", [ours], [theirs, ours], "You: Ben sees a doctor", true],
])("%s", (_case, lines, noteLines, said, isMeetingNote) => {
	const transcriptBlock = `## Meeting Transcript\n${said}`;
	expect(buildTranscriptBlock(lines, noteLines)).toEqual({ transcriptBlock, isMeetingNote, removedChars: 0 });
});
