/*
 * Plays one dictation from end to end and reports it line by line: hotkey, a spoken sentence,
 * hotkey again, then the text in another window. The engine is chosen first, because the desk is
 * started with it. Once started, the desk is ended even when a step fails.
 */
import { mkdirSync } from "node:fs";
import { startDictationDesk } from "./dictationDesk.ts";
import { installRealWhisper, installStandInWhisper } from "./standInWhisper.ts";
import { until } from "./testDesktop.ts";

const FOLDER = "try";

/** The stand-in understands English; the real one, whose folder CORVALEN_TEST_ENGINES names, knows only this sentence. */
const chooseEngine = (sentence: string) =>
	process.env.CORVALEN_TEST_ENGINES
		? { name: `whisper-server from ${process.env.CORVALEN_TEST_ENGINES}`, ...installRealWhisper(sentence) }
		: { name: "the stand-in for whisper-server", ...installStandInWhisper() };

/** Dictates a sentence into a text window and tells what happens. Answers whether text has arrived there. */
export async function tryDictation(sentence: string, say: (line: string) => void): Promise<boolean> {
	say("Starting Corvalen, a microphone and a text window on a virtual screen …");
	const engine = chooseEngine(sentence);
	const desk = await startDictationDesk(engine);
	const { app, microphone, text, hotkey } = desk;
	const picture = async (name: string) => {
		const file = `${FOLDER}/${name}.png`;
		await app.desktop.run("import", "-window", "root", file);
		return file;
	};
	let startedAt = 0;
	const press = async () => {
		// Set anew at each press, so passed() first tells how long recording took to begin, and
		// later how long the text took.
		startedAt = Date.now();
		await desk.pressHotkey();
	};
	const passed = () => `${((Date.now() - startedAt) / 1000).toFixed(1)} s`;
	try {
		mkdirSync(FOLDER, { recursive: true });
		await desk.choose({ dictationDestination: "paste" });

		await press();
		await until(desk.isRecording, "recording");
		say(`${hotkey} pressed. It records after ${passed()}.`);
		// Not awaited at once, so that the picture is taken while the sentence is being played.
		// The second press has to wait for its end.
		const speaking = microphone.say(sentence);
		say(`A voice says: ${sentence}`);
		const recording = await picture("recording");
		await speaking;

		await press();
		say(`${hotkey} pressed again.`);
		const [row] = await until(async () => {
			const rows = await app.main(({ made }) => made.databaseManager.getTranscriptions());
			// False keeps the wait going, for an empty table as for a row still in work; a
			// finished first row hands over the rows.
			return ["completed", "failed"].includes(rows[0]?.status ?? "") && rows;
		}, "recognised speech");
		// After a failure no text is on its way, so only a completed row is worth waiting for.
		if (row?.status === "completed") await until(text.read, "text in the window");
		say(
			text.read()
				? `After ${passed()} the text window holds what ${engine.name} has heard: ${text.read()}`
				: `Nothing was written: ${row?.error_message}. The recording is kept and can be tried again.`,
		);
		say(`Pictures: ${recording}, ${await picture("written")}`);
		return text.read() !== "";
	} finally {
		await desk.end();
	}
}
