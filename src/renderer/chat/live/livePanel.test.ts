/*
 * Pins down the limits of the panel's width and the window width from which the transcript gets a
 * column.
 */
import { expect, test } from "vitest";
import { clampLivePanelWidth, resolveLivePanelLayout } from "./livePanel.ts";

// The last case is a key step of 16 from 412: 428 is past the limit.
test.each([
	["1000", 420],
	["100", 240],
	["300.4", 300],
	["wide", 300],
	[412 + 16, 420],
])("a stored width of %s", (stored, expected) => expect(clampLivePanelWidth(stored)).toBe(expected));

test.each([
	["the panel", false, null, "column"],
	["a chat window of 679", true, 679, "strip"],
	["a chat window of 680", true, 680, "column"],
	["a chat window not yet measured", true, null, "strip"],
] as const)("%s", (_case, isCompact, width, layout) => {
	expect(resolveLivePanelLayout(isCompact, width)).toBe(layout);
});
