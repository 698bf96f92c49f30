import type { Extensions, Rectangle } from "x11";
import type { Point, Rect } from "#types/shell.ts";

export type ShapeExtension = Extensions["shape"];
const SET = 0;
const BOUNDING = 0;
const INPUT = 2;
const ORIGIN: Point = { x: 0, y: 0 };

const set = (shape: ShapeExtension, kind: number, window: number, rects: Rect[] | null, at: Point) => {
	if (!rects) return shape.Mask(SET, kind, window, 0, 0, 0);
	const rectangles = rects.map(({ x, y, width, height }): Rectangle => [x, y, width, height]);
	shape.Rectangles(SET, kind, window, at.x, at.y, rectangles);
};

/** What is seen of a window; null is all of it. */
export const setShape = (shape: ShapeExtension, window: number, rects: Rect[] | null, at = ORIGIN) =>
	set(shape, BOUNDING, window, rects, at);

/** Where a window takes the pointer; elsewhere it goes to the window below. */
export const setInputRegion = (shape: ShapeExtension, window: number, rects: Rect[] | null, at = ORIGIN) =>
	set(shape, INPUT, window, rects, at);
