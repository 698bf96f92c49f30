/*
 * Drives a running app through key presses and expressions evaluated in its windows, to check how
 * speech and clean-up models are set up, saved as a preset and downloaded. The tests share one
 * desk, started before the first and ended after the last, so settings carry over from one to the
 * next. Their order matters: the second saves the preset "Office", and the third expects the
 * keyboard on it and deletes it. Steps that take time are awaited with `until`, since the windows
 * and the main process answer at their own pace.
 */
import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import { type DictationDesk, startDictationDesk } from "./dictationDesk.ts";
import { startFileServer } from "./fileServer.ts";
import { useKeyboard } from "./keyboard.ts";
import { until } from "./testDesktop.ts";

const SENTENCE = "we need to buy new chairs for the office";

let desk: DictationDesk;
beforeAll(async () => {
	desk = await startDictationDesk();
	await desk.choose({ dictationDestination: "paste" });
});
afterAll(() => desk.end());

/**
 * Gets a function instead of the app itself, as `desk` has no value until `beforeAll` has run.
 */
const keyboard = useKeyboard(() => desk.app);
const inPanel = <T>(expression: string) => desk.app.page<T>("controlPanelWindow", expression);
/** Presses what bears this text or name, once it can be pressed. */
const press = (name: string, window: keyof HeldWindows = "controlPanelWindow") =>
	until(
		() =>
			desk.app.page<boolean>(
				window,
				`(() => {
				const found = [...document.querySelectorAll("button:enabled")].find((button) =>
					[button.textContent, button.ariaLabel].includes(${JSON.stringify(name)}));
				found?.click();
				return Boolean(found);
			})()`,
			),
		name,
	);
const openPresets = async () => {
	await until(() => inPanel("document.querySelector('.statusbar button') !== null"), "the status bar");
	await inPanel("document.querySelector('.statusbar button').click()");
	// The text is the name of the preset in use, or "No preset" where the settings match none. The
	// menu stays open, and callers go on inside it.
	return until(() => inPanel<string>("document.querySelector('.menu .select')?.textContent"), "the presets");
};

test("a first dictation opens the set-up, and whoever skips it dictates", async () => {
	await desk.app.page("mainWindow", "localStorage.removeItem('languageModelSkipped')");
	await desk.pressHotkey();
	const wizard = await until(
		() =>
			desk.app.main(({ made }) => {
				// Gives the URL only of a window that is visible and has the keyboard; before that
				// the value is falsy and the wait goes on.
				const { modelWizardWindow: window } = made.windowManager;
				return window?.isVisible && window.isFocused && window.page.url;
			}),
		"the set-up",
	);
	expect(wizard).toContain("role=llm&source=gate");
	expect(await desk.microphone.isOpen()).toBe(false);

	await until(() => inPanel("document.querySelector('.statusbar') !== null"), "the control panel behind it");
	await new Promise((next) => setTimeout(next, 500)); // it would come forward now
	expect(await desk.app.main(({ made }) => made.windowManager.modelWizardWindow?.isFocused)).toBe(true);
	await press("Skip", "modelWizardWindow");
	// The flag has to be stored before the next hotkey, which would otherwise lead to the set-up
	// again.
	await until(() => desk.app.page("mainWindow", "localStorage.languageModelSkipped === 'true'"));
	await desk.returnToText();
	await desk.dictate(SENTENCE);
	expect(await until(desk.text.read)).toBe(SENTENCE);
});

