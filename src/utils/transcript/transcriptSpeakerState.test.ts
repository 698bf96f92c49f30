/*
 * Follows the speaker fields of a line through what may change them: reading stored data, a claim
 * by an automatic pass, merging a finished recording, and an edit by the user. Throughout, a name
 * the user has locked must survive. Lines are matched by what they say and not by their ids, which
 * the merge and edit tests show with ids that differ or have shifted.
 */
import { expect, test } from "vitest";
import type { TranscriptSegment } from "#types/transcript.ts";
import { applyTranscriptEdit } from "./applyTranscriptEdit.ts";
import { mergeTranscriptSegments } from "./mergeTranscriptSegments.ts";
import { resolveCaptureSpeaker } from "./speakerIdentity.ts";
import { planSpeakerLabelCommit } from "./speakerLabelCommit.ts";
import {
	isTranscriptSpeakerLocked,
	lockTranscriptSpeaker,
	normalizeTranscriptSegment,
	normalizeTranscriptSegments,
	type SpeakerPatch,
} from "./transcriptSpeakerState.ts";

/**
 * The first argument becomes the id and also the text, unless `more` gives another text. That way
 * several lines can say "Yes." under ids of their own.
 */
const line = (text: string, more: Partial<TranscriptSegment> = {}): TranscriptSegment => ({
	id: text,
	text,
	source: "system",
	...more,
});
/**
 * The cast lets through old or unknown statuses that the type doesn't allow.
 */
const stored = (speakerStatus: string) => ({ speakerStatus }) as SpeakerPatch;

// A stored status wins over one derived from the other fields, but a lock source of "user" wins
// even over a stored "confirmed". "Locked" with a capital isn't known, so that line falls back to
// its speaker and reads as confirmed. A lock source other than "user" locks nothing.
test.each<[string, Partial<TranscriptSegment>, string | undefined]>([
	["the owner", { source: "mic", speaker: "you" }, undefined],
	["another voice", { speaker: "speaker_0" }, "confirmed"],
	["a label that is still resolving", { speaker: "speaker_0", speakerIsPlaceholder: true }, "provisional"],
	["a suggestion without a name", { speaker: "speaker_0", suggestedName: "Ada" }, "suggested"],
	["a suggestion against a name", { speaker: "s", suggestedName: "Ada", speakerName: "Bo" }, "confirmed"],
	["a stored status", { speaker: "speaker_0", speakerStatus: "suggested" }, "suggested"],
	["an old status", stored("uncertain_overlap"), "provisional"],
	["an unknown status", { speaker: "speaker_0", ...stored("Locked") }, "confirmed"],
	["an old lock", stored("user_locked"), "locked"],
	["a lock by the user", { speakerStatus: "confirmed", speakerLockSource: "user" }, "locked"],
	["a pass that only left its name", { speaker: "s", speakerLockSource: "diarization" }, "confirmed"],
])("the state of %s", (_case, fields, status) => {
	const read = normalizeTranscriptSegment(line("Hi", fields));
	expect(read.speakerStatus).toBe(status);
	expect(read.speakerLocked).toBe(status === "locked");
	expect(isTranscriptSpeakerLocked(read)).toBe(status === "locked");
	// Reading a line twice must change nothing, because normalised lines are stored and read
	// again.
	expect(normalizeTranscriptSegment(read)).toEqual(read);
});

test("only the microphone says who speaks", () => {
	expect(resolveCaptureSpeaker("mic")).toEqual({ speaker: "you", speakerIsPlaceholder: false });
	expect([resolveCaptureSpeaker("system"), resolveCaptureSpeaker(undefined)]).toEqual([null, null]);
});

