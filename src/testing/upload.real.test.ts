import { execFileSync } from "node:child_process";
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { AUDIO_EXTENSIONS } from "#utils/speech/audioType.ts";
import { openGallery } from "./gallery/openGallery.ts";
import { installStandInWhisper, speak } from "./standInWhisper.ts";
import { startApp, type TestApp } from "./testApp.ts";
import { startDesktop, type TestDesktop, until } from "./testDesktop.ts";

const engine = installStandInWhisper();
const WORDS = "the plasterer starts on tuesday and the worktop comes on thursday";
let desktop: TestDesktop;
let app: TestApp;
let home: string;
let view: Awaited<ReturnType<typeof openGallery>>;
const start = async () => {
	app = await startApp({ desktop, home, appPath: engine.app.appPath });
	view = await openGallery(app, "?view=upload");
};
beforeAll(async () => {
	desktop = await startDesktop();
	home = join(desktop.env.HOME, "user");
	const models = join(home, ".cache", "orvasi", "whisper-models");
	mkdirSync(dirname(models), { recursive: true });
	symlinkSync(engine.modelsDir, models);
	await start();
});
afterAll(async () => {
	await app.quit();
	engine.remove();
	await desktop.end();
});

const press = (...keys: string[]) => desktop.run("xdotool", "key", "--delay", "40", ...keys);
/** By keyboard, once it is there. */
const pressButton = async (name: string) => {
	await until(
		() =>
			view.page(`(() => {
				const found = [...document.querySelectorAll(".view button")].find(({ innerText }) => innerText.startsWith("${name}"));
				found?.focus();
				return found !== undefined && document.activeElement === found && document.hasFocus();
			})()`),
		`the button "${name}"`,
	);
	await press("Return");
};
const choose = async (path: string) => {
	await app.main(({ shell }, file) => void (shell.dialogs.openFile = async () => file), path);
	await pressButton("Drop audio file");
};
const recordingOf = (extension: string): string => {
	const voice = join(home, "voice.wav");
	writeFileSync(voice, speak(WORDS));
	const file = join(home, `Site visit.${extension}`);
	execFileSync("ffmpeg", ["-y", "-loglevel", "error", "-i", voice, file]);
	return file;
};
/** The newest note with its recordings. */
const latest = () =>
	app.main(({ made }) => {
		const { databaseManager: store, audioStorageManager } = made;
		const id = Math.max(...store.getNotes("upload").map(({ id }) => id));
		const note = store.getNote(id);
		const recordings = store.getTranscriptionsForNote(id).map(({ id, status, text }) => {
			return { id, status, text, hasSound: audioStorageManager.getAudioPath(id) !== null };
		});
		return { id, title: note?.title, content: note?.content, recordings };
	});

test.each(AUDIO_EXTENSIONS)("a recording in %s becomes a note, and is kept", async (extension) => {
	engine.script({ answers: [{ text: WORDS }] });
	await choose(recordingOf(extension));
	await pressButton("Transcribe");
	await pressButton("Upload Another");
	expect(await latest()).toMatchObject({
		title: "the plasterer starts on tuesday and...",
		content: WORDS,
		recordings: [{ status: "completed", text: WORDS, hasSound: true }],
	});
});

test("an upload that a crash interrupts can be transcribed after the next start", async () => {
	engine.script({ answers: [{ hangs: true }] });
	await choose(recordingOf("mp3"));
	const before = engine.requests().length;
	await pressButton("Transcribe");
	await until(() => engine.requests().length > before);
	process.kill(await app.main(() => process.pid), "SIGKILL");
	await app.exited;
	await start();
	const { recordings } = await latest();
	expect(recordings).toMatchObject([{ status: "failed", text: "", hasSound: true }]);
	engine.script({ answers: [{ text: WORDS }] });
	await view.page(`appBridge.retryTranscription(${recordings[0]?.id}, { useLocalWhisper: true })`);
	expect(await latest()).toMatchObject({ title: "Site visit", content: WORDS });
});
