// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { HarnessMessage } from "#utils/chat/harnessBudget.ts";
import type { AgentLoopEvent, AgentToolSpec, ModelStepEvent } from "./agentLoop.ts";
import { runNotesAgentLoop } from "./runNotesAgentLoop.ts";

type Said = string | { name: string; args: unknown; id?: string } | Error;
const tool = (name: string, more: Partial<AgentToolSpec> = {}): AgentToolSpec => ({
	name,
	description: "",
	parameters: { properties: { id: {} } },
	readOnly: true,
	execute: async ({ id }) => ({
		ok: true,
		content: `Result ${String(id)}`,
		display: "Done",
		noteIds: [Number(id)],
	}),
	...more,
});

/** Runs a turn with a model that says what `script` answers for each of its steps. */
async function runLoop(
	script: (step: number, messages: HarnessMessage[]) => Said[],
	more: Partial<Parameters<typeof runNotesAgentLoop>[0]> = {},
) {
	const events: AgentLoopEvent[] = [];
	const steps: { withTools: boolean; messages: HarnessMessage[] }[] = [];
	const result = await runNotesAgentLoop({
		system: "",
		history: [{ role: "user", content: "Why?" }],
		tools: [tool("get_note")],
		contextTokens: 32_768,
		signal: new AbortController().signal,
		async *step({ messages, tools }): AsyncGenerator<ModelStepEvent> {
			steps.push({ withTools: tools !== null, messages });
			for (const said of script(steps.length, messages)) {
				if (said instanceof Error) throw said;
				if (typeof said === "string") yield { type: "text", text: said };
				else yield { type: "tool_call", id: said.id ?? "", name: said.name, args: said.args };
			}
			yield { type: "finish", reason: "stop" };
		},
		onEvent: (event) => events.push(event),
		...more,
	});
	const results = events.flatMap((event) =>
		event.type === "tool_result" ? (event.guard ?? event.display) : [],
	);
	return { ...result, events, results, requests: steps };
}
const get = (id: number) => ({ name: "get_note", args: { id } });

test.each([
	["one a step", 1, 12, 11],
	["three a step", 3, 9, 24],
	["five a step", 5, 6, 25],
])("a model that never stops calling tools must answer: %s", async (_case, calls, requests, results) => {
	const script = (step: number) => Array.from({ length: calls }, (_, index) => get(step * 10 + index));
	const turn = await runLoop(script);
	expect(turn.requests.map(({ withTools }) => withTools)).toEqual([...Array(requests - 1).fill(true), false]);
	expect(turn.results).toHaveLength(results);
	expect(turn.results.filter((said) => said === "call_limit")).toHaveLength(Math.max(0, results - 24));
	expect(turn.stopReason).toBe("done");
});

test("thoughts that begin with the prompt are gone once they end", async () => {
	const turn = await runLoop(() => ["Okay, they ask", " why.\n</think>", "\n\nBecause."]);
	expect(turn.text).toBe("Because.");
});

test("a call that has been answered isn't run again, unless its result has gone or may be old", async () => {
	const long = tool("get_note", {
		execute: async ({ id }) => ({ ok: id !== 9, content: "x".repeat(12_000), display: "Read" }),
	});
	const change = tool("update_note", { readOnly: false });
	const ask = (step: number) =>
		[
			[get(1)],
			[get(1), get(9)],
			[get(9)],
			[get(2)],
			[get(3)],
			[get(1)],
			[{ ...get(1), name: "update_note" }],
			[get(1)],
		][step - 1] ?? ["Done"];
	const { results, events } = await runLoop(ask, {
		contextTokens: 16_384,
		tools: [long, change],
		confirm: async () => true,
	});
	expect(results).toEqual(["Read", "repeat", "Read", "Read", "Read", "Read", "Read", "Done", "Read"]);
	expect(events.find(({ type }) => type === "result_gone")).toMatchObject({ call: get(1) });
});

