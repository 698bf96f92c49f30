/*
 * Checks the two steps of finding out whether the pointer is over the pill: hitRectOnScreen turns
 * a page's report into screen coordinates, and isPointInRect tests a point against such a
 * rectangle.
 */
import { expect, test } from "vitest";
import type { OverlayHitRect, PanelStartPosition } from "#types/settings.ts";
import { hitRectOnScreen, isPointInRect } from "./overlayPointer.ts";

const report: OverlayHitRect = { x: 40, y: 70, width: 56, height: 40, viewWidth: 120, viewHeight: 120 };
/** The window has grown by 60 x 20 since the report. */
const bounds = { x: 1000, y: 500, width: 180, height: 140 };

// The 60 px gained shift the pill by 0, 30 or 60. Vertically it keeps its distance from the
// bottom: 500 + 140 - 120 + 70 = 590.
test.each<[PanelStartPosition, number]>([
	["bottom-left", 1040],
	["center", 1070],
	["bottom-right", 1100],
])("the pill of a window that has grown stays at its side: %s", (anchor, x) => {
	expect(hitRectOnScreen(bounds, report, anchor)).toEqual({ x, y: 590, width: 56, height: 40 });
});

test.each([
	["a pill without width", { width: 0 }],
	["a size that is no number", { viewHeight: Number.NaN }],
	["a missing side", { x: undefined as unknown as number }],
])("no rectangle for %s", (_case, change) => {
	expect(hitRectOnScreen(bounds, { ...report, ...change }, "center")).toBeNull();
});

// The grace is 4 px and inclusive: 10 + 20 + 4 = 34 is still inside.
test.each([
	["on the edge of the grace", { x: 34, y: 20 }, true],
	["beyond it", { x: 35, y: 20 }, false],
	["left above", { x: 6, y: 6 }, true],
	["below", { x: 20, y: 35 }, false],
])("pointer %s", (_case, point, isInside) => {
	expect(isPointInRect(point, { x: 10, y: 10, width: 20, height: 20 })).toBe(isInside);
});
