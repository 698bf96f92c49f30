// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { buildStaticPlatformCapabilities } from "#utils/app/staticCapabilities.ts";

// React looks for this global flag and warns about `act` without it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
// An `EventTarget` lets code listen for changed devices, and the empty list stands for a machine
// without any.
Object.assign(navigator, {
	mediaDevices: Object.assign(new EventTarget(), { enumerateDevices: async () => [] }),
});

let root: Root;
afterEach(() => {
	// Unmounting inside `act` runs the clean-up of the effects before the storage is emptied for
	// the next test.
	act(() => root.unmount());
	localStorage.clear();
});

/**
 * The modal and the toasts are imported only after `openTestWindow` has finished, so whatever they
 * do on loading comes after that set-up.
 */
async function open(initialSection?: string, members: Partial<AppBridge> = {}) {
	const { getSettings } = await openTestWindow(members);
	const { default: SettingsModal } = await import("./SettingsModal.tsx");
	const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");
	const onClose = vi.fn<() => void>();
	root = createRoot(document.body.appendChild(document.createElement("div")));
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<SettingsModal initialSection={initialSection} onClose={onClose} />
			</ToastProvider>,
		),
	);
	const field = document.querySelector<HTMLInputElement>(".settings .search input")!;
	const press = (key: string) =>
		act(async () =>
			field.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true })),
		);
	const type = (text: string) =>
		act(async () => {
			field.focus();
			// React puts its own setter on the field to remember the last value. Going through the
			// prototype's setter passes that by, so the event that follows counts as a change; a
			// plain assignment would be ignored.
			Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, text);
			field.dispatchEvent(new Event("input", { bubbles: true }));
		});
	return { onClose, field, press, type, getSettings };
}
const current = () => document.querySelector("button[aria-current]")?.getAttribute("data-section-id");
const marked = () => document.querySelector("[aria-selected=true]")?.firstChild?.firstChild?.textContent;

// No place leads to the general section, while an unknown name selects nothing, so there is
// neither a marked button nor a heading.
test.each([
	[undefined, "general", "Appearance"],
	["notifications", "notifications", "Notifications"],
	["a name that is no section", undefined, undefined],
])("%s opens its own section or none", async (place, section, heading) => {
	await open(place);
	expect([current(), document.querySelector(".settings h3")?.textContent]).toEqual([section, heading]);
});

test("the search is led by the keyboard and goes to the block of the setting", async () => {
	const { field, press, type, onClose } = await open("account");
	// Up and Down cancel each other out here, so Enter takes Microphone. Its block lies in the
	// general section, although the search began in account.
	await type("audio");
	await press("ArrowUp");
	expect(marked()).toBe("Data Management");
	await press("ArrowDown");
	expect(marked()).toBe("Microphone");
	await press("Enter");
	expect([current(), field.value, document.activeElement === field]).toEqual(["general", "", false]);
	// The block gets the focus only after the modal's scroll delay, hence the waiting.
	await vi.waitFor(() => expect(document.activeElement?.id).toBe("settings-microphone"));

	await type("nowhere");
	expect(document.querySelector(".search-box [role=status]")?.textContent).toBe("No matching settings");
	// The first Escape only empties the field. The second finds it empty and closes the modal.
	await press("Escape");
	expect([field.value, onClose.mock.calls.length]).toEqual(["", 0]);
	await press("Escape");
	expect(onClose).toHaveBeenCalledOnce();
});

test("the choice of models stays as it was left while other sections are shown", async () => {
	await open("modelSelection:llm");
	// Holds on to the element itself: still connected and merely hidden, it can't have been built
	// anew when the section comes back.
	const models = document.querySelector(".settings .content");
	const show = (id: string) =>
		act(async () => document.querySelector<HTMLElement>(`[data-section-id=${id}]`)?.click());
	await show("account");
	expect([models?.isConnected, models?.hasAttribute("hidden")]).toEqual([true, true]);
	await show("modelSelection");
	expect(models?.hasAttribute("hidden")).toBe(false);
});

test.each([
	["the desktop can't tell when a key is let go", { supportsPushToTalk: false }, "tap"],
	["a listener of our own can", { supportsPushToTalk: true }, "push"],
])("a hotkey that is held, where %s", async (_case, change, mode) => {
	// Must be stored before the window opens, as the settings are checked against the platform
	// while it starts.
	localStorage.activationMode = "push";
	const capabilities = buildStaticPlatformCapabilities("linux");
	// `change` comes last, so each row decides about push-to-talk; without it the stored "push"
	// gives way to "tap".
	Object.assign(capabilities.hotkeys, { isUsingNativeShortcut: true }, change);
	const { getSettings } = await open("account", { getPlatformCapabilities: async () => capabilities });
	expect(getSettings().activationMode).toBe(mode);
});

test("a failed update is told in every section, once", async () => {
	// Replaced by the real listener once the window registers it, which lets the test raise the
	// error when it likes.
	let fail: (event: unknown, error: never) => void = () => {};
	await open("account", {
		onUpdateError: (callback) => {
			fail = callback;
			return () => {};
		},
	});
	const alert = () => document.querySelector("[role=alertdialog] h2")?.textContent;
	await act(async () => fail({}, { message: "No connection" } as never));
	expect(alert()).toBe("Update Error");
	await act(async () => document.querySelector<HTMLElement>("[role=alertdialog] button")?.click());
	// Closing it is final: no second dialog takes its place.
	expect(alert()).toBeUndefined();
});
