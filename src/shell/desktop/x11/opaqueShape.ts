import type { Picture } from "#shell/pictures/decodePng.ts";
import type { Rect } from "#types/shell.ts";

/** Shadows stay outside: without a compositor they would be black rims. */
const OPAQUE = 215;

/**
 * What is left of a picture where nothing can be half transparent, or all that is denser than `limit`. Equal rows make one
 * rectangle.
 */
export function opaqueShape({ width, height, pixels }: Picture, limit = OPAQUE): Rect[] {
	const shape: Rect[] = [];
	let previous: Rect[] = [];
	for (let y = 0; y < height; y++) {
		const row: Rect[] = [];
		let start = -1;
		for (let x = 0; x <= width; x++) {
			const isOpaque = x < width && (pixels[(y * width + x) * 4 + 3] ?? 0) > limit;
			if (isOpaque && start < 0) start = x;
			else if (!isOpaque && start >= 0) {
				row.push({ x: start, y, width: x - start, height: 1 });
				start = -1;
			}
		}
		const isRepeated =
			row.length === previous.length &&
			row.every((rect, index) => rect.x === previous[index]?.x && rect.width === previous[index]?.width);
		if (isRepeated) for (const rect of previous) rect.height++;
		else {
			shape.push(...row);
			previous = row;
		}
	}
	return shape;
}
