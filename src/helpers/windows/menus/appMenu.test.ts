/*
 * Tests the application menu by installing it into a fake shell that keeps the entries in an
 * array. The window manager's refreshAppMenu is replaced so that its own refreshes rebuild this
 * same menu. Tests find entries by label, click them and look at the manager or the panel's page
 * for the effect.
 */
import { expect, test } from "vitest";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { MenuItem } from "#types/shell.ts";
import { installAppMenu } from "./appMenu.ts";

interface Desktop {
	platform?: string;
	hotkeys?: string[];
	hasTrayIcon?: boolean;
}
async function open({ platform = "linux", hotkeys = [], hasTrayIcon = true }: Desktop = {}) {
	const { manager } = testWindowManager({ platform });
	manager.hasTrayIcon = () => hasTrayIcon;
	await manager.createMainWindow();
	const menu: MenuItem[] = [];
	// Changes the array in place, so the menu a test already holds shows the latest entries; null
	// empties it.
	const setApplicationMenu = (items: MenuItem[] | null) => void menu.splice(0, menu.length, ...(items ?? []));
	const shell = {
		app: { platform },
		menus: { setApplicationMenu, openApplicationMenu: async () => {} },
		shortcuts: { isRegistered: (accelerator: string) => hotkeys.includes(accelerator) },
	};
	manager.refreshAppMenu = () => installAppMenu({ shell, windowManager: manager });
	manager.refreshAppMenu();
	// Searches the current submenus at each call, one level deep, so an entry whose label has
	// changed is found only under the new one.
	const item = (label: string) =>
		menu.flatMap(({ submenu = [] }) => submenu).find((entry) => entry.label === label);
	return { manager, menu, item };
}
/**
 * Gives one line per entry, such as "New Note CmdOrCtrl+N"; without a label the role is used, then
 * the type, as for "separator".
 */
const drawn = (items: MenuItem[] = []) =>
	items.map(({ label, role, type, accelerator }) =>
		[label ?? role ?? type, accelerator].filter(Boolean).join(" "),
	);

const newItems = ["New Note CmdOrCtrl+N", "New Workspace Shift+CmdOrCtrl+N", "separator"];
const exportItems = ["Export Note… CmdOrCtrl+E", "Export Transcript… Alt+CmdOrCtrl+E", "separator"];
test.each([
	[
		"linux",
		["File", "Edit", "View", "Dictate", "Window"],
		[...newItems, ...exportItems, "Settings… CmdOrCtrl+,", "Close Window"],
	],
	[
		"darwin",
		["Corvalen", "File", "Edit", "View", "Dictate", "Window"],
		[...newItems, ...exportItems, "Close Window"],
	],
])("the menus on %s", async (platform, menus, file) => {
	const { menu } = await open({ platform });
	expect(drawn(menu)).toEqual(menus);
	expect(drawn(menu.find(({ label }) => label === "File")?.submenu)).toEqual(file);
});

test("where no tray icon offers it, one can quit from the menu", async () => {
	const { menu } = await open({ hasTrayIcon: false });
	expect(drawn(menu[0]?.submenu).slice(-3)).toEqual(["Close Window", "separator", "Quit Corvalen"]);
});

// The accelerator counts as a hotkey because the fake isRegistered finds it in the list given to
// open.
test("an entry whose keys are a hotkey loses them, not its work", async () => {
	const { manager, item } = await open({ hotkeys: ["Alt+CmdOrCtrl+D"] });
	const dictate = item("Start or Stop Dictation");
	expect(dictate?.accelerator).toBeUndefined();
	dictate?.click?.();
	expect(manager.isDictationActive()).toBe(true);
});

test("the control panel comes forward before it hears what was chosen", async () => {
	const { manager, item } = await open();
	item("New Note")?.click?.(); // no control panel: nothing happens
	await manager.createControlPanelWindow();
	manager.exitSplashWindowMode();
	const panel = manager.controlPanelWindow;
	panel?.minimize();
	item("New Note")?.click?.();
	expect(panel).toMatchObject({ isMinimized: false, isFocused: true });
	// Exactly one message: the click made before there was a panel wasn't kept for later.
	expect(panel?.page).toMatchObject({ sent: [["app-menu-action", { action: "new-note" }]] });
});

test("the entry of the dictation bar says what it will do", async () => {
	const { manager, item } = await open();
	item("Hide Dictation Bar")?.click?.();
	expect(manager.isDictationPanelVisible()).toBe(false);
	item("Show Dictation Bar")?.click?.();
	expect(item("Hide Dictation Bar")).toBeDefined();
	// Hidden without the menu being used, yet the label has to follow, so the manager must refresh
	// the menu on the window's own events too.
	manager.mainWindow?.hide(); // by itself
	expect(item("Show Dictation Bar")).toBeDefined();
});
