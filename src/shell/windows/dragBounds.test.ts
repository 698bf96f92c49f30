/*
 * Checks where a window stands after a pull by its body, an edge or a corner, from one shared
 * start. The minimum decides in the left edge row alone: there the right edge stays at 500.
 */
import { expect, test } from "vitest";
import { dragBounds } from "./dragBounds.ts";

const start = { x: 100, y: 100, width: 400, height: 300 };

test.each([
	["the title bar", "whole", { x: -150, y: 5 }, { ...start, x: -50, y: 105 }],
	["the right edge", "e", { x: 50, y: 9 }, { ...start, width: 450 }],
	["the top left corner", "nw", { x: -10, y: 20 }, { x: 90, y: 120, width: 410, height: 280 }],
	["the left edge beyond the minimum", "w", { x: 390, y: 0 }, { ...start, x: 300, width: 200 }],
	["the bottom edge", "s", { x: 0, y: 30 }, { ...start, height: 330 }],
] as const)("%s", (_case, grip, pull, expected) => {
	expect(dragBounds(start, grip, pull, { width: 200, height: 100 })).toEqual(expected);
});
