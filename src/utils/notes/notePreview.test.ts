/*
 * Compares Markdown with its preview; in the second row the paragraph is shown although a heading
 * stands above it.
 */
import { expect, test } from "vitest";
import { notePreview } from "./notePreview.ts";

test.each([
	["", ""],
	["## Where we are\n\nCabinets are **in**.\n\nMore", "Cabinets are in."],
	["# Only a heading", "Only a heading"],
	["- [x] Tickets\n- [ ] Umbrella", "Tickets"],
	["2. Second", "Second"],
	["- ~~Lent~~ to Ana", "Lent to Ana"],
])("%j is previewed as %j", (markdown, preview) => {
	expect(notePreview(markdown)).toBe(preview);
});
