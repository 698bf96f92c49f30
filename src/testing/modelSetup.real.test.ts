/*
 * Walks through the model wizard by keyboard while a local file server plays the source of the
 * models, and checks which settings end up in force. The tests build on each other: the first
 * installs Medium, the second adds Small, and the third deletes Small and expects Medium again.
 * The count of requests to the server runs on across them too. Choices are read from the main
 * window, so they must have got beyond the wizard itself.
 */
import { createHash, randomBytes } from "node:crypto";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { ModelWizardOptions } from "#types/modelWizard.ts";
import { type FileServer, startFileServer } from "./fileServer.ts";
import { useKeyboard } from "./keyboard.ts";
import { startApp, type TestApp } from "./testApp.ts";
import { startDesktop, until } from "./testDesktop.ts";

/**
 * Serves as every model, so one size and one checksum fit them all.
 */
const body = randomBytes(3_000_000);
let app: TestApp;
let server: FileServer;
/** The first download stands still until then. */
let finishFirst = () => {};
beforeAll(async () => {
	const desktop = await startDesktop();
	server = await startFileServer(
		(response) => {
			// Announces the full 3,000,000 bytes but sends the first third only. The download
			// hangs there until finishFirst sends the other 2,000,000, which leaves time to close
			// and reopen the wizard.
			response.writeHead(200, { "content-length": body.length }).write(body.subarray(0, 1_000_000));
			finishFirst = () => response.end(body.subarray(1_000_000));
		},
		{ body },
	);
	app = await startApp({ desktop, env: { START_MINIMIZED: "true" } });
	await app.main(
		({ made }, address, sizeBytes, sha256) => {
			const speech = made.localModelCatalog.getWhisperModels().medium!;
			Object.assign(speech, { downloadUrl: address, expectedSizeBytes: sizeBytes, sha256 });
			// Points the language model at the same server; the address belongs to its provider,
			// size and checksum to the model.
			for (const provider of made.localModelCatalog.getLocalProviders()) {
				const model = provider.models.find(({ id }) => id === "gemma-3-1b-it-q4_k_m");
				if (!model) continue;
				Object.assign(provider, { baseUrl: address });
				Object.assign(model, { sizeBytes, sha256 });
			}
		},
		server.address,
		body.length,
		createHash("sha256").update(body).digest("hex"),
	);
});
afterAll(async () => {
	server.close();
	// The app goes before the desktop it runs on.
	await app.quit();
	await app.desktop.end();
});
// Tests that need another role open the wizard again with their own options.
beforeEach(() => open({ role: "both", source: "gate" }));

const open = (options: ModelWizardOptions) =>
	app.main(({ made }, options) => made.windowManager.showModelWizardWindow(options), options);
const isOpen = () => app.main(({ made }) => made.windowManager.isModelWizardVisible());
const page = <T>(expression: string) => app.page<T>("modelWizardWindow", expression);
const { press, reach, type, choose, shows } = useKeyboard(() => app, "modelWizardWindow");
const choices = () =>
	app.page(
		"mainWindow",
		`Object.fromEntries(Object.entries(localStorage).filter(([key]) =>
		/^(useLocalWhisper|whisperModel|(cloud)?transcription.+|(textAgent|cleanup)(Mode|Provider|Model|CloudBaseUrl))$/i.test(key)))`,
	);

test("one card installs all that dictation needs, also behind a closed window", async () => {
	await choose("Next");
	await choose("Low");
	await shows("Downloading speech model…");
	await press("alt+F4");
	await until(async () => !(await isOpen()), "a window out of sight");
	// Opened with another role and source, the wizard still has to show the download that is
	// running.
	await open({ role: "stt", source: "engine" });
	await shows("Downloading");
	await choose("Back");
	await choose("Next");
	await shows("Downloading");
	await choose("Back");
	finishFirst();
	const models = { whisperModel: "medium", textAgentModel: "gemma-3-1b-it-q4_k_m", cleanupProvider: "local" };
	await vi.waitFor(async () => expect(await choices()).toMatchObject(models));
	// The end of the download doesn't close the wizard on somebody who has gone back a step.
	expect(await isOpen()).toBe(true);
	await choose("Next");
	await shows("Installed");
	await choose("Next");
	await until(async () => !(await isOpen()), "the end of the set-up");

	await open({ role: "both", source: "gate" });
	await shows("How would you like to set this up?");
	await choose("Next");
	await choose("Low");
	await until(async () => !(await isOpen()), "the end of a set-up that is there already");
	// One request for the speech model and one for the language model: the second set-up found
	// both and fetched nothing.
	expect(server.requests).toHaveLength(2);
});

