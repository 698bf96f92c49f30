import type { Point, Rect, Size } from "#types/shell.ts";
import type { Grip } from "#utils/ipc/wire.ts";

/** Where a window stands once its grip was pulled by a distance. The opposite edges stay, also at the minimum. */
export function dragBounds(start: Rect, grip: Grip, pull: Point, minimum: Size): Rect {
	if (grip === "whole") return { ...start, x: start.x + pull.x, y: start.y + pull.y };
	const isLeft = grip.includes("w");
	const isTop = grip.includes("n");
	const wide = grip.includes("e") ? pull.x : isLeft ? -pull.x : 0;
	const high = grip.includes("s") ? pull.y : isTop ? -pull.y : 0;
	const width = Math.max(start.width + wide, minimum.width, 1);
	const height = Math.max(start.height + high, minimum.height, 1);
	return {
		x: isLeft ? start.x + start.width - width : start.x,
		y: isTop ? start.y + start.height - height : start.y,
		width,
		height,
	};
}
