/*
 * Checks where the chat pop-out opens and how it widens for a live call. Saved states go through
 * resolvePopoutBounds against two adjoining displays, and default-sized bounds through
 * widenForLiveCall on a single one. The fixtures below are shared, and rows override just the
 * fields they are about.
 */
import { expect, test } from "vitest";
import { resolvePopoutBounds, type SavedPopoutState, widenForLiveCall } from "./chatPopoutBounds.ts";

const size = { width: 420, height: 560, minWidth: 340, minHeight: 420 };
const primary = { x: 0, y: 0, width: 1440, height: 900 };
const second = { x: 1440, y: 0, width: 1280, height: 1024 };
const saved = { x: 100, y: 50, width: 420, height: 560, pinned: true };
/**
 * The top right corner of the primary display, inset by 24 px: 1440 - 420 - 24 = 996.
 */
const byDefault = { x: 996, y: 24, width: 420, height: 560 };

// A saved place survives while one display shows the full 32 px title strip and 120 px of its
// width, or all of a narrower window. At x = -300, exactly 120 px of 420 remain.
test.each<[string, SavedPopoutState, object]>([
	["never opened before", null, byDefault],
	["where it was", saved, { x: 100, y: 50, width: 420, height: 560 }],
	["on the second display", { ...saved, x: 2000 }, { x: 2000, y: 50 }],
	["on a display that has gone", { ...saved, x: 4000 }, byDefault],
	["a size that is a text", { ...saved, width: "420" }, byDefault],
	["a place that is a text", { ...saved, x: "100" }, byDefault],
	["too large", { width: 900, height: 1200 }, { x: 516, y: 24, width: 900, height: 876 }],
	["too small", { ...saved, width: 200, height: 200 }, { x: 100, y: 50, width: 340, height: 420 }],
	["120 px of its title in sight", { ...saved, x: -300 }, { x: -300 }],
	["less of its title in sight", { ...saved, x: -320 }, byDefault],
	["a narrow window wholly in sight", { ...saved, x: 0, width: 80 }, { x: 0, width: 340 }],
	["its title above the screen", { ...saved, y: -10 }, byDefault],
])("the pop-out opens: %s", (_case, state, bounds) => {
	expect(resolvePopoutBounds(state, [primary, second], size)).toMatchObject(bounds);
});

// The right edge stays unless the left gap would be lost: 1476 + 420 - 760 = 1136. A width of 700
// leaves 652 px of room, less than the 680 needed.
test.each([
	["keeps its right edge", { x: 1476, width: 420 }, 1920, { x: 1136, y: 24, width: 760, height: 560 }],
	["moves off the left edge", { x: 0, width: 420 }, 1920, { x: 24, y: 24, width: 760, height: 560 }],
	["takes the room there is", { x: 256, width: 420 }, 740, { x: 24, y: 24, width: 692, height: 560 }],
	["wide enough already", { x: 100, width: 700 }, 1920, null],
	["no room to gain", { x: 256, width: 420 }, 700, null],
])("opened on a call: %s", (_case, change, width, expected) => {
	expect(widenForLiveCall({ ...byDefault, ...change }, { ...primary, width })).toEqual(expected);
});
