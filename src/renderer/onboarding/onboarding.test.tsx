// @vitest-environment happy-dom
import { act, type ComponentProps } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { BuildSettings } from "#types/buildSettings.ts";
import type { ModelSetupFlow } from "./modelSetup/ModelSetupFlow.tsx";

// React takes updates made inside act without warnings when this flag stands on the global object.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/**
 * Undefined until something is drawn: the first test draws nothing, and the clean-up after it has
 * to cope with that.
 */
let root: Root | undefined;
let place: HTMLElement;
// Steps and model choices are kept in localStorage, so what one test leaves there would change
// where the next begins. The element hangs in the document because `button` searches the whole
// document, not just this element.
beforeEach(() => {
	localStorage.clear();
	place = document.body.appendChild(document.createElement("div"));
});
afterEach(() => {
	act(() => root?.unmount());
	place.remove();
});

const build = (settings: Partial<BuildSettings>): Partial<AppBridge> => ({
	getBuildSettings: () => ({ ...standInBridge().getBuildSettings(), ...settings }),
});
// The lowest step is 0 with an address and 1 without one. Nothing stored, "-2" and "abc" give that
// lowest step, "0" is raised to it where it is 1, "2" stays, and "7" comes down to 3.
test("a stored step is read as one that there is; without an address nobody is asked to sign in", async () => {
	const stored = [null, "0", "-2", "abc", "2", "7"];
	const readWith = async (members: Partial<AppBridge>) => {
		// The window is opened before the import, so that the module is loaded with these members
		// in place.
		await openTestWindow(members);
		return stored.map((await import("#renderer/account/onboardingState.ts")).readOnboardingStep);
	};
	expect(await readWith(build({ authUrl: "http://127.0.0.1:9", authKey: "public" }))).toEqual([
		0, 0, 0, 0, 2, 3,
	]);
	expect(await readWith({})).toEqual([1, 1, 1, 1, 2, 3]);
});

/**
 * The screen comes as a function, not as an element, because its modules must be imported after
 * the window and the translations are ready. `members` is spread last, so a test can also choose
 * another platform than Linux.
 */
async function draw(members: Partial<AppBridge>, load: () => Promise<React.ReactNode>): Promise<void> {
	await openTestWindow({ getPlatform: () => "linux", ...members });
	await import("#renderer/app/i18n.ts");
	const screen = await load();
	// The constant keeps its type inside the callback below, where `root` could be undefined
	// again. `root` is set before rendering, so a drawing that throws is still unmounted
	// afterwards.
	const drawing = createRoot(place);
	root = drawing;
	await act(async () => drawing.render(screen));
}
/**
 * The first match in document order wins, by exact text or by label. The cast hides that there may
 * be none: a wrong name then fails with a TypeError at `.click()` or `.disabled`.
 */
const button = (name: string) =>
	[...document.querySelectorAll<HTMLElement>("button, [role=menuitem]")].find(
		(one) => one.textContent === name || one.getAttribute("aria-label") === name,
	) as HTMLButtonElement;
/**
 * The asynchronous act lets promises that the click has started settle, and their state be drawn,
 * before the test goes on.
 */
const press = (name: string) => act(async () => button(name).click());

// Three ways for the request to fail. After the dialog is closed, a refusal leaves "Next"
// disabled, while a missing or busy device lets the user go on without a microphone.
test.each([
	["was refused holds the user back", "NotAllowedError", "Permission was denied"],
	["isn't there doesn't", "NotFoundError", "No microphones were detected"],
	["is busy or broken doesn't", "NotReadableError", "Could not start"],
])("a microphone that %s", async (_case, name, message) => {
	// The message is empty, so the flow can tell the cases apart by the exception's name alone.
	const getUserMedia = async () => Promise.reject(new DOMException("", name));
	Object.assign(navigator, { mediaDevices: { getUserMedia } });
	// Opens the flow at the step with the microphone; 2 is a step that is kept as it is, with or
	// without an address for signing in.
	localStorage.setItem("onboardingCurrentStep", "2");
	await draw({}, async () => {
		const { SettingsProvider } = await import("#renderer/settings/SettingsProvider.tsx");
		const { default: OnboardingFlow } = await import("./OnboardingFlow.tsx");
		return (
			<SettingsProvider>
				<OnboardingFlow onComplete={() => {}} />
			</SettingsProvider>
		);
	});
	// Before the first request "Next" is disabled in all three cases, so the later check shows
	// what the failure itself has changed.
	expect(button("Next").disabled).toBe(true);
	await press("Grant Access");
	const title = name === "NotAllowedError" ? "Microphone Permission Required" : "Microphone Unavailable";
	expect(document.querySelector("[role=alertdialog], [role=dialog]")?.textContent).toContain(title);
	await press("OK");
	expect(button("Next").disabled).toBe(name === "NotAllowedError");
	expect(place.textContent).toContain(message);
});