test("whoever goes on while a model is on its way has it once it is here", async () => {
	let finish = () => {};
	// Holds the answer back altogether, so that the wizard can be finished before a single byte
	// has come.
	server.replies = [
		(response) => {
			finish = () => response.writeHead(200, { "content-length": body.length }).end(body);
		},
	];
	await app.main(
		({ made }, downloadUrl, expectedSizeBytes) => {
			const speech = made.localModelCatalog.getWhisperModels().small!;
			Object.assign(speech, { downloadUrl, expectedSizeBytes, sha256: null });
		},
		server.address,
		body.length,
	);
	await open({ role: "stt", source: "engine" });
	for (const name of ["On this device", "Next", "Download Small", "Next"]) await choose(name);
	await shows("You're all set");
	await choose("Finish");
	// Until the request has arrived, finish is still the empty function and calling it would do
	// nothing. The first two requests are those of the first test.
	await until(() => server.requests.length > 2, "its download");
	finish();
	await vi.waitFor(async () => expect(await choices()).toMatchObject({ whisperModel: "small" }));
});

test("whoever deletes the model in force goes on with another one, though nothing else is chosen", async () => {
	await open({ role: "stt", source: "engine" });
	for (const name of ["On this device", "Next", "Delete Small", "Delete"]) await choose(name);
	// Both models were installed by the tests before; with Small gone, Medium is what remains.
	await vi.waitFor(async () => expect(await choices()).toMatchObject({ whisperModel: "medium" }));
});

test("a server of one's own is in force from Next on, not before", async () => {
	await open({ role: "llm", source: "engine" });
	const before = await choices();
	const fill = async (address: string) => {
		await choose("Your own provider");
		await choose("Next");
		await choose("Custom");
		await reach("Endpoint URL");
		await type(address);
	};
	// Plain HTTP is refused for a server elsewhere, while the address on this computer further
	// down is accepted.
	await fill("http://models.example.com/v1");
	await press("Tab");
	await shows("HTTPS required");
	await press("alt+F4");
	// Waits until the window is really gone, so that anything saved on closing would show in the
	// comparison.
	await until(() => app.main(({ made }) => made.windowManager.modelWizardWindow === null), "a closed window");
	expect(await choices()).toEqual(before);

	await open({ role: "llm", source: "engine" });
	await fill("http://127.0.0.1:9/v1");
	await choose("Add API key");
	await type("own-key");
	await press("Return");
	await reach("Model");
	await type("tidy-1");
	// Everything is filled in by now, yet nothing may have changed before Next.
	expect(await choices()).toEqual(before);
	await choose("Next");
	await shows("You're all set");
	// The one server is entered for both uses of a language model, so the same three settings are
	// expected under two names.
	const role = (name: string) => ({
		[`${name}Provider`]: "custom",
		[`${name}Model`]: "tidy-1",
		[`${name}CloudBaseUrl`]: "http://127.0.0.1:9/v1",
	});
	const own = { ...role("textAgent"), ...role("cleanup") };
	await vi.waitFor(async () => expect(await choices()).toMatchObject(own));
	await choose("Finish");
	await until(async () => !(await isOpen()), "the end of the set-up");
	expect(await page("appBridge.getTextAgentCustomKey()")).toBe("own-key");
});

test("a provider needs its key, which is typed where it is asked for, and kept on leaving the field", async () => {
	await open({ role: "llm", source: "engine" });
	await choose("Your own provider");
	await choose("Next");
	await choose("OpenAI");
	await choose("GPT-6 Luna");
	// The comparison with false makes a missing button an error instead of a yes.
	const canGoOn = () =>
		page<boolean>("document.querySelector('section > footer .btn-primary').disabled === false");
	expect(await canGoOn()).toBe(false);
	await reach("Add API key");
	await type("sk-typed");
	// Moves the focus out of the key's field. That alone has to keep the key, as neither Return
	// nor a button is pressed.
	await reach("GPT-6 Luna");
	await until(canGoOn, "the way on");
	await choose("Next");
	await shows("You're all set");
	const own = { textAgentProvider: "openai", cleanupModel: "gpt-6-luna" };
	await vi.waitFor(async () => expect(await choices()).toMatchObject(own));
	// The key reaches the main process on a path of its own, so it is awaited apart from the
	// settings.
	await until(
		async () => (await page("appBridge.getOpenAIKey()")) === "sk-typed",
		"the key in the main process",
	);
});
