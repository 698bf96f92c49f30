import type { Extensions, Rectangle } from "x11";
import type { Rect } from "#types/shell.ts";

export type ShapeExtension = Extensions["shape"];
const SET = 0;
const BOUNDING = 0;
const INPUT = 2;

const set = (shape: ShapeExtension, kind: number, window: number, rects: Rect[] | null) => {
	if (!rects) return shape.Mask(SET, kind, window, 0, 0, 0);
	const rectangles = rects.map(({ x, y, width, height }): Rectangle => [x, y, width, height]);
	shape.Rectangles(SET, kind, window, 0, 0, rectangles);
};

/** What is seen of a window; null is all of it. */
export const setShape = (shape: ShapeExtension, window: number, rects: Rect[] | null) =>
	set(shape, BOUNDING, window, rects);

/** Where a window takes the pointer; elsewhere it goes to the window below. */
export const setInputRegion = (shape: ShapeExtension, window: number, rects: Rect[] | null) =>
	set(shape, INPUT, window, rects);
