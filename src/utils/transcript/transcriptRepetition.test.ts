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

test.each([
	["four in a row are speech", times(4, "no"), times(4, "no"), "", 0],
	["five are a loop", times(5, "no"), "no no no", "no", 5],
	["an account's number", `${times(9, "0")} 7`, `${times(9, "0")} 7`, "", 0],
	["a week's doses", `${times(6, "5 mg,")} 2.5 mg.`, `${times(6, "5 mg,")} 2.5 mg.`, "", 0],
	["doses on lines of their own", times(6, "5 mg", "\n"), times(6, "5 mg", "\n"), "", 0],
	["a loop of figures", times(20, "0"), "0 0 0", "0", 20],
	["several words", times(6, "Thank you."), times(3, "Thank you."), "Thank you.", 6],
	["a script without blanks", times(6, "ありがとう。", ""), times(3, "ありがとう。", ""), "ありがとう。", 6],
	[
		"a phrase in such a script, with nothing between",
		`明日は雨です。${times(30, "ご視聴ありがとうございました", "")}`,
		`明日は雨です。${times(3, "ご視聴ありがとうございました", "")}`,
		"ご視聴ありがとうございました",
		30,
	],
	["somebody who listens in such a script", times(6, "はい", ""), times(6, "はい", ""), "", 0],
	["case and punctuation don't count", "Hello, hello HELLO hello. hello", "Hello, hello HELLO", "Hello,", 5],
	[
		"whole lines",
		`${times(5, "Hello world", "\n")}\nbye`,
		`${times(3, "Hello world", "\n")}\nbye`,
		"Hello world",
		5,
	],
	["a loop within a loop", times(5, "x y y y y y"), times(3, "x y y y"), "x y y y y y", 5],
	["indentation stays", "  indented  a a a a a   end", "  indented a a a end", "a", 5],
	[
		"different punctuation",
		`${times(4, "—")} ${times(4, "...")}`,
		`${times(4, "—")} ${times(4, "...")}`,
		"",
		0,
	],
	["the longest unit", times(5, words(40)), times(3, words(40)), words(40), 5],
	["a longer one", times(5, words(41)), times(5, words(41)), "", 0],
	["line ends of another system", "a\r\nb", "a\nb", "", 0],
])("%s", (_case, text, expected, unit, repeats) => {
	const result = collapseTranscriptRepetition(text);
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
	expect(collapseMarkdownRepetition(`${text}\n${times(20, "so")}`).text).toBe(`${text}\nso so so`);
	for (const wanted of [
		`Rating: ${times(5, "★")}`,
		times(19, "- [ ] ", "\n"),
		`\`\`\`\n${times(30, "0, ", "\n")}\n\`\`\``,
	]) {
		expect(collapseMarkdownRepetition(wanted).text).toBe(wanted);
	}
	const code = Array.from({ length: 6 }, (_, depth) => `${"\t".repeat(6 - depth)}}`).join("\n");
	expect(collapseMarkdownRepetition(code).text).toBe(code);
});

test("segments loop alone or in turns, and each within itself", () => {
	const segments = (...texts: string[]) => texts.map((text, id) => ({ id, text }));
	const alone = segments("Okay.", "okay", "Okay", "OKAY!", "okay", "okay");
	expect(collapseRepeatedSegments(alone)).toEqual({
		segments: alone.slice(0, 3),
		collapsed: true,
		removedCount: 3,
	});
	expect(collapseRepeatedSegments(segments(...Array(5).fill("谢谢"))).removedCount).toBe(2);
	const turns = segments(...Array(5).fill(["a", "b"]).flat());
	expect(collapseRepeatedSegments(turns).segments).toEqual(turns.slice(0, 6));
	expect(collapseRepeatedSegments(segments(times(5, "no"), "yes"))).toEqual({
		segments: segments("no no no", "yes"),
		collapsed: true,
		removedCount: 0,
	});
});

test("only a long text with few different words is a loop", () => {
	expect(isTranscriptDegenerate(times(199, "la")).degenerate).toBe(false);
	expect(isTranscriptDegenerate(times(10, words(20)))).toMatchObject({
		degenerate: true,
		distinctRatio: 0.1,
	});
	expect(isTranscriptDegenerate(null)).toMatchObject({ degenerate: false, totalWords: 0, distinctRatio: 1 });
	expect(countDistinctTokens("The the THE, cat")).toBe(2);
});
