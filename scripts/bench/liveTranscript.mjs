import { setTimeout as pause } from "node:timers/promises";
import { isQuick, load } from "./tools.mjs";

export const name = "liveTranscript";

const MINUTES = isQuick ? 0.05 : 10;
const INTERVAL_SECONDS = 30;
/** An edge between two passes may stand so long before the newest sound, where nobody speaks. */
const QUIET_CUT_SECONDS = 3;
const TALK = [
	["say", "we need to buy new chairs for the office"],
	["answer", "how many people will come on monday"],
	["say", "the weather is very nice today"],
	["answer", "we need to buy new chairs for the office"],
];

/** A long conversation whose transcript somebody reads while it goes on: how far it trails, and what the note has in the end. */
export async function run(print) {
	print(`two voices talk for ${MINUTES} minutes`);
	const { startDictationDesk } = await load("testing/dictationDesk.ts");
	const { openMeetingDesk } = await load("testing/meetingDesk.ts");
	const desk = await startDictationDesk();
	const meeting = openMeetingDesk(desk);
	const spoken = [];
	const lags = [];
	const passes = [];
	try {
		await meeting.agree();
		await desk.choose({ speakRecordingNotice: false, liveTranscriptIntervalSeconds: INTERVAL_SECONDS });
		const noteId = await meeting.openNote("Long talk");
		await meeting.pressBar();
		await meeting.isRecording();
		const end = Date.now() + MINUTES * 60_000;
		let isOver = false;
		const watch = async () => {
			for (let passingSince = 0; !isOver; await pause(200)) {
				const meta = await desk.app.main(({ made }) => made.liveCallTranscriber.snapshot().meta);
				lags.push(meta.lagSeconds);
				const isPassing = meta.status === "transcribing";
				if (isPassing && !passingSince) passingSince = Date.now();
				if (!isPassing && passingSince) passes.push((Date.now() - passingSince) / 1000);
				if (!isPassing) passingSince = 0;
			}
		};
		const watching = watch();
		while (Date.now() < end) {
			const [how, sentence] = TALK[spoken.length % TALK.length];
			await desk.microphone[how](sentence);
			spoken.push(sentence);
			await pause(700);
		}
		isOver = true;
		await watching;
		await meeting.pressBar();
		const stoppedAt = Date.now();
		let lines = [];
		for (; lines.length === 0; await pause(500)) lines = await meeting.lines(noteId);

		const [lag, pass] = [Math.max(...lags), Math.max(0, ...passes)];
		const target = INTERVAL_SECONDS + pass + QUIET_CUT_SECONDS;
		print(
			`behind the talk: ${lag.toFixed(1)} s at most (target: ${target.toFixed(1)} s), ${passes.length} passes`,
		);
		print(`from the stop to the words in the note: ${((Date.now() - stoppedAt) / 1000).toFixed(0)} s`);
		const [said, heard] = [spoken, lines.map(({ text }) => text)].map((texts) => texts.join(" ").split(" "));
		const [missing, extra] = [without(said, heard), without(heard, said)];
		print(`in the note: ${said.length} words, ${missing} missing, ${extra} too many (target: 0)`);
	} finally {
		await desk.end();
	}
}

/** How many of the words aren't among the others, each of which counts once. */
function without(words, others) {
	const left = [...others];
	return words.filter((word) => !left.includes(word) || !left.splice(left.indexOf(word), 1)).length;
}
