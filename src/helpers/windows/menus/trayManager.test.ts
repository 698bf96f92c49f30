/*
 * Runs a real TrayManager against the test window manager and a fake tray that keeps the newest
 * menu and the click listener. The tests can so read the menu as plain data, press entries by
 * their label and click the icon. Everything is made anew before each test, so a changed setting
 * or hidden window doesn't carry over. The last table checks separately which hotkeys may be drawn
 * beside an entry.
 */
import { beforeEach, expect, test } from "vitest";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { MicrophoneChoice } from "#types/settings.ts";
import type { MenuItem, ShellTray } from "#types/shell.ts";
import { isMenuAccelerator } from "#utils/windows/isMenuAccelerator.ts";
import { TrayManager } from "./trayManager.ts";

let opened: ReturnType<typeof testWindowManager>;
let trayManager: TrayManager;
let menu: MenuItem[];
let click: () => void;
let chosen: unknown[];

beforeEach(async () => {
	opened = testWindowManager();
	chosen = [];
	const { shell, manager } = opened;
	const tray: ShellTray = {
		setImage() {},
		setToolTip() {},
		// Each redraw replaces the variable, so tests see the menu that was set last.
		setMenu: (items) => {
			menu = items;
		},
		on: (event, listener) => {
			// Other events, such as the icon's destruction, are ignored here.
			if (event === "click") click = listener;
			return () => {};
		},
		destroy() {},
	};
	const notes = [
		{ id: 7, title: "Offsite" },
		{ id: 8, title: "" },
	];
	// Linux matters: on darwin createTray registers no click listener, and click would stay unset.
	trayManager = new TrayManager({
		shell: {
			app: Object.assign(shell.app, { platform: "linux", resourcesPath: null }),
			system: Object.assign(shell.system, { imageFromPng: (png: Uint8Array) => ({ isEmpty: false, png }) }),
			tray: { isAvailable: () => true, onAvailabilityChange: () => () => {}, create: async () => tray },
		} as never,
		windowManager: manager,
		databaseManager: { getNotes: () => notes as never },
		hotkeyManager: { getSlotHotkey: () => "CommandOrControl+Shift+Space" },
		// Both callbacks fill the same list, so a test can also check the order across notes and
		// microphones.
		selectDictationNote: (id) => chosen.push(id),
		selectMicrophone: (choice: MicrophoneChoice) => chosen.push(choice),
	});
	// The window exists before the tray, so the first menu is already tied to its show and hide
	// events.
	await manager.createMainWindow();
	await trayManager.createTray();
});

/**
 * Separators have no label and appear by their type.
 */
const labels = (items: MenuItem[] | undefined) => items?.map(({ label, type }) => label ?? type);
/**
 * Looks one submenu deep and returns the first match. The default is evaluated at each call, so it
 * follows later redraws.
 */
const entry = (label: string, items = menu): MenuItem | undefined =>
	items.flatMap((item) => [item, ...(item.submenu ?? [])]).find((item) => item.label === label);

test("the menu follows windows, target, destination and a live call", () => {
	expect(labels(menu)).toEqual([
		"Hide Record Button",
		"Open Corvalen",
		"Open Chat",
		"separator",
		"Dictation Note · with device audio",
		"separator",
		"Microphone",
		"separator",
		"Quit Corvalen",
	]);
	// The setters below only store their values, which is why a redraw is asked for explicitly.
	// Note 8 has an empty title and is found under the untitled label.
	opened.manager.hideDictationPanel();
	trayManager.setDictationTargetNoteId(8);
	trayManager.setLiveCallRecording(true);
	trayManager.updateTrayMenu();
	expect(entry("Show Record Button")).toBeDefined();
	expect(entry("Open Live Transcript")).toBeDefined();
	expect(["No note selected", "Offsite", "Untitled note"].map((label) => entry(label)?.isChecked)).toEqual([
		false,
		false,
		true,
	]);
	trayManager.setDictationDestination("paste");
	trayManager.updateTrayMenu();
	expect(entry("Paste mode (change in Settings)")).toMatchObject({ isEnabled: false });
});

test("a required update leaves the chat in its place, but closed", () => {
	expect(entry("Open Chat")).toMatchObject({
		isEnabled: true,
		accelerator: "CommandOrControl+Shift+Space",
		registersAccelerator: false,
	});
	// The lock has to reach the menu by itself, as the test asks for no redraw.
	opened.manager.setForceUpdateLock(true);
	expect(entry("Open Chat")).toMatchObject({ isEnabled: false });
});

test("choices reach start-up's callbacks", () => {
	trayManager.setAudioDevices([
		{ deviceId: "default", label: "Default", isBuiltIn: false }, // stands there already
		{ deviceId: "usb", label: "Desk", isBuiltIn: false },
	]);
	// A selected device alone doesn't move the mark, since the built-in preference is still on.
	trayManager.setSelectedMicDeviceId("usb");
	trayManager.updateTrayMenu();
	expect([entry("Prefer Built-in Microphone")?.isChecked, entry("Default")]).toEqual([true, undefined]);
	entry("Desk")?.click?.();
	entry("Offsite")?.click?.();
	entry("No note selected")?.click?.();
	expect(chosen).toEqual([{ preferBuiltInMic: false, selectedMicDeviceId: "usb" }, 7, null]);
});

test("a click on the icon opens the control panel, also again after it was closed to the tray", async () => {
	const { manager } = opened;
	click();
	// The click works in the background, so the window is polled for.
	await expect.poll(() => manager.controlPanelWindow).toBeTruthy();
	const panel = manager.controlPanelWindow;
	panel?.hide();
	click();
	await expect.poll(() => panel?.isVisible).toBe(true);
	// The hidden window is shown again, not replaced by a second one.
	expect(manager.controlPanelWindow).toBe(panel);
});

test("a second click doesn't show a control panel that is still empty", async () => {
	const { manager, shell } = opened;
	shell.windows.holdLoads();
	click();
	await expect.poll(() => manager.controlPanelWindow).toBeTruthy();
	click();
	// Lets the work started by the second click run before the panel is checked to be still
	// hidden.
	await new Promise(setImmediate);
	expect(manager.controlPanelWindow?.isVisible).toBe(false);
});

// Modifiers with an ordinary key are drawn. A lone function key, modifiers alone and a mouse
// button are not.
test.each([
	["Control+Shift+Space", true],
	["F8", false],
	["GLOBE", false],
	["Control+RightShift", false],
	["Control+Super", false],
	["Control+MouseButton4", false],
])("%s beside a menu entry: %s", (hotkey, isDrawn) => {
	expect(isMenuAccelerator(hotkey)).toBe(isDrawn);
});
