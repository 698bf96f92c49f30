/*
 * Runs lists of events through the phase table, each from "announcing", and checks where they end.
 */
import { expect, test } from "vitest";
import { nextRecordingPhase, type RecordingEvent, type RecordingPhase } from "./recordingPhase.ts";

// Events without an entry in the current phase are ignored: "opened" after giving up revives
// nothing, and a second "stop" doesn't disturb the transcription.
test.each<[string, RecordingEvent[], RecordingPhase]>([
	["the whole way", ["announced", "opened", "stop", "closed", "transcribed"], "done"],
	["stopped while it is announced", ["stop", "announced", "opened"], "givenUp"],
	["stopped while it opens", ["announced", "stop", "opened"], "givenUp"],
	["no microphone", ["announced", "failed", "stop"], "givenUp"],
	["stopped twice", ["announced", "opened", "stop", "stop", "closed", "stop"], "transcribing"],
	["a late failure of its start", ["announced", "opened", "failed"], "recording"],
])("%s", (_case, events, expected) => {
	expect(events.reduce<RecordingPhase>(nextRecordingPhase, "announcing")).toBe(expected);
});
