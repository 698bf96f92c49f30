/*
 * Pins down the chip's token as text: written, read back, appended once, replaced by a summary's
 * words and taken out. The cases share one chip and its literal token, so the formatter is held to
 * a fixed spelling as well as to what the parser accepts.
 */
import { expect, test } from "vitest";
import {
	addBrewText,
	appendBrewChipMarkdown,
	findBrewChipsInContent,
	formatBrewChipMarkdown,
	parseBrewChipToken,
	stripBrewChipsFromContent,
	stripForgedBrewChips,
} from "./brewChipMarkdown.ts";

const chip = { brewId: 12, title: "Plan", createdAt: "2024-05-01 10:00:00" };
const token = "[brew:12|Plan|2024-05-01 10:00:00]";

test.each([
	["marks of the token", "Plan | Q3 [final]", "Plan / Q3 final"],
	["a line break", "Plan\r\n Q3", "Plan Q3"],
	["no title", "", ""],
])("a title with %s still gives a token that reads back", (_case, title, expected) => {
	const line = formatBrewChipMarkdown({ ...chip, title });
	expect(parseBrewChipToken(` ${line} `)).toEqual({ ...chip, title: expected });
});

// The time needs at least one character but may hold a bar, which only the title excludes. Two
// tokens fail because the first match is shorter than the line.
test.each([
	["text before it", `see ${token}`, null],
	["no time", "[brew:1|a|]", null],
	["a bar in the time", "[brew:1|a|b|c]", { brewId: 1, title: "a", createdAt: "b|c" }],
	["two tokens", token + token, null],
])("a line with %s", (_case, line, expected) => {
	expect(parseBrewChipToken(line)).toEqual(expected);
});

// The search includes the bar after the number, so 12 isn't found in `[brew:123|`.
test.each([
	["nothing", "", `${token}\n`],
	["text", "Hello\n\n\n", `Hello\n\n${token}\n`],
	["its own chip", `${token} x`, `${token} x`],
	["the chip of a number that begins alike", "[brew:123|a|b]", `[brew:123|a|b]\n\n${token}\n`],
])("appended to %s", (_case, content, expected) => {
	expect(appendBrewChipMarkdown(content, chip)).toBe(expected);
});

// Both chips are titled "Plan"; the number alone picks the line to replace.
test.each([
	["its chip", `A\n\n${token}\n\nB\n`, "A\n\n## Plan\n\nB\n"],
	["its chip, beside that of another", `[brew:1|Plan|a]\n\n${token}`, "[brew:1|Plan|a]\n\n## Plan"],
	["nothing", "A", "A\n\n## Plan"],
	["itself", "## Plan\n\nB", "## Plan\n\nB"],
	["an empty note", "", "## Plan"],
])("the summary's own text in place of %s", (_case, content, expected) => {
	expect(addBrewText(content, 12, "## Plan")).toBe(expected);
});

test("taken out of a body and of a model's answer", () => {
	expect(stripBrewChipsFromContent(`A\n\n${token}\n\nB`)).toBe("A\n\nB");
	// The space after "A" has to go first; then the four line breaks in a row shrink to two.
	expect(stripForgedBrewChips(`A ${token}\n\n\n${token}\nB`)).toEqual({ text: "A\n\nB", stripped: 2 });
	// Each round removes the innermost token, and what closes up around it is a new one: 8 goes,
	// then 9, then 1.
	const nested = "[brew:1[brew:9[brew:8|x|y]|x|y]|A|t]";
	expect(stripForgedBrewChips(nested)).toEqual({ text: "", stripped: 3 });
	expect(stripForgedBrewChips(" as it is ")).toEqual({ text: " as it is ", stripped: 0 });
	expect(findBrewChipsInContent(`${token} and ${token}`)).toEqual([chip, chip]);
});
