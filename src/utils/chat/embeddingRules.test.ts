/*
 * Holds the rules by which text and sound are made ready for embedding models, and by which ranked
 * results are joined. The expected values are worked out from chunk sizes, a tiny vocabulary and
 * pure tones, so no model is needed.
 */
import { expect, test } from "vitest";
import { chunkConversation } from "./conversationChunker.ts";
import { computeFbank } from "./filterbank.ts";
import { fuseRanks } from "./fuseRanks.ts";
import { buildTextTokenizer, tokenizeText } from "./wordPiece.ts";

// Chunks start three messages apart and hold up to five. With 7 messages a third would start at 6
// with one message only, so it is left out; with 8 it has two and stays.
test.each([
	[0, []],
	[1, ["0"]],
	[5, ["01234"]],
	[6, ["01234", "345"]],
	[7, ["01234", "3456"]],
	[8, ["01234", "34567", "67"]],
])("%i messages are embedded in overlapping chunks", (count, expected) => {
	const messages = Array.from({ length: count }, (_, at) => ({ role: "user" as const, content: `${at}` }));
	// The system message must not take a place, or every chunk would shift by one.
	const chunks = chunkConversation("T", [{ role: "system", content: "x" }, ...messages]);
	const text = (said: string) => ["T", ...Array.from(said, (content) => `user: ${content}`)].join("\n");
	expect(chunks).toEqual(expected.map((said, chunkIndex) => ({ chunkIndex, text: text(said) })));
});

test.each([
	["", []],
	["Snake_case don't Café", ["snake", "case", "don", "'", "t", "caf", "é"]],
	["undone", ["un", "##done"]],
	["unxdone", ["un", "[UNK]", "##done"]], // only what is unknown is lost
	["😀", ["[UNK]", "[UNK]"]],
	["un ".repeat(10_000), Array<string>(254).fill("un")],
	["un".repeat(10_000), ["un", ...Array<string>(253).fill("##un")]],
])("the text model reads %.25j", (text, expected) => {
	// A token's id is its place here, which lets the ids be read back below.
	const tokens = ["snake", "case", "don", "'", "t", "caf", "é", "un", "##un", "##done", "[UNK]"];
	const ids = tokenizeText(
		text,
		buildTextTokenizer(Object.fromEntries(tokens.map((token, id) => [token, id]))),
	);
	// These two frame the text and count towards the length: 254 tokens and 2 make 256.
	expect([ids[0], ids.at(-1)]).toEqual([101, 102]);
	expect(ids.slice(1, -1).map((id) => tokens[id])).toEqual(expected);
});

test("second in both lists stands before first in one; equals keep their order", () => {
	// 2 scores 1/61 twice, about 0.033; 1 and 3 score 1/60 each, about 0.017, and 1 was met first.
	expect(fuseRanks([1, 2], [3, 2])).toEqual([2, 1, 3]);
});

test("a tone is heard in the bands around it, silence in none", () => {
	const bandsOf = (samples: number, hz: number) => {
		const tone = Float32Array.from({ length: samples }, (_, at) =>
			Math.sin((2 * Math.PI * hz * at) / 16_000),
		);
		return computeFbank(tone);
	};
	expect([399, 400, 560].map((samples) => bandsOf(samples, 0).frames)).toEqual([0, 1, 2]);
	// At 0 Hz the sine is zero throughout, so the floor shows. It is rounded because features are
	// stored as 32-bit floats.
	expect(bandsOf(400, 0).features.every((value) => value === Math.fround(Math.log(1e-10)))).toBe(true);
	const { features } = bandsOf(400, 1000); // mel(1000 Hz) is 1000: 968 above the lowest of 2808, in 81 steps
	// 968 / (2808 / 81) is about 27.9, next to point 28, which is the centre of band 27.
	expect(features.indexOf(Math.max(...features))).toBe(27);
});
