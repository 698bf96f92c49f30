/*
 * Runs the labeller for one-on-one conversations against a test store and reads the names back
 * from the stored transcript. Cases go through label, which overwrites participants and lines on
 * the note that beforeEach made, runs the labeller for that note and returns the names a turn
 * later. Speaker mappings stay in the store between two calls within one test.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { silentLog } from "#testing/silentLog.ts";
import type { NoteItem } from "#types/store.ts";
import type { StoredSegment } from "#types/transcript.ts";
import { parseTranscriptSegments, serializeTranscriptSegments } from "#utils/transcript/storedTranscript.ts";
import { createOneOnOneLabels } from "./oneOnOne.ts";

let opened: ReturnType<typeof openTestStore>;
let noteId: number;
const noteChanges = {
	changed: vi.fn<(note: NoteItem) => void>(),
};
beforeEach(() => {
	vi.resetAllMocks();
	opened = openTestStore();
	noteId = opened.store.saveNote("Call", "").note.id;
});

const line = (speaker: string, more: Partial<StoredSegment> = {}): StoredSegment => ({
	text: `says ${speaker}`,
	source: speaker === "you" ? "mic" : "system",
	speaker,
	...more,
});
const me = { email: "Me@here.org" };
const ada = { email: "Ada@there.org", displayName: "Ada" };
/**
 * One entry per line, with "-" where no name is stored.
 */
const namesOf = () => {
	const lines = parseTranscriptSegments(opened.store.getNote(noteId)?.transcript);
	return lines.map(({ speakerName }) => speakerName ?? "-").join();
};
async function label(participants: unknown, lines: StoredSegment[]) {
	const { store } = opened;
	const transcript = serializeTranscriptSegments(lines);
	store.updateNote(noteId, { participants: JSON.stringify(participants), transcript });
	createOneOnOneLabels({ databaseManager: store, noteChanges, log: silentLog })({ id: noteId });
	await nextTurn();
	return namesOf();
}

/**
 * The last two lines share speaker_1, but Bo's is locked: a name found for the voice may fill the
 * second line and must leave the third alone.
 */
const call = [line("you"), line("speaker_1"), line("speaker_1", { speakerName: "Bo", speakerLocked: true })];
const unknown: StoredSegment = { text: "Yes.", source: "system" };
test.each<[string, unknown, StoredSegment[], string]>([
	["the other voice gets the other's name", [me, ada], call, "-,Ada,Bo"],
	["the owner is marked in the invitation", [{ email: "x@y.org", self: true }, ada], call, "-,Ada,Bo"],
	["an address is a name, too", [me, { email: "Ada@there.org" }], call, "-,Ada@there.org,Bo"],
	["the computer's sound is the other's", [me, ada], [line("you"), unknown], "-,Ada"],
	["two others", [ada, { email: "cy@there.org" }], call, "-,-,Bo"],
	["two other voices", [me, ada], [...call, line("speaker_2")], "-,-,Bo,-"],
	["nobody else speaks", [me, ada], [line("you")], "-"],
	["no list", { ada }, call, "-,-,Bo"],
])("a conversation of two: %s", async (_case, participants, lines, names) => {
	opened.query(
		"INSERT INTO google_calendar_tokens (google_email, access_token, refresh_token, expires_at, scope) VALUES ('me@here.org', '', '', 0, '')",
	);
	expect(await label(participants, lines)).toBe(names);
	const isNamed = names.includes("Ada");
	expect(opened.store.getSpeakerMappings(noteId)).toHaveLength(isNamed ? 1 : 0);
});

test("a name that somebody gave the other voice stays", async () => {
	// The voice belongs to Dee before Ada's invitation is looked at. Ada never replaces that, and
	// a later line without a speaker gets Dee.
	opened.store.setSpeakerMapping(noteId, "speaker_1", "Dee");
	expect(await label([ada], call)).toBe("-,-,Bo");
	expect(await label([ada], [...call, unknown])).toBe("-,-,Bo,Dee"); // recorded later
});
