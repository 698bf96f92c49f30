/*
 * Pins down how long and how often a unit must repeat before it is cut, and what is left of it.
 * The table runs plain text through the transcript collapse twice, the second time to show that a
 * cut text holds nothing more to remove. The later tests cover written Markdown, lists of
 * segments, the agreement between segments and plain text, and the degeneracy check. Lengths sit
 * close to the limits of the module, so changing a limit there moves expectations here.
 */
import { expect, test } from "vitest";
import {
	collapseMarkdownRepetition,
	collapseRepeatedSegments,
	collapseTranscriptRepetition,
	countDistinctTokens,
	isTranscriptDegenerate,
} from "./transcriptRepetition.ts";

const times = (count: number, text: string, joint = " ") => Array(count).fill(text).join(joint);
const words = (count: number) => Array.from({ length: count }, (_, index) => `w${index}`).join(" ");

/**
 * A case that must pass untouched: the expected text is the input, with no unit and no repeats.
 */
const said = (_case: string, text: string) => [_case, text, text, "", 0] as const;
// Five repeats aren't enough without length: twenty times "Enthaltung." is about 240 characters,
// below the 400 of a loop, while 110 times "Ja." is 439. Units end at 40 words, so five rounds of
// 41 words stay whole although they are longer than the five rounds of 40 that are cut.
test.each<readonly [string, string, string, string, number]>([
	said("votes", times(20, "Enthaltung.")),
	said("a year's rents", times(12, "Die Miete beträgt 450 Euro.")),
	said("an account's number", `${times(9, "0")} 7`),
	said("doses on lines of their own", times(6, "5 mg", "\n")),
	said("somebody who listens in a script without blanks", times(30, "はい", "")),
	["half a minute of the shortest word", times(110, "Ja."), times(3, "Ja."), "Ja.", 110],
	["several words", times(40, "Thank you."), times(3, "Thank you."), "Thank you.", 40],
	[
		"a script without blanks",
		times(25, "ありがとう。", ""),
		times(3, "ありがとう。", ""),
		"ありがとう。",
		25,
	],
	[
		"a phrase in such a script, with nothing between",
		`明日は雨です。${times(30, "ご視聴ありがとうございました", "")}`,
		`明日は雨です。${times(3, "ご視聴ありがとうございました", "")}`,
		"ご視聴ありがとうございました",
		30,
	],
	["case and punctuation don't count", times(40, "Hello, hello HELLO"), "Hello, hello HELLO", "Hello,", 120],
	[
		"whole lines",
		`${times(40, "Hello world", "\n")}\nbye`,
		`${times(3, "Hello world", "\n")}\nbye`,
		"Hello world",
		40,
	],
	["a loop within a loop", times(5, `x ${times(200, "y")}`), times(5, "x y y y"), "y", 200],
	["indentation stays", `  indented  ${times(200, "a")}   end`, "  indented a a a end", "a", 200],
	said("different punctuation", `${times(4, "—")} ${times(4, "...")}`),
	["the longest unit", times(5, words(40)), times(3, words(40)), words(40), 5],
	said("a longer one", times(5, words(41))),
	["line ends of another system", "a\r\nb", "a\nb", "", 0],
])("%s", (_case, text, expected, unit, repeats) => {
	const result = collapseTranscriptRepetition(text);
	// Normalised line ends count as removed too: "a\r\nb" loses one character with no repeats.
	expect(result).toMatchObject({
		text: expected,
		unit,
		repeats,
		removedChars: text.length - expected.length,
	});
	expect(collapseTranscriptRepetition(result.text).collapsed).toBe(false);
});

test("the rows of a table pass, whatever they repeat", () => {
	const table = [
		"| a | b | c | d | e |",
		"| --- | --- | --- | --- | --- |",
		...Array(6).fill("| yes | yes | yes | yes | yes |"),
	];
	const text = table.join("\n");
	// Written text is cut from twenty repeats on, whatever its length, so this line shrinks while
	// the rows above it stay.
	expect(collapseMarkdownRepetition(`${text}\n${times(20, "so")}`).text).toBe(`${text}\nso so so`);
	for (const wanted of [
		`Rating: ${times(5, "★")}`,
		times(19, "- [ ] ", "\n"),
		`\`\`\`\n${times(30, "0, ", "\n")}\n\`\`\``,
	]) {
		expect(collapseMarkdownRepetition(wanted).text).toBe(wanted);
	}
	// The braces run from six tabs down to one. Line keys keep the indentation of lines without
	// letters, so no two are equal.
	const code = Array.from({ length: 6 }, (_, depth) => `${"\t".repeat(6 - depth)}}`).join("\n");
	expect(collapseMarkdownRepetition(code).text).toBe(code);
});

test("segments loop alone or in turns, and each within itself", () => {
	const segments = (...texts: string[]) => texts.map((text, id) => ({ id, text }));
	// 75 segments share one key, since case and punctuation don't count; three stay and 72 go.
	const alone = segments(...times(25, "Okay. okay OKAY!").split(" "));
	expect(collapseRepeatedSegments(alone)).toEqual({
		segments: alone.slice(0, 3),
		collapsed: true,
		removedCount: 72,
	});
	// The unit is two segments, so three copies leave six. With their blanks, 101 rounds of four
	// characters make 404, just over the limit.
	const turns = segments(...times(101, "a b").split(" "));
	expect(collapseRepeatedSegments(turns).segments).toEqual(turns.slice(0, 6));
	// A loop inside one segment shortens its text but removes no segment, so the count stays 0
	// while the result is marked as collapsed.
	expect(collapseRepeatedSegments(segments(times(200, "no"), "yes"))).toEqual({
		segments: segments("no no no", "yes"),
		collapsed: true,
		removedCount: 0,
	});
});

// With its blank each "Ja." is four characters, so 99 make 396 and 100 make 400, one on either
// side of the limit. "Gut." gives the first "Ja." a blank as well, and is taken off again in the
// comparison.
test.each([99, 100])("a recording's text and its lines are cut alike: %i words", (count) => {
	const lines = Array.from({ length: count }, () => ({ text: "Ja." }));
	const { text } = collapseTranscriptRepetition(`Gut. ${times(count, "Ja.")}`);
	expect(collapseRepeatedSegments(lines).segments).toHaveLength(text.split(" ").length - 1);
});

test("only a long text with few different words is a loop", () => {
	expect(isTranscriptDegenerate(times(199, "la")).degenerate).toBe(false);
	// Exactly on both limits: 200 words, of which 20 differ, give 0.1, and the collapse finds a
	// unit of 20 words to cut.
	expect(isTranscriptDegenerate(times(10, words(20)))).toMatchObject({
		degenerate: true,
		distinctRatio: 0.1,
	});
	expect(isTranscriptDegenerate(null)).toMatchObject({ degenerate: false, totalWords: 0, distinctRatio: 1 });
	expect(countDistinctTokens("The the THE, cat")).toBe(2);
});
