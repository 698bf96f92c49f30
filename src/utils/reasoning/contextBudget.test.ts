import { expect, test } from "vitest";
import {
	computeInputBudget,
	estimateTokens,
	isContextOverflowError,
	refusalOfCut,
	resolveEffectiveContext,
	resolveOutputReserve,
	windowNamedIn,
} from "./contextBudget.ts";

const GIB = 1024 ** 3;
const large = { contextLength: 131_072, sizeBytes: 5_000_000_000 };
const memory = (gib: number, vram = 0, unifiedMemory = false) => ({
	totalRamBytes: gib * GIB,
	vramBytes: vram * GIB || null,
	unifiedMemory,
});

test.each([
	["nothing known", {}, null, 4096],
	["not measured yet", large, null, 32_768],
	["a graphics card", large, memory(16, 8), 16_739],
	["memory alone", large, memory(16), 23_293],
	["memory that the graphics card shares", large, memory(16, 0, true), 32_768],
	["weights that don't fit", large, memory(8), 4096],
	["no figure at all", large, memory(0), 32_768],
	["a window below the floor", { contextLength: 2048 }, null, 4096],
	["a small window", { contextLength: 8192, sizeBytes: 1_000_000_000 }, memory(64), 8192],
])("%s", (_case, model, machine, tokens) => {
	expect(resolveEffectiveContext(model, machine)).toBe(tokens);
});

test("tokens of a text", () => {
	expect([0, 1, 32, 33, 4000].map((length) => estimateTokens("x".repeat(length)))).toEqual([
		0, 1, 10, 11, 1250,
	]);
	expect(["我们需要新的桌子。", "机を買う", "we need 桌子"].map(estimateTokens)).toEqual([9, 4, 5]);
});

test("what is kept for the answer", () => {
	const reserves = [2048, 8192, 131_072, 0, Number.NaN].map(resolveOutputReserve);
	expect(reserves).toEqual([512, 2048, 4096, 4096, 4096]);
});

test.each([
	[{ contextTokens: 4096, systemPromptTokens: 500 }, 1957],
	[{ contextTokens: 0, systemPromptTokens: -5 }, 23_756],
	[{ contextTokens: 4096, outputReserveTokens: 0 }, 3481],
	[{ contextTokens: 4096, outputReserveTokens: 4000 }, 0],
])("the room for text in %j", (plan, tokens) => {
	expect(computeInputBudget(plan)).toBe(tokens);
});

const TOO_LARGE =
	"Request too large for model `openai/gpt-oss-20b` on tokens per minute (TPM): Limit 8000, Requested 23244";
test.each([
	["context_length_exceeded", true, 0],
	["request (9000 tokens) exceeds the available context size (8192 tokens)", true, 8192],
	["This model's maximum context length is 8192 tokens", true, 8192],
	["The input token count (9000) exceeds the maximum number of tokens allowed (8192).", true, 0],
	["the model is loaded with context length of only 4096 tokens, which is not enough", true, 4096],
	["more than the context length (n_keep: 5000>= n_ctx: 4096)", true, 4096],
	[TOO_LARGE, true, 4000],
	["Request Entity Too Large", true, 0],
	["Rate limit reached on tokens per minute (TPM): Limit 8000, Used 7000, Requested 3000", false, 0],
	["lost the context", false, 0],
	[
		"killed by the OS, likely due to insufficient memory. Try a smaller model, or close other programs",
		false,
		0,
	],
])("%s: too long %s, window %i", (message, isTooLong, window) => {
	expect([isContextOverflowError(message), windowNamedIn(message)]).toEqual([isTooLong, window]);
});

test.each([
	["an hour of talk", "We need new chairs. ".repeat(2500), 2051, 4102],
	["an hour of talk in Japanese", "机を買う。".repeat(3000), 2051, 4102],
	["all that well packs", "We need new chairs. ".repeat(2500), 9000, 0],
	["a picture of signs", "=".repeat(40_000), 1200, 0],
	["a short text", "We need new chairs. ".repeat(300), 1001, 0],
	["what it knew already isn't counted", "We need new chairs. ".repeat(2500), 600, 0],
	["nothing is told", "We need new chairs. ".repeat(2500), 0, 0],
])("whether a server has left out the beginning: %s", (_case, sent, readTokens, window) => {
	expect(windowNamedIn(refusalOfCut(sent, readTokens) ?? "")).toBe(window);
});