test("a model that only repeats itself must answer, and calls of the same name are told apart", async () => {
	const turn = await runLoop(() => [{ ...get(1), id: "call_0" }]);
	expect(turn.requests.map(({ withTools }) => withTools)).toEqual([true, true, true, false]);
	const ids = turn.events.flatMap((event) => (event.type === "tool_result" ? event.callId : []));
	expect(new Set(ids).size).toBe(3);
});

test("arguments that are none, unknown tools and failures are answered to the model", async () => {
	const broken = tool("broken", { execute: () => Promise.reject(new Error("Disk full")) });
	const calls = [
		{ ...get(1), args: "[1]" },
		{ ...get(1), args: "{id" },
		{ name: "drop", args: {} },
		{ name: "broken", args: "" },
	];
	const { requests, results } = await runLoop((step) => (step === 1 ? calls : ["Done"]), {
		tools: [tool("get_note"), broken],
	});
	expect(results.toSorted()).toEqual([
		"Disk full",
		"Tool arguments must be a JSON object.",
		"Tool arguments were not valid JSON.",
		"unknown_tool",
	]);
	expect(requests[1]?.messages.slice(2).map(({ content }) => content)).toEqual([
		"Error: Tool arguments must be a JSON object.",
		"Error: Tool arguments were not valid JSON.",
		"Error: unknown tool drop",
		"Error: Disk full",
	]);
});

test("a question that was too long is asked once more in a smaller window", async () => {
	const tooLong = new Error("prompt is too long");
	const { text, events, steps } = await runLoop((step) =>
		step === 1 ? ["Half", get(1), tooLong] : ["Whole"],
	);
	expect([text, steps]).toEqual(["Whole", 1]);
	expect(events).toContainEqual(
		expect.objectContaining({
			type: "retry",
			contextTokens: 19_660,
			calls: [expect.objectContaining(get(1))],
		}),
	);
	const again = await runLoop(() => ["Half", tooLong]);
	expect(again).toMatchObject({ stopReason: "error", text: "Half", error: { message: tooLong.message } });
	const small = new Error("This model's maximum context length is 8192 tokens");
	const late = await runLoop((step) => [[get(1)], [small], ["Whole"]][step - 1] ?? []);
	expect(late.events).toContainEqual(expect.objectContaining({ type: "retry", contextTokens: 8192 }));
	// Nothing is done yet: whoever asks plans the whole question anew.
	expect(await runLoop(() => [small])).toMatchObject({ stopReason: "error", steps: 1 });
	const full = await runLoop(() => ["Never"], { contextTokens: 512 });
	expect(full).toMatchObject({ stopReason: "context_exhausted", steps: 0 });
});

test("an answer whose end never came isn't taken for a whole one, and calls in it aren't run", async () => {
	const turn = await runLoop(() => [], {
		async *step(): AsyncGenerator<ModelStepEvent> {
			yield { type: "text", text: "Half" };
			yield { type: "tool_call", id: "", ...get(1) };
		},
	});
	expect(turn).toMatchObject({ stopReason: "error", text: "Half", results: [] });
});

test("a stop while the user is asked changes nothing, and waits for no slow lookup", async () => {
	const controller = new AbortController();
	let changes = 0;
	const execute = async () => ({ ok: true, content: "", display: `${++changes}` });
	const confirm = async () => {
		controller.abort();
		return true;
	};
	const { signal } = controller;
	const change = tool("create_note", { readOnly: false, execute });
	const asked = await runLoop(() => ["So", { name: "create_note", args: {} }], {
		tools: [change],
		signal,
		confirm,
	});
	expect(asked).toMatchObject({ stopReason: "cancelled", text: "So", results: [] });
	expect(changes).toBe(0);

	const later = new AbortController();
	const slow = tool("get_note", { execute: () => new Promise(() => {}) });
	setTimeout(() => later.abort(), 10);
	expect(await runLoop(() => [get(1)], { tools: [slow], signal: later.signal })).toMatchObject({
		stopReason: "cancelled",
	});
});
