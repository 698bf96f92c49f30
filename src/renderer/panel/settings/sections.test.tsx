// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { ModelWithStatus } from "#utils/catalogue/catalogueRecords.ts";
import { readBy } from "#utils/reasoning/whoReads.ts";

// React's act warns about an unsupported environment unless this global is true, so it is set at
// module level, before a test renders anything.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// An event target that lists no devices: code under test can subscribe to device changes and ask
// for the list without real hardware.
Object.assign(navigator, {
	mediaDevices: Object.assign(new EventTarget(), { enumerateDevices: async () => [] }),
});

/**
 * Filled by open and unmounted after each test, so a test has to call open for the cleanup to have
 * its own root.
 */
let root: Root;
// Runs before the test body, so what a test puts into storage before it calls open is still there
// when the settings are read.
beforeEach(() => localStorage.clear());
afterEach(() => {
	// Unmounting inside act lets React run the effects' cleanups now, while the mocks restored
	// below are still in place.
	act(() => root.unmount());
	vi.useRealTimers();
	vi.restoreAllMocks();
});

/**
 * Renders the settings at one section, with the given bridge members in place of the defaults, and
 * returns helpers that see the page as a user does: by button names and visible text. The modules
 * come by dynamic import after openTestWindow, so that this helper does not load them before the
 * window and its bridge are set up.
 */
async function open(section: string, members: Partial<AppBridge> = {}) {
	const { getSettings, useSettingsStore } = await openTestWindow(members);
	// OpenAI has a key in every test, which is why choosing one of its models is enough to switch
	// to it, while Anthropic or Groq still ask for theirs.
	useSettingsStore.setState({ openaiApiKey: "sk-1" });
	const { default: SettingsModal } = await import("./SettingsModal.tsx");
	const { SettingsProvider } = await import("#renderer/settings/SettingsProvider.tsx");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	// The result is dropped. The import matters only because the module is then already loaded
	// when the modal renders.
	await import("./models/ModelSelectionSection.tsx");
	root = createRoot(document.body.appendChild(document.createElement("div")));
	// The async form of act also waits for promises that effects start, such as bridge answers
	// that resolve at once, so tests can query right afterwards.
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<SettingsProvider>
					<SettingsModal initialSection={section} onClose={() => {}} />
				</SettingsProvider>
			</ToastProvider>,
		),
	);
	// Matches the whole name, taking aria-label before the text. The last match in document order
	// wins, which favours a dialog appended after the page when both have a button of the same
	// name.
	const find = (name: string) =>
		[...document.querySelectorAll("button")].findLast(
			(button) => (button.getAttribute("aria-label") ?? button.textContent) === name,
		);
	return {
		getSettings,
		find,
		// A missing button makes this throw, so a press also asserts that the button is there.
		press: (name: string) => act(async () => find(name)!.click()),
		// Gives the newest alert dialog's text, or undefined without one. textContent joins title,
		// description and buttons with no space between them, hence expectations such as
		// "Something went wrongSome recordings…OK".
		dialog: () => [...document.querySelectorAll("[role=alertdialog]")].at(-1)?.textContent,
		says: (text: string) => document.body.textContent.includes(text),
	};
}

test("all audio is deleted after a yes only, and what resists is told", async () => {
	const files = ["1.webm", "2.webm"];
	const { press, dialog, find, says } = await open("privacyData", {
		// Computed from the array at each call, so a page that asks again after a deletion sees
		// what is left: 2 files give 2048 bytes, shown as 2 KB, and 1 file gives 1 KB.
		getAudioStorageUsage: async () => ({ fileCount: files.length, totalBytes: files.length * 1024 }),
		// splice(1) removes everything behind the first file. With two files it reports 1 deleted
		// and "1.webm" resists; with none it reports 0.
		deleteAllAudio: async () => ({ deleted: files.splice(1).length }),
	});
	expect(says("2 files, 2 KB")).toBe(true);
	await press("Clear All Audio");
	// Cancelling must not reach deleteAllAudio, so both files are still counted.
	await press("Cancel");
	expect(files).toHaveLength(2);
	await press("Clear All Audio");
	await press("Delete");
	expect([dialog(), says("1 file, 1 KB")]).toEqual([
		"Something went wrongSome recordings could not be deleted.OK",
		true,
	]);
	await press("OK");
	// The resisting file disappears by other means. The next deletion then removes 0 files, but 0
	// are left as well, so no dialog may complain.
	files.pop();
	await press("Clear All Audio");
	await press("Delete");
	expect([dialog(), says("No audio files stored"), find("Clear All Audio")?.disabled]).toEqual([
		undefined,
		true,
		false, // words without sound can go as well
	]);
});