test("a preset brings its provider back, and the server chosen meanwhile hears nothing", async () => {
	const openai = { textAgentMode: "providers", textAgentProvider: "openai", textAgentModel: "gpt-5.2" };
	await desk.choose({ ...openai, textAgentCloudMode: "byok" });
	// Requests to the page's own host pass through. Others go nowhere: their host is noted in
	// `asked` and they get a ready answer, "Chairs."
	await desk.app.page(
		"mainWindow",
		`window.asked = [];
		const ask = window.fetch;
		window.fetch = async (url, init) => {
			const { host } = new URL(url, location);
			if (host === location.host) return ask(url, init);
			asked.push(host);
			return Response.json({ output: [{ type: "message", content: [{ type: "output_text", text: "Chairs." }] }] });
		};
		appBridge.saveOpenAIKey("sk-openai").then(() => void (localStorage.secretsSavedAt = Date.now()))`,
	);
	await desk.app.main(({ made }) => made.windowManager.createControlPanelWindow());
	expect(await openPresets()).toBe("No preset");
	await press("Save current as preset…");
	await until(() => inPanel("document.activeElement.placeholder === 'Preset name'"), "the field");
	await keyboard.type("Office");
	await keyboard.press("Return");
	await until(
		async () => (await inPanel("document.querySelector('.menu .select').textContent")) === "Office",
	);

	// Were this server asked, its host would turn up in `asked` and the comparison at the end
	// would fail.
	const address = "http://127.0.0.1:9/v1";
	await desk.choose({
		textAgentMode: "self-hosted",
		textAgentProvider: "custom",
		textAgentCloudBaseUrl: address,
		textAgentRemoteUrl: address,
	});
	await until(
		async () => (await inPanel("document.querySelector('.menu .select').textContent")) === "No preset",
	);
	await inPanel("document.querySelector('.menu .select').click()");
	await press("Office");
	expect(await openPresets()).toBe("Office");

	await desk.returnToText();
	await desk.dictate(SENTENCE);
	await until(() => desk.text.read().includes("Chairs."), "the tidy words");
	expect(await desk.app.page("mainWindow", "asked")).toEqual(["api.openai.com"]);
});

test("by keyboard: a preset is used once its models are here, and one's own is deleted", async () => {
	const body = randomBytes(2_000_000);
	// Does nothing until the first request has come and replaced it, so the test waits for a
	// request before calling it.
	let finishFirst = () => {};
	const server = await startFileServer(
		(response) => {
			// Sends the headers alone and holds the body back, which keeps the download open while
			// the test looks at the models in use.
			response.writeHead(200, { "content-length": body.length });
			finishFirst = () => response.end(body);
		},
		{ body },
	);
	onTestFinished(() => server.close());
	await desk.app.main(
		({ made }, address, sizeBytes) => {
			// The address and the size are handed in, because this function runs in the app's
			// process and can't see the test's variables. The checksum is dropped, as random bytes
			// can't match one.
			const speech = made.localModelCatalog.getWhisperModels().large!;
			Object.assign(speech, { downloadUrl: address, expectedSizeBytes: sizeBytes, sha256: null });
			for (const provider of made.localModelCatalog.getLocalProviders()) {
				Object.assign(provider, { baseUrl: address });
				for (const model of provider.models) Object.assign(model, { sizeBytes, sha256: null });
			}
		},
		server.address,
		body.length,
	);
	const isOn = (name: string) =>
		until(() => inPanel(`document.activeElement.ariaLabel === "${name}"`), `the keyboard on "${name}"`);
	const openList = async () => {
		await desk.app.main(({ made }) => made.windowManager.createControlPanelWindow());
		await until(() => inPanel("document.hasFocus()"), "the keyboard in the control panel");
		if (!(await inPanel("document.querySelector('.menu .select') !== null"))) await openPresets();
		await inPanel("document.querySelector('.menu .select').focus()");
		await keyboard.press("Return");
	};
	await openList();
	await isOn("Office");
	await keyboard.press("Up", "Return");
	const chosen = () => inPanel("[localStorage.whisperModel, localStorage.cleanupModel]");
	await until(
		() => inPanel("document.body.textContent.includes('High is being downloaded')"),
		"the way to it",
	);
	// While the download is held back, the choice made before stays in force, for speech as for
	// clean-up.
	expect(await chosen()).toEqual(["base", "gpt-5.2"]);
	await until(() => server.requests.length > 0, "its download");
	finishFirst();
	await until(async () => String(await chosen()) === "large,gemma-3-12b-it-q4_k_m", "both models in use");
	await openList();
	await isOn("High");
	await keyboard.press("Down", "Tab");
	await isOn("Delete preset: Office");
	await keyboard.press("Return");
	await until(async () => (await inPanel("localStorage.modelPresets")) === "[]", "no preset of one's own");
	// The deleted entry had the keyboard, which must land on another one and not get lost.
	await isOn("Low");
	await keyboard.press("Escape", "Escape");
	await until(() => inPanel("document.querySelector('.menu') === null"), "a closed menu");
});
