// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { describeMic, type MicTipInput, resolveMicState } from "./micTip.ts";

/**
 * Each row below changes only the fields it names, so the empty change reads as title and key
 * alone.
 */
const idle: MicTipInput = {
	state: "idle",
	destination: "note",
	noteTitle: "Kitchen",
	hasSpeakerLabels: false,
	activationMode: "tap",
	hotkeyLabel: "F8",
};
// Missing parts take their separator with them: without a title just "F8" is left. Speaker labels
// come first while idle, but are part of the sentence while recording.
test.each<[Partial<MicTipInput>, string]>([
	[{}, "Kitchen · F8"],
	[{ noteTitle: null }, "F8"],
	[{ destination: "paste" }, "Current app · F8"],
	[{ activationMode: "push", hasSpeakerLabels: true }, "Speaker labels · Kitchen · Hold F8 to speak"],
	[{ state: "recording" }, "Recording → Kitchen"],
	[{ state: "conversation" }, "Recording → Kitchen"],
	[{ state: "recording", hasSpeakerLabels: true }, "Recording with speaker labels → Kitchen"],
	[{ state: "recording", destination: "paste" }, "Recording..."],
	[{ state: "processing" }, "Transcribing → Kitchen"],
	[{ state: "processing", destination: "paste" }, "Processing..."],
])("%j reads %j", (change, text) => {
	expect(describeMic({ ...idle, ...change })).toBe(text);
});

test("a start looks like a recording, and what goes on counts more than the pointer", () => {
	const rest = { isStarting: false, isRecording: false, isProcessing: false, isConversation: false };
	expect(resolveMicState({ ...rest, isStarting: true }, true)).toBe("recording");
	// Two activities at once show the order: processing wins over a conversation. The pointer is
	// on the button in each call, yet gives "hover" only when nothing goes on.
	expect(resolveMicState({ ...rest, isProcessing: true, isConversation: true }, true)).toBe("processing");
	expect(resolveMicState({ ...rest, isConversation: true }, true)).toBe("conversation");
	expect(resolveMicState(rest, true)).toBe("hover");
});
