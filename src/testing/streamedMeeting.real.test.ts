/*
 * Runs a whole meeting at a streaming desk and checks what the transcript shows during the talk
 * and what the note holds after it. One desk and one meeting are opened before the tests and
 * shared by them, so the second test starts from the settings that the first one used. The first
 * test plays the service by hand: it sends partial and final texts through the sessions. The
 * second switches to local transcription and only counts lines.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openMeetingDesk } from "./meetingDesk.ts";
import { type StreamingDesk, startStreamingDesk } from "./streamingDesk.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";

let desk: StreamingDesk;
let meeting: ReturnType<typeof openMeetingDesk>;
beforeAll(async () => {
	desk = await startStreamingDesk();
	meeting = openMeetingDesk(desk);
	await meeting.agree();
	await desk.choose({ speakRecordingNotice: false, noteBatchTranscriptionEnabled: false });
});
afterAll(() => desk.end());

/**
 * The text goes into the expression as a JSON literal, so quotes in it can't break the script.
 * While there is no transcript yet, the answer is undefined and the wait goes on.
 */
const shows = (text: string) =>
	until(
		() =>
			meeting.panel(`document.querySelector(".transcript")?.textContent.includes(${JSON.stringify(text)})`),
		`"${text}" in the transcript`,
	);

test("words of a conversation are read while they are spoken, and the last ones stand in the note", async () => {
	const noteId = await meeting.openNote("Office");
	await meeting.pressBar();
	await meeting.isRecording();
	await desk.microphone.say(SENTENCE);
	const mine = await until(async () => desk.service.sessions[0], "a line for the microphone");
	mine.partial(1, "we need to buy");
	await shows("we need to buy");
	mine.final(1, "We need to buy new chairs.");
	await shows("We need to buy new chairs.");
	await desk.microphone.answer("how many people will come on monday");
	const other = await until(async () => desk.service.sessions[1], "a line for the computer's sound");
	other.final(1, "How many people will come?");
	await shows("How many people will come?");
	// Last words have to be set before the bar is pressed again, since they are expected in the
	// note once the recording has stopped.
	other.lastWords = ["Thank you."];
	mine.lastWords = ["Ten."];
	await meeting.pressBar();
	await meeting.shows("Record into this note");
	// Sorted, so that the comparison does not depend on which of the two sources was stored first.
	const lines = async () =>
		(await meeting.lines(noteId)).map(({ source, text }) => `${source}: ${text}`).toSorted();
	await expect
		.poll(lines)
		.toEqual([
			"mic: Ten.",
			"mic: We need to buy new chairs.",
			"system: How many people will come?",
			"system: Thank you.",
		]);
});

test("an engine on this computer writes along, too", async () => {
	await desk.choose({ useLocalWhisper: true, transcriptionMode: "local" });
	const noteId = await meeting.openNote("Home");
	await meeting.pressBar();
	await meeting.isRecording();
	await desk.microphone.say(SENTENCE);
	const before = await meeting.words(noteId);
	expect(await desk.microphone.isOpen()).toBe(true);
	await desk.microphone.say("this is another sentence");
	await meeting.pressBar();
	await meeting.shows("Record into this note");
	await until(async () => (await meeting.lines(noteId)).length > before.length, "the second sentence");
});
