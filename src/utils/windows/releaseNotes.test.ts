/*
 * Checks that release notes of varying shape become plain text, with and without a working markup
 * reader.
 */
import { expect, test } from "vitest";
import { normalizeReleaseNotes } from "./releaseNotes.ts";

/**
 * Forces the fallback that strips tags; rows without markup never call it.
 */
const unreadable = () => {
	throw new Error("No document");
};

test.each([
	["nothing", null, ""],
	["a number", 7, ""],
	["a plain text, spaces included", " faster \n", " faster \n"],
	["a list", [{ note: "One" }, "", { note: 2 }, null, "Two"], "One\n\nTwo"],
	["less than is no markup", "a < b > c", "a < b > c"],
	["markup", "<p>Much <b>faster</b></p>\n", "Much faster"],
])("%s", (_case, notes, expected) => {
	expect(normalizeReleaseNotes(notes, unreadable)).toBe(expected);
});

// Stripping tags alone would leave "&amp;" undecoded.
test("a window's own reading of markup wins", () => {
	expect(normalizeReleaseNotes("<p>a &amp; b</p>", () => " a & b\n")).toBe("a & b");
});
