/*
 * Drives the real application by keyboard through its first run: choosing models, quitting in the
 * middle of a download, dictating into its own box and into another window, and signing in. The
 * tests share one desktop, and `app` always holds the application started last, so helpers read it
 * anew at each use. A local server hands out the model downloads in a fixed order and holds them
 * back until `finishDownload` is called. The second test begins by quitting what the first one
 * left running, so their order matters.
 */
import { createHash, randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, symlinkSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type FileServer, startFileServer } from "./fileServer.ts";
import { useKeyboard } from "./keyboard.ts";
import { startAccounts } from "./standInAccounts.ts";
import { installStandInWhisper } from "./standInWhisper.ts";
import { startApp, type TestApp } from "./testApp.ts";
import { startDesktop, until } from "./testDesktop.ts";
import { openTextWindow } from "./textWindow.ts";
import { startMicrophone, type VirtualMicrophone } from "./virtualMicrophone.ts";

const SENTENCE = "we need to buy new chairs for the office";
/**
 * The same bytes serve as speech model and as language model, so one size and one checksum fit
 * both.
 */
const model = randomBytes(3_000_000);
const engine = installStandInWhisper({ models: [] });
let app: TestApp;
let server: FileServer;
let microphone: VirtualMicrophone;
/** The speech model's download stands still until then, and then the language model's. */
let finishDownload = () => {};

/** On a computer that has no model yet, and finds them on this machine. */
async function start(home: string): Promise<void> {
	// Takes over the desktop of the previous `app`. Passing the same `home` again is what lets a
	// second start go on where the first stopped.
	app = await startApp({ desktop: app.desktop, home, appPath: engine.app.appPath, isFirstRun: true });
	// The catalogue belongs to the running application, so it has to be changed again after each
	// start, before a download is chosen.
	await app.main(
		({ made }, address, sizeBytes, sha256) => {
			// Size and checksum are replaced together with the address, since they must describe
			// the bytes that the server sends.
			const speech = made.localModelCatalog.getWhisperModels().medium!;
			Object.assign(speech, { downloadUrl: address, expectedSizeBytes: sizeBytes, sha256 });
			for (const provider of made.localModelCatalog.getLocalProviders()) {
				// Only the provider that lists this model is pointed at the server; the others
				// keep their addresses.
				const found = provider.models.find(({ id }) => id === "gemma-3-1b-it-q4_k_m");
				if (found) Object.assign(provider, { baseUrl: address });
				if (found) Object.assign(found, { sizeBytes, sha256 });
			}
		},
		server.address,
		model.length,
		createHash("sha256").update(model).digest("hex"),
	);
}
beforeAll(async () => {
	const desktop = await startDesktop();
	// Only `desktop` is filled in, which is all that `start` reads from the previous application.
	app = { desktop } as TestApp;
	// One reply for each request, in this order: the speech model until the application quits, the
	// speech model after the restart, then the language model. A further request would get the
	// last reply again.
	server = await startFileServer(
		(response) => {
			// Announces 3,000,000 bytes, sends 1,000,000 and never ends, so the download stands at
			// a third.
			response.writeHead(200, { "content-length": model.length }).write(model.subarray(0, 1_000_000));
		},
		(response, { range }) => {
			// `bytes=1000000-` gives 1,000,000: the answer is then 206 with the remaining
			// 2,000,000 bytes, and its range reads `bytes 1000000-2999999/3000000`. Without a
			// range it is 200 and the whole model.
			const from = Number(/\d+/.exec(range ?? "")?.[0] ?? 0);
			const part = model.subarray(from);
			const about = { "content-range": `bytes ${from}-${model.length - 1}/${model.length}` };
			response
				.writeHead(range ? 206 : 200, { "content-length": part.length, ...(range && about) })
				.flushHeaders();
			// Set only when the request arrives. Called earlier, `finishDownload` does nothing,
			// and the download would wait on.
			finishDownload = () => response.end(part);
		},
		(response) => {
			response.writeHead(200, { "content-length": model.length }).flushHeaders();
			// From here on `finishDownload` means the language model; the speech model must have
			// been released before.
			finishDownload = () => response.end(model);
		},
	);
	const home = mkdtempSync(join(desktop.env.HOME, "user-"));
	const models = join(home, ".cache", "orvasi", "whisper-models");
	// `symlinkSync` makes no parent directories, so they have to exist first. Through the link,
	// what the application stores there lands in the engine's directory.
	mkdirSync(dirname(models), { recursive: true });
	symlinkSync(engine.modelsDir, models);
	microphone = await startMicrophone(desktop);
	await start(home);
});
// The application quits before the desktop it runs on ends.
afterAll(async () => {
	server.close();
	await app.quit();
	engine.remove();
	await app.desktop.end();
});

/**
 * Given as a function because `app` is replaced at each start.
 */