test("where the settings say who gets the learned words, they lead to them", async () => {
	const { press } = await open("privacyData");
	await press("Open");
	// Imported after the press, so that the view is read from the store module the page has been
	// using.
	const { panel } = await import("#renderer/windows/panelStore.ts");
	expect(panel.currentView()).toBe("dictionary");
});

test("models that are gone are known to be gone, even if others are left", async () => {
	// Needed before open, because the listener has to be in place before the models are deleted.
	const { MODELS_CLEARED } = await import("#renderer/catalogue/useModelDownload.ts");
	const listen = vi.fn<() => void>();
	addEventListener(MODELS_CLEARED, listen);
	const done = async () => ({ success: true as const });
	const { press, dialog } = await open("system", {
		deleteAllWhisperModels: done,
		// One of the three deletions rejects while the other two succeed. The event must still be
		// sent, exactly once, and the dialog must still report the failure.
		deleteAllParakeetModels: () => Promise.reject(new Error("busy")),
		modelDeleteAll: done,
	});
	await press("Clear Cache");
	await press("Delete Models");
	expect(dialog()).toContain("Couldn't remove models");
	expect(listen).toHaveBeenCalledOnce();
});

test.each([
	[true, "All done"],
	[false, "Couldn't reset"],
])("a reset that ends with success %s", async (success, title) => {
	// A failed reset is a resolved answer with success false, not a rejection, so the page has to
	// look into the answer.
	const cleanupApp = vi.fn<AppBridge["cleanupApp"]>(async () => ({ success, message: "", errors: [] }));
	const { press, dialog } = await open("system", { cleanupApp });
	await press("Reset");
	// The warning is open and names the notes, yet cleanupApp has been called 0 times: the first
	// press only asks.
	expect([dialog()?.includes("all notes"), cleanupApp.mock.calls.length]).toEqual([true, 0]);
	await press("Delete Everything");
	expect(dialog()).toContain(title);
});

