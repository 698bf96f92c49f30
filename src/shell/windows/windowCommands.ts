import { setTimeout as pause } from "node:timers/promises";
import type { Browser } from "#shell/browser/browser.ts";
import type { Desktop, NativeWindowOptions } from "#shell/desktop/desktop.ts";
import type { WindowCommands } from "#shell/services/menus.ts";
import type { ShellWindow } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import type { Window } from "./window.ts";

const ZOOM_STEP = 1.1;
const TITLE_TRIES = 50;
const DEV_TOOLS_LIMIT_MS = 10_000;
const DEV_TOOLS: NativeWindowOptions = {
	type: "normal",
	bounds: { x: 100, y: 100, width: 1000, height: 700 },
	className: "corvalen-developer-tools",
	skipTaskbar: false,
	allWorkspaces: false,
	alwaysOnTop: false,
	resizable: true,
	minimizable: true,
	maximizable: true,
	minimumSize: { width: 400, height: 300 },
	focusable: true,
};

const MENU_KEY = process.platform === "darwin" ? 4 : 2;
const Z = { key: "z", code: "KeyZ", windowsVirtualKeyCode: 90 };
/** A page that keeps its own history, as the note editor does, hears of these keys. What it leaves to the browser, the command does. */
const HISTORY_KEYS: Partial<Record<string, object>> = {
	undo: { ...Z, modifiers: MENU_KEY },
	redo: { ...Z, modifiers: MENU_KEY | 8 },
};

/** What the application menu does to windows through the browser. */
export function createWindowCommands(browser: Browser, desktop: () => Desktop, log: Log): WindowCommands {
	const zooms = new WeakMap<ShellWindow, number>();
	const run = (label: string, work: Promise<unknown>) => inBackground(log, label, work);

	const openDevTools = async ({ targetId }: Window): Promise<void> => {
		const tools = await browser.call("Target.openDevTools", { targetId });
		const { nativeWindows } = desktop();
		// The window is kept out of sight like all new ones, and only its final title tells it apart.
		for (let attempt = 0; nativeWindows && attempt < TITLE_TRIES; attempt++) {
			const { targetInfo } = await browser.call("Target.getTargetInfo", tools);
			if (targetInfo.title.startsWith("DevTools -")) {
				const limit = AbortSignal.timeout(DEV_TOOLS_LIMIT_MS);
				const window = await nativeWindows.adopt(targetInfo.title, DEV_TOOLS, limit);
				return window.show({ takesFocus: true });
			}
			await pause(100);
		}
	};

	return {
		edit: (window, command) => {
			const key = { type: "rawKeyDown" as const, commands: [command], ...HISTORY_KEYS[command] };
			run("Editing", (window as Window).page.call("Input.dispatchKeyEvent", key));
		},
		zoom: (window, change) => {
			const before = zooms.get(window) ?? 1;
			const zoom = { in: before * ZOOM_STEP, out: before / ZOOM_STEP, reset: 1 }[change];
			zooms.set(window, zoom);
			run("Zooming", (window as Window).setZoom(zoom));
		},
		toggleFullscreen: (window) => (window as Window).toggleFullscreen(),
		toggleDevTools: (window) => {
			if ((window as Window).hasDevTools) run("Opening the developer tools", openDevTools(window as Window));
		},
	};
}
