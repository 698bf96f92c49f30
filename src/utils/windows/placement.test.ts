/*
 * Checks the geometry of placing windows: the overlay at its anchor, notices, small windows above
 * or over another, and the meeting layout. Most of it runs in one work area whose top lies 24 px
 * down, so mixing up its height with its bottom edge at 900 would show.
 */
import { expect, test } from "vitest";
import type { PanelStartPosition } from "#types/settings.ts";
import {
	centreOver,
	getMainWindowPosition,
	getNotificationPosition,
	meetingModeBounds,
	placeAbove,
	resizeAnchored,
} from "./placement.ts";

const area = { x: 0, y: 24, width: 1440, height: 876 };
/** A display left of and above the primary one. */
const other = { x: -1000, y: -800, width: 1000, height: 800 };
const square = (side: number) => ({ width: side, height: side });

// With a 4 px margin, 1440 - 144 - 4 = 1292 and 900 - 144 - 4 = 752. The second display proves
// that negative coordinates are kept.
test.each<[PanelStartPosition, typeof area, number, number]>([
	["bottom-right", area, 1292, 752],
	["bottom-left", area, 4, 752],
	["center", area, 648, 752],
	["bottom-right", other, -148, -148],
])("the overlay stands at %s", (anchor, workArea, x, y) => {
	expect(getMainWindowPosition(workArea, square(144), anchor)).toEqual({ x, y, width: 144, height: 144 });
});

// The bottom edge stays at 744, hence y = 744 - 300 = 444. The 56 px of extra width go left
// entirely, not at all, or by half.
test.each<[PanelStartPosition, number]>([
	["bottom-right", 444],
	["bottom-left", 500],
	["center", 472],
])("the overlay grows away from its anchor: %s", (anchor, x) => {
	const bounds = { x: 500, y: 600, width: 144, height: 144 };
	const grown = resizeAnchored(bounds, { width: 200, height: 300 }, anchor);
	expect(grown).toEqual({ x, y: 444, width: 200, height: 300 });
});

// Half of the one extra pixel gives 499.5, which rounds back to 500.
test("an odd width keeps the centre on whole pixels", () => {
	const bounds = { x: 500, y: 600, width: 144, height: 144 };
	expect(resizeAnchored(bounds, { width: 145, height: 144 }, "center").x).toBe(500);
});

test("a notice stands below the menu bar", () => {
	expect(getNotificationPosition(area, { width: 392, height: 92 })).toMatchObject({ x: 1032, y: 40 });
});

// Centring gives x = 1134, pulled back to 1440 - 460 = 980. In the second row y would be -80 and
// stops at 24.
test.each([
	["above the overlay", { x: 1292, y: 752, width: 144, height: 144 }, { x: 980, y: 612 }],
	["at the top it overlaps the overlay", { x: 700, y: 60, width: 144, height: 144 }, { x: 542, y: 24 }],
])("a small window: %s", (_case, anchor, place) => {
	expect(placeAbove(anchor, { width: 460, height: 132 }, 8, area)).toMatchObject(place);
});

// Centred, x would be 1280; the area allows 720 at most.
test("a window stands over another one, inside the work area", () => {
	const panel = { x: 1000, y: 100, width: 1280, height: 800 };
	expect(centreOver(panel, { width: 720, height: 640 }, area)).toMatchObject({ x: 720, y: 180 });
});

test("a meeting leaves the control panel the right third", () => {
	const fullHd = { x: 0, y: 30, width: 1920, height: 1050 };
	expect(meetingModeBounds(fullHd)).toEqual({ x: 1280, y: 30, width: 640, height: 1050 });
});
