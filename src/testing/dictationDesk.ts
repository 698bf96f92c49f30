import { mkdirSync, mkdtempSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { DEBOUNCE_MS } from "#helpers/hotkeys/createDictationActivation.ts";
import { installStandInWhisper, type TestEngine } from "./standInWhisper.ts";
import { startApp, type TestApp } from "./testApp.ts";
import { startDesktop, until } from "./testDesktop.ts";
import { openTextWindow, type TextWindow } from "./textWindow.ts";
import { startMicrophone, type VirtualMicrophone } from "./virtualMicrophone.ts";

/** The application may hear of one press later than of the next. */
const MAX_DELIVERY_MS = 50;

export interface DictationDesk {
	app: TestApp;
	microphone: VirtualMicrophone;
	/** A window of another program, which has the focus. */
	text: TextWindow;
	/** Of the dictation hotkey. */
	hotkey: string;
	pressHotkey(): Promise<unknown>;
	isRecording(): Promise<boolean>;
	/** A press of the hotkey would begin a dictation. */
	isIdle(): Promise<boolean>;
	/** Speaks between two presses of the hotkey. */
	dictate(sentence: string): Promise<void>;
	/** Starts the application again after it was ended, by quitting if nothing else is given. */
	restart(end?: () => Promise<unknown>): Promise<void>;
	/** As another window would. */
	choose(settings: Record<string, unknown>): Promise<unknown>;
	/** Gives the keyboard back to the text, when a dictation has opened the model setup with the control panel behind it. */
	returnToText(): Promise<unknown>;
	end(): Promise<void>;
}

/** All that a dictation needs: microphone, voice, speech engine, application, and a window to write into. */
export async function startDictationDesk(
	engine: TestEngine = installStandInWhisper(),
	env: NodeJS.ProcessEnv = {},
): Promise<DictationDesk> {
	const desktop = await startDesktop();
	const home = mkdtempSync(join(desktop.env.HOME, "user-"));
	const models = join(home, ".cache", "orvasi", "whisper-models");
	mkdirSync(dirname(models), { recursive: true });
	symlinkSync(engine.modelsDir, models);
	let hotkey = "";
	const open = async () => {
		const app = await startApp({
			desktop,
			home,
			appPath: engine.app.appPath,
			env: { START_MINIMIZED: "true", ...env },
		});
		hotkey = await until(() => app.main(({ made }) => made.hotkeyManager.getActiveHotkey()), "hotkey");
		await until(() => app.page("mainWindow", "document.querySelector('.mic') !== null"), "overlay");
		return app;
	};
	const [microphone, app] = await Promise.all([startMicrophone(desktop), open()]);

	let pressedAt = Number.NEGATIVE_INFINITY;
	const pressHotkey = async () => {
		const soonest = pressedAt + DEBOUNCE_MS + MAX_DELIVERY_MS;
		await pause(Math.max(0, soonest - performance.now()));
		await desktop.run("xdotool", "key", hotkey);
		pressedAt = performance.now();
	};
	const micState = () => desk.app.page("mainWindow", "document.querySelector('.mic').dataset.state");
	const isRecording = async () => (await micState()) === "recording" && (await microphone.isOpen());
	const desk: DictationDesk = {
		app,
		microphone,
		text: await openTextWindow(desktop, "Letter"),
		hotkey,
		pressHotkey,
		isRecording,
		isIdle: async () => (await micState()) === "idle" && !(await microphone.isOpen()),
		dictate: async (sentence) => {
			await until(desk.isIdle, "the end of the dictation before");
			await pressHotkey();
			await until(isRecording, "recording");
			await microphone.say(sentence);
			await pressHotkey();
		},
		choose: (settings) =>
			desk.app.page(
				"mainWindow",
				`for (const [key, value] of Object.entries(${JSON.stringify(settings)})) {
					localStorage[key] = value;
					dispatchEvent(new StorageEvent("storage", { key, newValue: String(value), storageArea: localStorage }));
				}`,
			),
		returnToText: async () => {
			// It comes forward as it grows, after its splash
			const isPanelThere = () =>
				desk.app.main(({ made }) => made.windowManager.controlPanelWindow?.isMaximized);
			await until(isPanelThere, "the control panel");
			await desk.app.main(({ made }) => made.windowManager.hideModelWizardWindow());
			await desk.text.focus();
		},
		restart: async (end = desk.app.quit) => {
			await end();
			desk.app = await open();
		},
		end: async () => {
			await desk.app.quit();
			engine.remove();
			await desktop.end();
		},
	};
	// Words come as they were heard, and only the microphone's.
	await desk.choose({ languageModelSkipped: true, speakerDiarizationEnabled: false });
	return desk;
}
