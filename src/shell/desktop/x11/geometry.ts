import type { Point, Rect } from "#types/shell.ts";

/** What two rectangles share, or null. */
export function overlap(a: Rect, b: Rect): Rect | null {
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

/** From a point to the nearest pixel of a rectangle; 0 inside it. */
export function distance({ x, y, width, height }: Rect, point: Point): number {
	const beside = Math.max(x - point.x, 0, point.x - (x + width - 1));
	const above = Math.max(y - point.y, 0, point.y - (y + height - 1));
	return Math.hypot(beside, above);
}
