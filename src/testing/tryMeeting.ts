/*
 * Plays a short conversation into a meeting recording and prints the note's lines by speaker. The
 * sentences follow one another, each awaited, between one press of the bar that starts the
 * recording and one that stops it. The words are read after the stop, and the desk is ended even
 * when a step fails.
 */
import { mkdirSync } from "node:fs";
import { startDictationDesk } from "./dictationDesk.ts";
import { openMeetingDesk } from "./meetingDesk.ts";
import { until } from "./testDesktop.ts";

const CONVERSATION = [
	["say", "we need to buy new chairs for the office"],
	["answer", "how many people will come on monday"],
	["say", "the weather is very nice today"],
] as const;

/** Records a conversation of two voices into a note and shows what stands there. Answers whether anything does. */
export async function tryMeeting(say: (line: string) => void): Promise<boolean> {
	say("Starting Corvalen, a microphone and loudspeakers on a virtual screen …");
	const desk = await startDictationDesk();
	const meeting = openMeetingDesk(desk);
	const picture = async (name: string) => {
		const file = `try/${name}.png`;
		await desk.app.desktop.run("import", "-window", "root", file);
		return file;
	};
	try {
		mkdirSync("try", { recursive: true });
		await meeting.agree();
		const noteId = await meeting.openNote("Conversation");
		await meeting.pressBar();
		await meeting.isRecording();
		for (const [how, sentence] of CONVERSATION) {
			say(`${how === "say" ? "In the room" : "In the call"}: ${sentence}`);
			// The first word of each entry is the name of the microphone's method, so CONVERSATION
			// may only use names that exist there.
			await desk.microphone[how](sentence);
		}
		const recording = await picture("meeting");
		await meeting.pressBar();
		say("The recording is stopped. In the note stands:");
		const lines = await meeting.words(noteId);
		for (const { source, text } of lines) say(`  ${source === "mic" ? "You" : "Them"}: ${text}`);
		if (lines.every(({ source }) => source === "mic"))
			say("The computer's sound wasn't recorded: its helper program isn't there.");
		const last = JSON.stringify(lines.at(-1)?.text);
		// The picture is to show the transcript, so it waits until the page displays the last
		// line. JSON.stringify has made that line a quoted literal for the page's code.
		await until(() => desk.app.page("controlPanelWindow", `document.body.innerText.includes(${last})`));
		say(`Pictures: ${recording}, ${await picture("transcript")}`);
		return true;
	} finally {
		await desk.end();
	}
}
