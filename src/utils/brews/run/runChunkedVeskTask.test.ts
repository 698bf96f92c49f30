import { expect, test } from "vitest";
import { planReduceRounds } from "./planReduceRounds.ts";
import { runChunkedVeskTask } from "./runChunkedVeskTask.ts";

/** Lets a model answer with these, and notes everything that happens. */
async function run(answers: (string | undefined)[], chunkCount: number, change: object = {}) {
	const events: unknown[] = [];
	const result = await runChunkedVeskTask({
		chunks: Array.from({ length: chunkCount }, (_, at) => `chunk ${at + 1}`),
		systemPrompt: "map",
		reduceSystemPrompt: "join",
		inputBudgetTokens: 3000,
		callModel: async (text, prompt) => {
			events.push(`${prompt}: ${text}`);
			return answers.shift();
		},
		onProgress: (current, total) => events.push([current, total]),
		sleep: async (ms) => events.push(ms),
		...change,
	});
	return { result, events };
}

test("parts are worked on and joined one after the other", async () => {
	const { result, events } = await run(["one", undefined, "all"], 2);
	expect(result).toEqual({ ok: true, text: "all" });
	const joined = "join: ## Partial 1\none\n\n## Partial 2\n";
	expect(events).toEqual([[1, 2], "map: chunk 1", 750, [2, 2], "map: chunk 2", 750, joined]);
});

test("eight parts take three calls to join", async () => {
	const partial = "x".repeat(2240);
	const { result, events } = await run(
		[...Array(8).fill(partial), "y".repeat(3840), "z".repeat(4480), "all"],
		8,
	);
	expect(result).toEqual({ ok: true, text: "all" });
	expect(events.filter((event) => event === 750)).toHaveLength(10);
});

test.each([
	["nothing", [], 0, {}, { ok: true, text: "" }, 0],
	["one part", ["one"], 1, {}, { ok: true, text: "one" }, 1],
	[
		"parts of which no two fit together",
		["x".repeat(5000), "y".repeat(5000)],
		2,
		{},
		{ ok: false, reason: "reduce_depth_exceeded" },
		2,
	],
	["a cancelled run", [], 2, { isCancelled: () => true }, { ok: false, reason: "cancelled" }, 0],
])("%s", async (_case, answers, count, change, expected, calls) => {
	const { result, events } = await run(answers, count, change);
	expect(result).toEqual(expected);
	expect(events.filter((event) => /^(map|join)/.test(String(event)))).toHaveLength(calls);
});

test("a run that is cancelled while the model works ends after that call", async () => {
	let calls = 0;
	const callModel = async () => String(++calls);
	const { result } = await run([], 3, { callModel, isCancelled: () => calls === 2 });
	expect([result, calls]).toEqual([{ ok: false, reason: "cancelled" }, 2]);
});

test("a failed call fails the run", async () => {
	await expect(run([], 2, { callModel: () => Promise.reject(new Error("quota")) })).rejects.toThrow("quota");
});

test.each([
	[[700, 700, 700, 700, 700], 3000, 1500, [[[0, 1, 2, 3], [4]], [[0, 1]]]],
	[[3000, 1], 3000, 1500, [[[0], [1]], [[0, 1]]]],
	[[3001, 3001], 3000, 1500, null],
	[[2000, 2000, 2000], 3000, 2000, null],
])("texts of %j tokens in calls of %i", (counts, budget, size, rounds) => {
	const expected = rounds ? { ok: true, rounds } : { ok: false, reason: "reduce_depth_exceeded" };
	expect(planReduceRounds(counts, budget, 3, size)).toEqual(expected);
});