const { choose, shows } = useKeyboard(() => app);
const pressHotkey = () => app.desktop.run("xdotool", "key", "F8"); // whoever has the keyboard
const overlayState = () => app.page("mainWindow", "document.querySelector('.mic')?.dataset.state");
async function dictate(): Promise<void> {
	// The same key starts and stops, so a press before the overlay is at rest could end something
	// instead of beginning it.
	await until(async () => (await overlayState()) === "idle", "an overlay at rest");
	await pressHotkey();
	// Waits for the open microphone too, or the first words would be spoken before anything
	// records them.
	await until(async () => (await overlayState()) === "recording" && (await microphone.isOpen()), "recording");
	await microphone.say(SENTENCE);
	await pressHotkey();
}
const isOverlayShown = () => app.main(({ made }) => made.windowManager.isDictationPanelVisible());
/**
 * Waits for the panel instead of answering yes or no.
 */
const isPanelOpen = () =>
	until(() => app.page("controlPanelWindow", "document.querySelector('.statusbar') !== null"), "the panel");
/**
 * Values come back as strings, hence "true" in the comparisons, and null stands for a key that is
 * not there.
 */
const stored = (key: string) => app.page("controlPanelWindow", `localStorage.getItem("${key}")`);

test("a new user gets by keyboard to a dictated sentence, also when the application is closed on the way", async () => {
	await shows("How would you like to set this up?");
	expect(await isOverlayShown()).toBe(false);
	await choose("Next");
	await choose("Low");
	await shows("Downloading speech model…");
	await choose("Next");
	await shows("Still downloading");
	// Dictating without a finished model must lead to a note in the overlay and not to the window
	// for choosing models.
	await pressHotkey();
	await until(() => app.page("mainWindow", "document.body.innerText.includes('Still downloading')"));
	expect(await app.main(({ made }) => made.windowManager.isModelWizardVisible())).toBe(false);
	await app.quit();

	// Same home, so the choices made before are not asked for again: the setup goes on at the
	// microphone.
	await start(app.home);
	await shows("Corvalen needs the microphone to hear you");
	await shows("Still downloading");
	await choose("Grant Access");
	await until(async () => (await stored("micPermissionGranted")) === "true", "a microphone that may be used");
	await choose("Next");
	await shows("F8 to start/stop");
	await shows("Speech model: ");
	await until(isOverlayShown, "the overlay");
	finishDownload();
	await until(async () => (await stored("whisperModel")) === "medium", "a speech model");

	await dictate();
	const box = `document.querySelector("textarea").value`;
	// An empty box is an empty string and counts as not yet, so this waits for the first text.
	await until(() => app.page("controlPanelWindow", box), "words in the box");
	expect(await app.page("controlPanelWindow", box)).toBe(SENTENCE);
	finishDownload();
	await until(async () => (await stored("activeModelPresetId")) === "low", "both models");

	const letter = await openTextWindow(app.desktop, "Letter");
	await dictate();
	expect(await until(letter.read, "words in the letter")).toBe(SENTENCE);

	// The letter had the keyboard, and the next choice is made with keys.
	await app.main(({ made }) => made.windowManager.controlPanelWindow?.focus());
	const page = (expression: string) => app.page("controlPanelWindow", expression);
	// Keeps the announced text where the test can read it; `void` makes the result undefined
	// instead of the function.
	await page("void (document.ariaNotify = (text) => { window.told = text; })");
	await choose("Open Corvalen");
	await isPanelOpen();
	expect(await page("window.told")).toBe("Notes"); // to a screen reader
	// The step is cleared at the end of the setup, which is why the next start opens the panel
	// directly.
	expect([await stored("agentName"), await stored("onboardingCurrentStep")]).toEqual(["Corvalen", null]);
	await app.quit();
	await start(app.home);
	await isPanelOpen();
});

test("with an address to sign in to that comes first; whoever brings settings along has nothing to set up", async () => {
	await app.quit();
	const accounts = await startAccounts();
	const signIn = async () => {
		app = await startApp({ desktop: app.desktop, isFirstRun: true, env: accounts.env });
		await app.main(({ shell }) => {
			// Keeps the address in the application's environment, where a later call of `app.main`
			// can pick it up, and opens no browser.
			shell.system.openExternal = async (url) => void Object.assign(process.env, { OPENED_URL: url });
		});
		await shows("Sign in to Corvalen");
		await choose("Continue with Google");
		const page = await until(() => app.main(() => process.env.OPENED_URL), "the sign-in page");
		// Plays the browser's part: the redirect is not followed by itself, so that its target can
		// be read and then requested.
		const { headers } = await fetch(page, { redirect: "manual" });
		await fetch(headers.get("location") ?? "");
	};
	await signIn();
	await shows("How would you like to set this up?");
	await app.quit();

	// The account now has settings, so the second sign-in leads straight to the panel.
	accounts.settings = { theme: "dark" };
	await signIn();
	await isPanelOpen();
	expect([await stored("theme"), await stored("onboardingCompleted")]).toEqual(["dark", "true"]);
	await accounts.stop();
});