test("whoever looks at other providers keeps the one that reads, until another one has its model and key", async () => {
	localStorage.setItem("textAgentMode", "providers");
	// Both roles start with the same provider and model, so the page has one reader to show,
	// "openai · gpt-5.2".
	for (const role of ["textAgent", "cleanup"]) {
		localStorage.setItem(`${role}Provider`, "openai");
		localStorage.setItem(`${role}Model`, "gpt-5.2");
	}
	const models = ["gemma-3-1b-it-q4_k_m", "gemma-3-4b-it-q4_k_m", "qwen3-8b-q4_k_m"];
	const { press, says, getSettings } = await open("modelSelection:llm", {
		// at < 2 marks the two Gemma models as downloaded. Qwen is listed but absent, so it must
		// not be picked as a stand-by.
		modelGetAll: async () => models.map((id, at) => ({ id, isDownloaded: at < 2 })) as ModelWithStatus[],
	});
	expect(says("openai · gpt-5.2")).toBe(true);
	await press("Anthropic");
	// Looking at a tab changes the view only: the hint asks for a model while OpenAI is still
	// named as the one that reads.
	expect([says("Select a model below to activate it"), says("openai · gpt-5.2")]).toEqual([true, true]);
	await press("Claude Haiku 4.5");
	// A model without a key is still not enough, so the reader stays the same.
	expect([says("Enter your API key above"), says("openai · gpt-5.2")]).toEqual([true, true]);
	// The key completes the pair of model and key, and the switch follows from that without
	// another press.
	act(() => getSettings().setAnthropicApiKey("sk-2"));
	expect(says("anthropic · claude-haiku-4-5")).toBe(true);
	await press("OpenAI");
	const tab = [...document.querySelectorAll("[role=radio]")].find((one) => one.textContent === "OpenAI");
	// React listens at its root, so the event has to bubble to get there. The void drops
	// dispatchEvent's boolean, since act expects a callback that returns nothing or a promise.
	act(() => void tab?.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowLeft", bubbles: true })));
	// The arrow moves the focus from OpenAI to its left neighbour without choosing it, and the
	// provider in use is still Anthropic.
	expect([document.activeElement?.textContent, getSettings().cleanupProvider]).toEqual([
		"Local",
		"anthropic",
	]);
	// No local model was chosen before, so the first downloaded one, models[0], is taken.
	await press("Local");
	expect(getSettings()).toMatchObject({ textAgentMode: "local", cleanupModel: models[0] }); // one that is here
	await press("Gemma 3 4B");
	// The presses run one after another because each has to settle before the next button is
	// looked up. Coming back to Local must restore models[1], the one chosen last, not fall back
	// to models[0].
	for (const name of ["OpenAI", "GPT-5.2", "Local"]) await press(name);
	expect(getSettings().textAgentModel).toBe(models[1]);
});

test("whoever comes back to this computer before its models are listed has one all the same", async () => {
	localStorage.setItem("textAgentProvider", "openai");
	let list = (_models: ModelWithStatus[]) => {};
	// A promise runs its executor at once, so list is already the resolver when open is called.
	// The answer stays pending until the test gives it.
	const listed = new Promise<ModelWithStatus[]>((resolve) => (list = resolve));
	const { press, getSettings } = await open("modelSelection:llm", { modelGetAll: () => listed });
	// Pressed while the list is still pending, so there is no model to choose yet.
	await press("Local");
	// The list arrives after the choice of Local, and its one downloaded model has to be filled in
	// then.
	await act(async () => list([{ id: "qwen3-8b-q4_k_m", isDownloaded: true } as ModelWithStatus]));
	expect(getSettings()).toMatchObject({ textAgentMode: "local", textAgentModel: "qwen3-8b-q4_k_m" });
});

test("the key that a preset lacks can be typed though text processing is off", async () => {
	localStorage.setItem("useCleanupModel", "false");
	const { says } = await open("modelSelection:llm");
	const { chooseEngines } = await import("#renderer/catalogue/chooseEngines.ts");
	// With text processing off the page shows no key field, which makes the field below a result
	// of the preset alone.
	expect(says("API Key")).toBe(false);
	// The preset picks Groq, for which no key is stored, so the field has to appear although the
	// switch is still off.
	act(() => chooseEngines({ text: readBy("groq", "m") }));
	expect(says("API Key")).toBe(true);
});

test("speech goes to a provider and back, and models on this computer are remembered", async () => {
	// Answers in the shape of the model lists, with each given name reported as downloaded.
	const list = (...models: string[]) => ({
		success: true,
		cache_dir: "",
		models: models.map((model) => ({ success: true, model, downloaded: true })),
	});
	const { press, says, getSettings } = await open("modelSelection", {
		listWhisperModels: async () => list("base", "turbo"),
		listParakeetModels: async () => list("parakeet-tdt-0.6b-v3"),
	});
	expect([says("Whisper · base"), says("Voice Activity Detection")]).toEqual([true, true]);
	await press("Parakeet TDT 0.6B");
	// Voice activity detection is shown beside Whisper but not beside Parakeet, so the row has to
	// go with the engine.
	expect([says("NVIDIA · parakeet-tdt-0.6b-v3"), says("Voice Activity Detection")]).toEqual([true, false]);
	await press("OpenAI");
	// Opening the OpenAI tab does not switch yet; the model pressed next does, as OpenAI's key is
	// there.
	expect(says("NVIDIA · parakeet-tdt-0.6b-v3")).toBe(true);
	await press("GPT Transcribe");
	expect(says("openai · gpt-transcribe")).toBe(true);
	await press("Local");
	// Local returns to the engine used last, Parakeet, and Whisper's own model is kept beside it.
	expect(getSettings()).toMatchObject({
		transcriptionMode: "local",
		localTranscriptionProvider: "nvidia",
		parakeetModel: "parakeet-tdt-0.6b-v3",
		whisperModel: "base",
	});
});

test("a server of one's own is named where no provider's tab stands for it", async () => {
	const [speech, language] = ["http://192.168.1.5:8000/v1", "http://192.168.1.6:9000/v1"];
	const stored = {
		_providerSettingsMigrated: "1",
		transcriptionMode: "self-hosted",
		useLocalWhisper: "false",
		remoteTranscriptionUrl: speech, // an older version's, beside a provider that hears nothing
		cloudTranscriptionProvider: "openai",
		textAgentMode: "self-hosted",
		textAgentProvider: "custom",
		textAgentCloudBaseUrl: language,
	};
	// Stored before open, so the settings start from these values as they would on a computer
	// already in use.
	for (const [name, value] of Object.entries(stored)) localStorage.setItem(name, value);
	const { press, says, getSettings } = await open("modelSelection");
	// The address is shown as an endpoint, and the page doesn't treat the missing provider tab as
	// an empty list of models.
	expect([says(`Endpoint URL: ${speech}`), says("No models available")]).toEqual([true, false]);
	await press("Save");
	// Saving moves the address from the older setting into the one read here.
	expect(getSettings().cloudTranscriptionBaseUrl).toBe(speech);
	await press("Language Models");
	expect([says(`Endpoint URL: ${language}`), says("No models available")]).toEqual([true, false]);
	// With a server of one's own the address takes the place of the model's name after "custom".
	expect(says(`custom · ${language}`)).toBe(true);
});

test("after a refusal to hold the key, what helps stays there in tap mode", async () => {
	let refuse = () => {};
	const { says, getSettings } = await open("hotkeys", {
		// Keeps the page's listener so that the test can play the refusal itself; the returned
		// function stands for unsubscribing.
		onLinuxPttPermissionDenied: (listener) => {
			refuse = listener;
			return () => {};
		},
	});
	const help = "sudo usermod -aG input $USER";
	expect(says(help)).toBe(false);
	act(() => refuse());
	// The refusal switches to tap mode, and the command that grants the permission has to remain
	// visible there.
	expect([getSettings().activationMode, says(help)]).toEqual(["tap", true]);
});

/**
 * One entry has a version and HTML, the other neither, so both forms go through the release notes.
 */
const notes = [{ version: "2.0.0", note: "<p>Faster</p>" }, { note: "Safer" }];
// The columns are the name, what differs in the status, whether the update is installed by hand,
// the expected badge and the buttons expected after "Check for Updates".
test.each([
	["in development", { isDevelopment: true }, false, "Dev", []],
	["offered", {}, false, "Update", ["Download Update 2.0.0"]],
	["offered to a build that is updated by hand", {}, true, "Update", ["Update to 2.0.0"]],
	[
		"required and downloaded",
		{ updateDownloaded: true, forceUpdate: true },
		false,
		"Required",
		["Install & Restart"],
	],
])("an update that is %s", async (_case, state, manualInstall, badge, offers) => {
	// The case's own fields come last and win: the "required" case turns updateDownloaded from
	// false to true, and an empty object leaves an update that is merely available.
	const status = { updateAvailable: true, updateDownloaded: false, isDevelopment: false, ...state };
	const plan = { kind: "none", command: null, version: "2.0.0", releaseNotes: null } as const;
	const { says } = await open("system", {
		getUpdateStatus: async () => status,
		getUpdateInfo: async () => ({ version: "2.0.0", releaseNotes: notes }),
		getManualUpdatePlan: async () => ({ ...plan, manualInstall }),
	});
	// The panel is found as the element right after the one with the id, so the badge and buttons
	// of other panels don't count.
	const panel = document.querySelector("#settings-updates + .panel")!;
	expect(panel.querySelector(".badge")?.textContent).toBe(badge);
	const buttons = [...panel.querySelectorAll("button")].map(({ textContent }) => textContent);
	// Compares the full list in order. In development nothing may follow the check, even though an
	// update is available.
	expect(buttons).toEqual(["Check for Updates", ...offers]);
	expect([says("What's new in v2.0.0"), says("Faster")]).toEqual([true, true]);
});

test("a build without updates offers no search for them", async () => {
	const status = { updateAvailable: false, updateDownloaded: false, isDevelopment: false, hasSource: false };
	const { says, find } = await open("system", { getUpdateStatus: async () => status });
	// Undefined means that the button is absent, not just disabled.
	expect([says("This build doesn't get updates"), find("Check for Updates")]).toEqual([true, undefined]);
});

test("a build without accounts finds no place for backups", async () => {
	const { says } = await open("privacyData");
	const field = document.querySelector<HTMLInputElement>(".search-box input")!;
	await act(async () => {
		field.focus();
		// React replaces the value property on the input itself to track changes. Setting it
		// through the prototype bypasses that, so the input event below counts as a change; a
		// plain assignment would be swallowed.
		Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, "backup");
		field.dispatchEvent(new Event("input", { bubbles: true }));
	});
	// The search finds nothing for "backup", and the page's own rows give way to that message.
	expect([says("No matching settings"), says("Storage Mode")]).toEqual([true, false]);
});

