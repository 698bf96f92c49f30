import type { Point, Rect, Size } from "#types/shell.ts";
import type { Edge } from "#utils/ipc/wire.ts";

/** Where a window stands when one of its edges was pulled by a distance. The other edges stay, also at the minimum. */
export function resizeBounds(start: Rect, edge: Edge, pull: Point, minimum: Size): Rect {
	const isLeft = edge.includes("w");
	const isTop = edge.includes("n");
	const wide = edge.includes("e") ? pull.x : isLeft ? -pull.x : 0;
	const high = edge.includes("s") ? pull.y : isTop ? -pull.y : 0;
	const width = Math.max(start.width + wide, minimum.width, 1);
	const height = Math.max(start.height + high, minimum.height, 1);
	return {
		x: isLeft ? start.x + start.width - width : start.x,
		y: isTop ? start.y + start.height - height : start.y,
		width,
		height,
	};
}
