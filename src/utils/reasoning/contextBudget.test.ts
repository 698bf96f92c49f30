import { expect, test } from "vitest";
import { resolveEffectiveContext } from "./contextBudget.ts";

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
