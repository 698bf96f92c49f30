import { isQuick, load, median } from "./tools.mjs";

export const name = "dictation";

const ROUNDS = isQuick ? 1 : 9;

/** How long people wait for a dictation, beside the same steps by hand. The speech engine answers at once. */
export async function run(print) {
	const { startDictationDesk } = await load("testing/dictationDesk.ts");
	const { until } = await load("testing/testDesktop.ts");
	const { installStandInWhisper } = await load("testing/standInWhisper.ts");
	const engine = installStandInWhisper();
	const desk = await startDictationDesk(engine);
	const { app, microphone, text } = desk;
	const times = { start: [], bareStart: [], stop: [], bareStop: [] };
	try {
		engine.script({ answers: [{ text: "yes please" }] });
		await desk.choose({ dictationDestination: "paste" });
		await app.page("mainWindow", NOTE_STARTS);
		await app.desktop.run("sh", "-c", "printf bare | xclip -selection clipboard > /dev/null 2>&1");

		/** Milliseconds until the text window has changed. */
		const untilWritten = async (act) => {
			const startedAt = Date.now();
			await act();
			await until(() => text.read() && text.changedAt() > startedAt, "text in the window");
			return text.changedAt() - startedAt;
		};
		for (let round = 0; round <= ROUNDS; round++) {
			const pressedAt = Date.now();
			await desk.pressHotkey();
			const recordsAt = await until(() => app.page("mainWindow", `startedAt > ${pressedAt} && startedAt`));
			await microphone.say("yes please");
			const stop = await untilWritten(desk.pressHotkey);
			await until(async () => !(await desk.isRecording()));
			const bareStart = await app.page("mainWindow", OPEN_MICROPHONE);
			const bareStop = (await convertByHand(app)) + (await untilWritten(() => pasteByHand(app)));
			if (round === 0) continue; // starts the engine and warms up the microphone
			times.start.push(recordsAt - pressedAt);
			times.stop.push(stop);
			times.bareStart.push(bareStart);
			times.bareStop.push(bareStop);
		}
	} finally {
		await desk.end();
	}
	const compare = (label, ours, bare, target) =>
		print(
			`${label}: ${median(ours).toFixed(0)} ms, bare ${median(bare).toFixed(0)} ms, ratio ${(median(ours) / median(bare)).toFixed(2)} (target: ${target})`,
		);
	compare("from the hotkey to the recording", times.start, times.bareStart, "under 150 ms");
	compare("from the hotkey to the pasted text", times.stop, times.bareStop, "under 250 ms");
}

const NOTE_STARTS = `
	window.startedAt = 0;
	const { start } = MediaRecorder.prototype;
	MediaRecorder.prototype.start = function (...options) {
		start.apply(this, options);
		window.startedAt = Date.now();
	}; 0`;
const OPEN_MICROPHONE = `(async () => {
	const startedAt = performance.now();
	const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
	const duration = performance.now() - startedAt;
	for (const track of stream.getTracks()) track.stop();
	return duration;
})()`;

/** The last recording, as the speech engine wants it. */
async function convertByHand({ desktop, main }) {
	const file = await main(({ made }) => {
		const [{ id }] = made.databaseManager.getTranscriptions();
		return made.ipcHandlers.audioStorageManager.getAudioPath(id);
	});
	const startedAt = performance.now();
	await desktop.run("ffmpeg", "-v", "error", "-y", "-i", file, "-ar", "16000", "-ac", "1", `${file}.wav`);
	return performance.now() - startedAt;
}
const pasteByHand = ({ desktop }) => desktop.run("xdotool", "key", "ctrl+v");
