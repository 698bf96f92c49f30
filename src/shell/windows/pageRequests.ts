/*
 * Connects what a page asks through its bridge script with the window that holds the page. A
 * helper looks the window up and drops the message when there is none; file paths are the one
 * request that gets an answer. A drag is the one that keeps state: a timer follows the cursor
 * until the drag ends, another begins or the window is destroyed.
 */
import type { Messages } from "#shell/messages/messages.ts";
import type { KeyPress } from "#shell/services/accelerators.ts";
import type { ShellPage, ShellScreen, ShellWindow } from "#types/shell.ts";
import { type Grip, SHELL_CHANNELS } from "#utils/ipc/wire.ts";
import { dragBounds } from "./dragBounds.ts";
import type { Window } from "./window.ts";

const FOLLOW_MS = 16;

/** What the bridge script of a page asks of the shell itself, beside the application's own messages. */
export function answerPages(parts: {
	messages: Messages;
	windowOf(page: ShellPage): Window | null;
	screen(): ShellScreen;
	/** A key that a page left over may belong to the application menu. */
	pressKey(window: ShellWindow, press: KeyPress): void;
	/** Alt alone, held for so long. */
	pressMenuKey(window: ShellWindow, heldMs: number): void;
}): void {
	const { messages, windowOf, screen } = parts;
	const on = <A extends unknown[]>(channel: string, act: (window: Window, ...args: A) => void) =>
		messages.on(channel, (page, ...args) => {
			const window = windowOf(page);
			if (window) act(window, ...(args as unknown as A));
		});

	on(SHELL_CHANNELS.openWindow, ({ page }, url: string) => page.wantsWindow(url));
	on(SHELL_CHANNELS.leave, ({ page }, url: string) => page.wantsToLeave(url));
	on(SHELL_CHANNELS.key, (window, press: KeyPress) => parts.pressKey(window, press));
	on(SHELL_CHANNELS.menuKey, (window, heldMs: number) => {
		if (!window.isTransparent) parts.pressMenuKey(window, heldMs);
	});
	on(SHELL_CHANNELS.toggleMaximized, (window) => {
		if (!window.isMaximizable) return;
		if (window.isMaximized) window.unmaximize();
		else window.maximize();
	});
	messages.handle(SHELL_CHANNELS.filePaths, (page, key: string, count: number) =>
		windowOf(page)?.page.filePaths(key, count),
	);

	// Shared by all windows, so that at most one drag runs at a time.
	let stopDragging = () => {};
	on(SHELL_CHANNELS.drag, (window, grip: Grip, x: number, y: number) => {
		stopDragging();
		// Taken once: each tick adds the whole pull to these first bounds. From x 100 to a cursor
		// at 130 the pull is 30, however many ticks have run.
		const { bounds } = window;
		screen().cursor(); // the first answer may be old
		const follow = () => {
			const cursor = screen().cursor();
			const pull = { x: cursor.x - x, y: cursor.y - y };
			// The page of a destroyed window may send no end of the drag, so the timer ends
			// itself.
			if (window.isDestroyed) stopDragging();
			else window.setBounds(dragBounds(bounds, grip, pull, window.minimumSize));
		};
		const timer = setInterval(follow, FOLLOW_MS);
		stopDragging = () => clearInterval(timer);
	});
	on(SHELL_CHANNELS.dragEnd, () => stopDragging());
}