test.each([
	"general",
	"hotkeys",
	"modelSelection:stt",
	"modelSelection:llm",
	"vesktasks",
	"notifications",
	"privacyData",
	"system",
])("the search finds each row of %s by its label, and leads to places that are there", async (section) => {
	const { SETTINGS_SEARCH_INDEX } = await import("#config/settingsSearchIndex.ts");
	const { searchSettings } = await import("#utils/settings/searchSettings.ts");
	const { i18n } = await import("#renderer/app/i18n.ts");
	await open(section);
	const labels = [...document.querySelectorAll(".setting label")].map((label) => label.textContent);
	// An unknown key becomes an empty text. i18next would otherwise return the key itself, and a
	// label could be found by the wording of its key.
	const say = (key: string) => (i18n.exists(key) ? i18n.t(key as "common.cancel") : "");
	// A hit may name the whole section or a part of it: "modelSelection:stt" starts with
	// "modelSelection", so a hit for either counts.
	const isFound = (label: string) =>
		searchSettings(label, say).some((hit) => section.startsWith(hit.section));
	// The first value keeps a page without labels from passing unnoticed. The second lists the
	// labels not found, so a failure names them.
	expect([labels.length > 0, labels.filter((label) => !isFound(label))]).toEqual([true, []]);
	const places = SETTINGS_SEARCH_INDEX.filter((entry) => entry.section === section && entry.scrollTarget);
	// An entry whose target id isn't on the rendered page would lead nowhere, so the list of those
	// has to be empty.
	expect(places.filter((entry) => !document.getElementById(entry.scrollTarget!))).toEqual([]);
});
