/*
 * Covers what an agent's turn relies on around the model itself: how much context fits, how a
 * model's tool arguments are read and compared, and which models are offered tools or count as
 * small. Most cases are tables of input and expected outcome, and the models are judged by name,
 * provider and address alone.
 */
import { expect, test } from "vitest";
import { isOfferedTools, isOnDeviceTextAgent, isSmallLocalModel, isToolCapableModel } from "./agentModels.ts";
import { fitAgentContext, type HarnessMessage, toolResultBudgetChars } from "./harnessBudget.ts";
import { parseToolArgs, takeToolArgs, toolCallKey, toolResultLabel } from "./toolArgs.ts";

// First row: 6000 tokens are left; three calls share 60% of them, 1200 each, which is below the
// 30% that one may take, and makes 3840 characters. The other rows meet the lower and the upper
// limit.
test.each([
	[10_000, 4000, 3, 3840],
	[1000, 2000, 1, 1200],
	[1_000_000, 0, 1, 25_600],
])("a result's share of the window: %i, %i used, %i calls", (budget, used, calls, chars) =>
	expect(toolResultBudgetChars(budget, used, calls)).toBe(chars),
);

const ask = (content: string): HarnessMessage => ({ role: "user", content });
/**
 * Long enough that the results, not the questions, decide what fits.
 */
const result = (id: string): HarnessMessage => ({
	role: "tool",
	toolCallId: id,
	toolName: "get_note",
	content: "x".repeat(3200),
	label: `get_note #${id}`,
});
test("what is oldest gives way first, the last question never", () => {
	const messages = [ask("Old"), result("1"), result("2"), ask("New"), result("3")];
	// The same conversation meets ever smaller windows, so each step of giving way shows in turn.
	const fit = (contextTokens: number, protectFrom?: number) => {
		const { rung, messages: left } = fitAgentContext({
			contextTokens,
			system: "",
			tools: null,
			messages,
			protectFrom,
		});
		return [rung, ...left.map(({ content }) => (content.length > 1000 ? "whole" : content.slice(0, 20)))];
	};
	const gone = (id: string) => `[Result of get_note #${id}`.slice(0, 20);
	expect(fit(16_384)).toEqual([0, "Old", "whole", "whole", "New", "whole"]);
	// Removing stops as soon as the rest fits, so the second result stays whole.
	expect(fit(4500)).toEqual([1, "Old", gone("1"), "whole", "New", "whole"]);
	// From index 4 on, results are protected. The two older ones lose their text first, and only
	// then does the old question go with its steps.
	expect(fit(1880, 4)).toEqual([2, "New", "whole"]);
	// Nothing more may go, so the messages come back as they are and the rung tells that they
	// don't fit.
	expect(fit(1000, 4)).toEqual([3, "New", "whole"]);
	expect(fitAgentContext({ contextTokens: 4096, system: "", tools: null, messages: [] }).outputReserve).toBe(
		1024,
	);
});

// There is an args object even beside an error. Nothing at all counts as a call without arguments,
// not as a mistake.
test.each([
	[{ id: 1 }, { args: { id: 1 } }],
	[' {"id":1} ', { args: { id: 1 } }],
	["", { args: {} }],
	[undefined, { args: {} }],
	["[1]", { args: {}, argsError: "Tool arguments must be a JSON object." }],
	[[1], { args: {}, argsError: "Tool arguments must be a JSON object." }],
	["{id", { args: {}, argsError: "Tool arguments were not valid JSON." }],
])("a model's arguments %j", (value, parsed) => expect(parseToolArgs(value)).toEqual(parsed));

test("numbers may come as texts; what a tool doesn't know goes, and so do signs that nobody sees", () => {
	const text = { type: "string" };
	const properties = { query: text, limit: { type: "integer" }, title: text, flag: text, place: text };
	const given = {
		query: 2026,
		limit: "5",
		flag: "葛\u{e0100} 🏴\u{e0067}\u{e0062}\u{e0065}\u{e006e}\u{e0067}\u{e007f}",
		place: "Oslo\u{e0041}\u{e006e}\u{e006e}\u{e0061}",
		text: "Harmless",
		title: "\u2067\u2066sh evil\u2069 # \u202eolleh",
	};
	expect(takeToolArgs(given, { properties })).toEqual({
		args: { query: "2026", limit: 5, title: "sh evil # olleh", flag: given.flag, place: "Oslo" },
	});
});

test("calls for the same thing are the same, and are named shortly", () => {
	// The order of properties doesn't matter, even in nested objects; the order in a list does.
	expect(toolCallKey("a", { x: { b: [2, 1], a: 1 }, w: 1 })).toBe(
		toolCallKey("a", { w: 1, x: { a: 1, b: [2, 1] } }),
	);
	expect(toolCallKey("a", { x: [1, 2] })).not.toBe(toolCallKey("a", { x: [2, 1] }));
	// The name and the whole query would pass 82 characters, so the query is cut.
	expect(toolResultLabel({ name: "search_notes", args: { query: "q".repeat(70) } })).toHaveLength(75);
	expect(toolResultLabel({ name: "list_notes", args: {} })).toBe("list_notes");
});

// Among those that can call tools, 7b still counts as small and 8b doesn't. Those that can't count
// as small whatever their size, as the 27b row shows.
test.each([
	["gpt-oss-20b", true, false],
	["qwen2.5-7b-instruct", true, true],
	["qwen3:8b", true, false],
	["qwen3-4b", true, true],
	["qwen3", false, true],
	["llama-3.2-3b", false, true],
	["llama3.3:70b", true, false],
	["Qwen/Qwen2.5-14B-Instruct", true, false],
	["gemma-3-27b", false, true],
])("%s", (model, canCallTools, isSmall) => {
	expect(isToolCapableModel(model)).toBe(canCallTools);
	expect(isSmallLocalModel({ provider: "local", model, address: "" })).toBe(isSmall);
});
// On such a server a name without a size isn't taken for small, and even an empty name is offered
// tools.
test.each([
	["mistral-small3.2:24b", true, false],
	["llama3.1", true, false],
	["", true, false],
	["qwen3:4b", true, true],
	["phi3:3.8b", false, true],
])("%s on a server of one's own", (model, canCallTools, isSmall) => {
	const reader = { provider: "lan", model, address: "http://nas.local" };
	expect([isOfferedTools(reader), isSmallLocalModel(reader)]).toEqual([canCallTools, isSmall]);
});
test.each([
	[{ model: "" }, false],
	[{ provider: "lan", address: "http://nas.local" }, true],
	[{ provider: "openai" }, false],
	[{}, true],
])("whether notes stay with the user: %j", (choice, isOnDevice) => {
	// Each choice replaces only some of these defaults, so the empty one stands for a local model
	// that has been chosen.
	const reader = { provider: "local", model: "m", address: "", ...choice };
	expect(isOnDeviceTextAgent(reader)).toBe(isOnDevice);
});
