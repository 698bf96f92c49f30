/*
 * Replays lists of events through the reducer, starting from the empty preview, and checks what a
 * reader would then see. The second table reduces all events but the last, and asks whether that
 * one would leave nothing to show, as the window does before it dispatches.
 */
import { expect, test } from "vitest";
import { emptyPreview, isNothingLeft, type PreviewEvent, reducePreview, shownText } from "./previewState.ts";

const text = (words = ""): PreviewEvent => ({ type: "text", text: words });
const append = (words: string): PreviewEvent => ({ type: "append", text: words });
const hold = (showCleanup: boolean): PreviewEvent => ({ type: "hold", showCleanup });
const result = (words: string): PreviewEvent => ({ type: "result", text: words });

// The pieces keep their own spaces and only the ends are trimmed: " We need " and "chairs" read
// "We need chairs". After a result, a late hold or append changes nothing, while an empty text
// begins anew.
test.each<[string, PreviewEvent[], string, string]>([
	["nothing said yet", [text(), append("  ")], "listening", ""],
	["words as they come", [text(), append(" We need "), append("chairs")], "live", "We need chairs"],
	["words that come while it is polished", [text("We"), hold(true), append("need")], "cleanup", "We need"],
	["the final text", [text("we"), hold(true), result(" We need chairs. ")], "final", "We need chairs."],
	["without polishing the words stay as they are", [text("we need"), hold(false)], "final", "we need"],
	["a hold that comes late", [text("we"), result("We."), hold(true), append("x")], "final", "We."],
	["the next dictation", [text("we"), result("We."), text()], "listening", ""],
])("%s", (_case, events, phase, shown) => {
	const state = events.reduce(reducePreview, emptyPreview);
	expect([state.phase, state.isVisible, shownText(state)]).toEqual([phase, true, shown]);
});

// Silence closes the preview only if no polishing follows, since a result may still come.
test.each<[string, PreviewEvent[], PreviewEvent, boolean]>([
	["silence that isn't polished", [text()], hold(false), true],
	["silence that is", [text()], hold(true), false],
	["a blank result", [text("we")], result("  "), true],
	["a hold after the final text", [text(), result("We.")], hold(false), false],
])("it closes without a word: %s", (_case, events, last, isOver) => {
	expect(isNothingLeft(events.reduce(reducePreview, emptyPreview), last)).toBe(isOver);
});
