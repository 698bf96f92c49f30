import type { ShellScreen, ShellWindow } from "#types/shell.ts";
import { centreOf, distance, isSameRect, keepInside } from "#utils/windows/placement.ts";

/** Its display may be smaller than it was, or gone. */
export function keepOnScreen(window: ShellWindow, screen: ShellScreen): void {
	const { bounds } = window;
	const inside = keepInside(bounds, screen.nearest(centreOf(bounds)).workArea);
	if (!isSameRect(inside, bounds)) window.setBounds(inside);
}

/** Not every window manager fetches a window whose display is gone. Whoever sees half of its title can move it. */
export function bringIntoReach(window: ShellWindow, screen: ShellScreen): void {
	const title = { x: centreOf(window.bounds).x, y: window.bounds.y };
	if (distance(screen.nearest(title).bounds, title) > 0) keepOnScreen(window, screen);
}
