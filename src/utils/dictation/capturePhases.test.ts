import { expect, test } from "vitest";
import { type CaptureEvent, type CapturePhase, isBusyPhase, nextPhase } from "./capturePhases.ts";

test.each<[string, CaptureEvent[], CapturePhase]>([
	["from the key to the text", ["recorded", "stop", "closed", "recognised", "delivered"], "done"],
	["the same, streamed", ["streamed", "stop", "closed", "recognised", "delivered"], "done"],
	["released before the microphone was open", ["stop", "recorded"], "givenUp"],
	["cancelled before the microphone was open", ["cancel", "failed"], "givenUp"],
	["no microphone", ["failed", "recorded"], "failed"],
	["stopped twice", ["recorded", "stop", "stop"], "stopping"],
	["cancelled while recording", ["recorded", "cancel", "closed"], "givenUp"],
	["cancelled while streaming", ["streamed", "cancel", "stop"], "givenUp"],
	["cancelled while the recorder closes", ["recorded", "stop", "cancel", "closed"], "givenUp"],
	["recognition failed", ["recorded", "stop", "closed", "failed", "recognised"], "failed"],
	["cancelled, and answered later", ["recorded", "stop", "closed", "cancel", "recognised"], "abandoned"],
	["answered too late", ["recorded", "stop", "closed", "overdue", "recognised", "delivered"], "abandoned"],
	["cancelled too late", ["recorded", "stop", "closed", "recognised", "cancel"], "delivering"],
])("%s", (_case, events, end) => {
	expect(events.reduce(nextPhase, "starting")).toBe(end);
});

test("the next capture waits for recognition, not for the paste", () => {
	expect(
		[undefined, "starting", "processing", "delivering"].map((phase) => isBusyPhase(phase as never)),
	).toEqual([false, true, true, false]);
});