async function drawSetup(members: Partial<AppBridge>, props: ComponentProps<typeof ModelSetupFlow>) {
	await draw(members, async () => {
		const { SettingsProvider } = await import("#renderer/settings/SettingsProvider.tsx");
		const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
		const { ModelSetupFlow } = await import("./modelSetup/ModelSetupFlow.tsx");
		return (
			<SettingsProvider>
				<ToastProvider isControlPanel={false} recordError={() => {}}>
					<ModelSetupFlow {...props} />
				</ToastProvider>
			</SettingsProvider>
		);
	});
}
/**
 * A bridge that reports one speech model on its way, with 1 of 9 bytes received. It never
 * finishes, so whoever gets past the screen has done so without the model.
 */
const whileComing = (modelId: string): Partial<AppBridge> => {
	const job = { id: `whisper:${modelId}`, kind: "speech", modelId, status: "downloading" } as const;
	const running = { ...job, receivedBytes: 1, totalBytes: 9, startedAt: 1, updatedAt: 1, error: null };
	return { getDownloadJobs: async () => [running] };
};
// The list of installed models is empty, so it is the running download of `base` that lets the
// user through.
test("nobody has to wait for the first speech model, which comes by itself", async () => {
	const listWhisperModels = async () => ({ success: true, models: [], cache_dir: "" });
	const members = { ...whileComing("base"), listWhisperModels };
	await drawSetup(members, { role: "stt", source: "gate", onResult: () => {} });
	await press("Next");
	expect(button("Next").disabled).toBe(false);
});
// Skipping has to store the choice at once: the download is still at 1 of 9 bytes when
// `whisperModel` is read.
test("whoever doesn't wait for a model that they are downloading gets it all the same", async () => {
	const onResult = vi.fn<() => void>();
	await drawSetup(whileComing("small"), { role: "stt", source: "gate", onResult });
	await press("Next");
	await press("Skip");
	expect(onResult).toHaveBeenCalledOnce();
	expect(localStorage.getItem("whisperModel")).toBe("small");
});

// The names are the buttons pressed after the provider has been set up. Three times "Back" leads
// to the choice between "Basic" and "Advanced", twice to the one between a provider and this
// device.
test.each([
	["a ready-made set-up", ["Back", "Back", "Back", "Basic", "Next"]],
	["models of one's own", ["Back", "Back", "On this device", "Next"]],
])(
	"whoever turns from a provider to %s on this computer isn't heard there any more",
	async (_case, names) => {
		await drawSetup({}, { role: "both", source: "onboarding", onResult: () => {} });
		const { useSettingsStore } = await import("#renderer/settings/settingsStore.ts");
		act(() => useSettingsStore.setState({ openaiApiKey: "sk" }));
		// The provider has to be in force first: the "false" checked here makes the "true" at the
		// end a real change and not a value left from the start.
		for (const name of ["Advanced", "Next", "Your own provider", "Next", "Next"]) await press(name);
		expect(localStorage.getItem("useLocalWhisper")).toBe("false");
		for (const name of names) await press(name);
		expect(localStorage.getItem("useLocalWhisper")).toBe("true");
	},
);

// "Next" begins the install and is then disabled. Once the preset's settings are in force, it ends
// the flow.
test("whoever comes back to a ready-made set-up that is installed goes on from there", async () => {
	const onResult = vi.fn<() => void>();
	await drawSetup({}, { role: "both", source: "onboarding", onResult });
	const { applyPresetSettings, listPresets } = await import("#renderer/catalogue/presetSettings.ts");
	const { useLocalCatalogStore } = await import("#renderer/catalogue/catalogueStores.ts");
	const [low] = listPresets(useLocalCatalogStore.getState().tiers);
	await press("Next");
	expect(button("Next").disabled).toBe(true);
	// Puts the settings in force from outside the screen, as a finished install would. A click on
	// a disabled button does nothing, so the single call of `onResult` also shows that "Next" is
	// enabled again.
	act(() => applyPresetSettings(low!));
	await press("Next");
	expect(onResult).toHaveBeenCalledOnce();
});

// Just the mail address and the page for issues are set, so the menu has two entries.
test("the support menu leads where this build has something, and to a web page without a mail program", async () => {
	const openExternal = vi.fn<AppBridge["openExternal"]>(async (url) =>
		url.startsWith("mailto:") ? { success: false, error: "no handler" } : { success: true },
	);
	const settings = build({ supportEmail: "help@example.org", issuesUrl: "https://issues.example.org" });
	await draw({ ...settings, openExternal }, async () => {
		const { SupportMenu } = await import("./SupportMenu.tsx");
		return <SupportMenu />;
	});
	await press("Support");
	const entries = [...document.querySelectorAll("[role=menuitem]")].map(({ textContent }) => textContent);
	expect(entries).toEqual(["Contact Support", "Submit Bug"]);
	await press("Contact Support");
	// Both calls count, in this order: the mail program is tried first, and its failure leads to
	// the web page, where the address is encoded and `@` becomes `%40`.
	expect(openExternal.mock.calls).toEqual([
		["mailto:help@example.org"],
		["https://mail.google.com/mail/?view=cm&to=help%40example.org"],
	]);
});
