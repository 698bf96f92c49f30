/*
 * Follows dictation commands from the manager or the hotkey to the overlay's page, and compares
 * what was sent with what the manager believes to be running. The overlay is loaded before each
 * test, since commands are dropped where none exists.
 */
import { beforeEach, expect, test } from "vitest";
import type { FakeWindow } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";

let opened: ReturnType<typeof testWindowManager>;
let overlay: FakeWindow;
const commands = () =>
	overlay.page.sent.map(([channel]) => channel).filter((name) => name.endsWith("-dictation"));

beforeEach(async () => {
	opened = testWindowManager();
	await opened.manager.createMainWindow();
	overlay = opened.manager.mainWindow as FakeWindow;
});

test("the hotkey shows the overlay and toggles dictation", async () => {
	const { manager, shell, clock } = opened;
	manager.hideDictationPanel();
	shell.shortcuts.press("F8");
	expect(manager.isDictationActive()).toBe(true);
	expect(overlay).toMatchObject({ isVisible: true, isFocused: false });
	clock.now = 1000;
	shell.shortcuts.press("F8");
	expect(commands()).toEqual(["toggle-dictation", "toggle-dictation"]);
	expect(manager.isDictationActive()).toBe(false);
});

test("where the user is gets looked up before the overlay hears of the press that ends a dictation", () => {
	const { manager } = opened;
	const before: number[] = [];
	// Notes how many commands had gone out at each lookup. The first toggle and the start look
	// nothing up; the second toggle does so after 1 command, the stop after 3.
	manager.pressedPlace = { press: () => void before.push(commands().length) };
	manager.sendToggleDictation();
	manager.sendToggleDictation();
	manager.sendStartDictation();
	manager.sendStopDictation();
	expect(before).toEqual([1, 3]);
});

test("while a new hotkey is recorded, only a forced stop gets through", async () => {
	const { manager } = opened;
	await manager.setHotkeyListeningMode(true);
	manager.sendToggleDictation();
	manager.sendStartDictation();
	manager.sendStopDictation();
	expect(commands()).toEqual([]);
	expect(manager.isDictationActive()).toBe(false);
	// The force option lifts only the block by hotkey recording; an overlay must still exist.
	manager.sendStopDictation({ force: true });
	expect(commands()).toEqual(["stop-dictation"]);
});

test("a required update ends the dictation and hides the overlay until it is there", async () => {
	const { manager } = opened;
	manager.sendToggleDictation();
	await manager.setHotkeyListeningMode(true);
	// The stop goes out although a hotkey is being recorded, and locking a second time sends no
	// other.
	manager.setForceUpdateLock(true);
	manager.setForceUpdateLock(true);
	expect(commands()).toEqual(["toggle-dictation", "stop-dictation"]);
	// With listening mode off, the lock alone is what refuses the start below.
	await manager.setHotkeyListeningMode(false);
	manager.sendStartDictation();
	manager.showDictationPanel();
	expect(commands()).toHaveLength(2);
	expect(manager.isDictationPanelVisible()).toBe(false);
	manager.setForceUpdateLock(false);
	expect(manager.isDictationPanelVisible()).toBe(true);
});

test("what the overlay reports corrects what was believed", () => {
	const { manager } = opened;
	manager.sendToggleDictation();
	// Without this report the next toggle would flip the belief to false, while the overlay was in
	// fact starting a dictation.
	manager.setDictationActive(false); // it failed
	manager.sendToggleDictation();
	expect(manager.isDictationActive()).toBe(true);
});
