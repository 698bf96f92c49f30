import { expect, test } from "vitest";
import {
	computeInputBudget,
	estimateTokens,
	isContextOverflowError,
	resolveEffectiveContext,
	resolveOutputReserve,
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

test.each([
	["context_length_exceeded", true],
	["request (9000 tokens) exceeds the available context size (8192 tokens)", true],
	["This model's maximum context length is 8192 tokens", true],
	["The input token count (9000) exceeds the maximum number of tokens allowed (8192).", true],
	["Rate limit reached", false],
	["lost the context", false],
	[
		"killed by the OS, likely due to insufficient memory. Try a smaller model, or close other programs",
		false,
	],
])("%s: too long %s", (message, isTooLong) => {
	expect(isContextOverflowError(message)).toBe(isTooLong);
});
