/*
 * Intersects rectangles, and measures how much of them is shared.
 */
import type { Rect } from "#types/shell.ts";

/** What two rectangles share, or null. */
export function overlap(a: Rect, b: Rect): Rect | null {
	// Rectangles that merely touch give a width or height of 0 and so null.
	const x = Math.max(a.x, b.x);
	const y = Math.max(a.y, b.y);
	const width = Math.min(a.x + a.width, b.x + b.width) - x;
	const height = Math.min(a.y + a.height, b.y + b.height) - y;
	return width > 0 && height > 0 ? { x, y, width, height } : null;
}

export function sharedArea(a: Rect, b: Rect): number {
	const shared = overlap(a, b);
	return shared ? shared.width * shared.height : 0;
}
