/*
 * Checks how a window's address is turned into the kind of window it shows.
 */
import { expect, test } from "vitest";
import { findWindowMarker, isControlPanel } from "./windowKind.ts";

// The first address names chat-popout first, yet update-notification wins, because the order of
// the marker list decides.
test.each([
	["?chat-popout=true&update-notification=true", "update-notification"],
	["?model-wizard=true&role=cleanup&source=settings", "model-wizard"],
	["?panel=true", undefined],
	["", undefined],
])("the address %j opens %s", (search, expected) => {
	expect(findWindowMarker(search)).toBe(expected);
});

test.each([
	["/index.html", "?panel=true", true],
	["/control", "", true],
	["/index.html", "", false],
])("%s%s is the control panel: %s", (pathname, search, expected) => {
	expect(isControlPanel({ pathname, search })).toBe(expected);
});