const ada = { speaker: "speaker_0", speakerName: "Ada" };
// Each row holds what the line has, what the pass claims, the options, and the verdict with its
// reason. Blanks around a name don't count but its case does: " Ada " equals "Ada", while "ada" is
// only offered. A placeholder gives way to a name at once. Unattended, a new name is offered
// instead of filled in, and a bare id is skipped since there is no name to offer.
test.each([
	["nothing but blanks", ada, { speakerName: " " }, {}, "skip no_claim"],
	["a locked line", ada, { speakerName: "Bo" }, { locked: true }, "skip locked"],
	["the same name", { ...ada, speakerName: " Ada " }, { speakerName: "Ada" }, {}, "skip unchanged"],
	["the same name for another id", ada, { ...ada, speaker: "speaker_1" }, {}, "fill agrees"],
	["the same, unattended", ada, { ...ada, speaker: "speaker_1" }, { unattended: true }, "skip unchanged"],
	["what is offered already", { suggestedName: "Bo" }, { speakerName: "Bo" }, {}, "skip already_offered"],
	["another name", ada, { speakerName: "ada" }, {}, "offer would_replace_shown_label"],
	["another id for a named line", ada, { speaker: "speaker_1" }, {}, "offer would_replace_shown_label"],
	[
		"a name for a placeholder",
		{ ...ada, speakerIsPlaceholder: true },
		{ speakerName: "Bo" },
		{},
		"fill unknown",
	],
	["the id that is there", { speaker: "speaker_0" }, { speaker: "speaker_0" }, {}, "skip unchanged"],
	["a first id", {}, { speaker: "speaker_0" }, {}, "fill unknown"],
	["a name, unattended", {}, { speakerName: "Bo" }, { unattended: true }, "offer unattended"],
	["an id, unattended", {}, { speaker: "speaker_0" }, { unattended: true }, "skip nothing_to_offer"],
])("an automatic pass claims %s", (_case, existing, claim, options, verdict) => {
	const { action, reason } = planSpeakerLabelCommit(existing, claim, options);
	expect(`${action} ${reason}`).toBe(verdict);
});

test("a finished recording's lines find those that are shown, and leave their names", () => {
	const named = lockTranscriptSpeaker(line("a", { text: "Yes.", transcriptionId: 7 }), {
		speakerName: "Ada",
	});
	// Two shown lines both say "Yes.", so each may be matched only once and in order: "x" takes
	// over from "a", and "y" from "b".
	const shown = [named, line("b", { text: "Yes." }), line("c", { text: "So", timestamp: 5, ...ada })];
	const merged = mergeTranscriptSegments(shown, [
		line("x", { text: "Yes.", speakerName: "Bo" }),
		line("y", { text: " Yes. ", speaker: "speaker_1", speakerName: "Bo" }),
		line("z", { text: "So", timestamp: 9, speaker: "speaker_0", speakerName: "Cy" }),
		line("later", { text: "So", timestamp: 20_000 }),
		line("new", { source: "mic" }),
	]);
	// The finished lines keep their own ids and times but take the transcription id and the lock
	// of the shown line. "b" had no name, so "Bo" fills it; "c" was already "Ada", so "Cy" becomes
	// a mere suggestion. "later" and "new" come out as lines of their own.
	expect(merged).toMatchObject([
		{ id: "x", transcriptionId: 7, speakerName: "Ada", speakerStatus: "locked" },
		{ id: "y", speakerName: "Bo", speakerIsPlaceholder: false },
		{ id: "z", timestamp: 9, speakerName: "Ada", suggestedName: "Cy" },
		{ id: "later" },
		{ id: "new" },
	]);
	expect(mergeTranscriptSegments(merged, [])).toEqual(merged);
	expect(mergeTranscriptSegments([], shown)).toEqual(normalizeTranscriptSegments(shown));
});

test("an edit keeps what came to the transcript meanwhile", () => {
	const base = [line("stored-0", { text: "Yes." }), line("stored-1", { text: "Yes." }), line("stored-2")];
	// The user named the first "Yes.", deleted the second and left the last line alone.
	const edited = [lockTranscriptSpeaker(base[0]!, { speakerName: "Ada" }), base[2]!];
	// Something was dictated in front meanwhile, which moved each "Yes." up by one id, and the
	// last line was transcribed anew. Going by ids would give Ada's name to "dictated since".
	const current = [
		line("stored-0", { text: "dictated since" }),
		line("stored-1", { text: "Yes.", transcriptionId: 4 }),
		line("stored-2", { text: "Yes." }),
		line("stored-3", { text: "transcribed again" }),
	];
	const result = applyTranscriptEdit(base, edited, current);
	// The name lands on the first "Yes." with its new transcription id, the second is gone, and
	// the old text of the last line doesn't return.
	expect(result).toMatchObject([
		{ text: "dictated since" },
		{ text: "Yes.", transcriptionId: 4, speakerName: "Ada", speakerLocked: true },
		{ text: "transcribed again" },
	]);
	// A line the edit didn't touch must be the same object, not a copy.
	expect(result[0]).toBe(current[0]);
});
