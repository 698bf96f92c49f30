// @vitest-environment happy-dom
import type { ModelMessage } from "ai";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { type StreamedStep, startStreamingModels } from "#testing/streamingModels.ts";
import type { AgentMessage, AgentStreamChunk } from "#types/chat.ts";

/**
 * Holds what `streamFromIPC` subscribed last, so that the fake cloud can speak to the stream under
 * test. Until then the empty functions stand in.
 */
const listeners: { chunk(chunk: AgentStreamChunk): void; error(error: object): void; end(): void } = {
	chunk() {},
	error() {},
	end() {},
};
const cloud = vi.fn<(messages: AgentMessage[]) => void>();
await openTestWindow({
	getAnthropicKey: async () => "sk-anthropic",
	getGroqKey: async () => "sk-groq",
	getOpenAIKey: async () => "sk-openai",
	getServerKey: async () => "own",
	onAgentStreamChunk: (listen: typeof listeners.chunk) => {
		listeners.chunk = listen;
		return () => {};
	},
	onAgentStreamError: (listen: typeof listeners.error) => {
		listeners.error = listen;
		return () => {};
	},
	onAgentStreamEnd: (listen: typeof listeners.end) => {
		listeners.end = listen;
		return () => {};
	},
	startAgentStream: cloud,
} as never);
/**
 * Loaded only after the window with the stubs above is open.
 */
const streams = await import("./textStreams.ts");

let steps: StreamedStep[];
/**
 * Every request takes the next step off the list, so a test lists its answers in the order in
 * which they are asked for; past the end a step is empty.
 */
const models = await startStreamingModels(() => steps.shift() ?? {});
models.takeRequestsOf(window);
afterAll(() => models.close());
// Each test counts its own requests from zero. The array is emptied in place, because `models`
// goes on using it.
beforeEach(() => void (models.asked.length = 0));

const messages = [{ role: "user" as const, content: "Time?" }];
async function collect<T>(stream: AsyncIterable<T>): Promise<T[]> {
	const all: T[] = [];
	for await (const one of stream) all.push(one);
	return all;
}
const clock = vi.fn<() => Promise<string>>(async () => "Noon");
const call = { name: "clock", args: {} };

test("a server of one's own answers in pieces, without its thoughts", async () => {
	// The thought is spread over two pieces, so no single piece shows both of its tags.
	steps = [{ text: ["It is ", "<think>Hm", "</think>", "noon."] }];
	const config = { baseUrl: "http://192.168.1.5:9000" };
	const pieces = await collect(streams.processTextStreaming(messages, "m", "custom", config));
	expect(pieces.join("")).toMatch(/^It is\s+noon\.$/);
	expect(models.asked).toMatchObject([
		{ host: "192.168.1.5:9000", headers: { authorization: "Bearer own" } },
	]);
	// This answer begins and never ends, so only the cancelling below can finish it.
	steps = [{ text: ["It"], hangs: true }];
	const hanging = collect(streams.processTextStreaming(messages, "m", "groq"));
	// The custom server's request was the first; the second shows that the hanging one is under
	// way. Cancelling before that would not test a running answer.
	await vi.waitFor(() => expect(models.asked).toHaveLength(2));
	streams.cancelActiveStream();
	// Cancelling and running out of time end in the same error, as the stream looks only at
	// whether its signal was aborted.
	await expect(hanging).rejects.toThrow("Streaming request timed out");
});

test.each([
	["gpt-6-luna", "none"],
	["gpt-6.1-terra", "low"], // else the kit leaves the wish out
])("%s is asked to think as little as the kit lets it", async (model, effort) => {
	steps = [{ text: ["Noon."] }];
	await collect(streams.processTextStreaming(messages, model, "openai", { disableThinking: true }));
	// Compared exactly: any further field beside `effort` would fail here.
	expect(models.asked[0]?.body.reasoning).toEqual({ effort });
});

test("a model's tools run within its stream", async () => {
	// The first answer calls the clock, and the second is given once the tool's result was sent
	// back.
	steps = [{ calls: [call] }, { text: ["Noon."] }];
	const tools = { clock: { description: "", inputSchema: { type: "object" }, execute: clock } };
	const events = await collect(streams.processTextStreamingAI(messages, "m", "groq", {}, tools));
	expect(events).toEqual([
		{ type: "tool_calls", calls: [{ id: "call1_0", name: "clock", arguments: "{}" }] },
		{ type: "tool_result", callId: "call1_0", toolName: "clock", displayText: "Noon" },
		{ type: "content", text: "Noon." },
		{ type: "done", finishReason: "stop" },
	]);
	// A generator runs nothing until it is read, so the refusal shows only when its events are
	// collected.
	await expect(collect(streams.processTextStreamingAI(messages, "m", "azure"))).rejects.toThrow("Agent Mode");
});

test("Claude goes on when it has no tools any more, though its thoughts are bound to them", async () => {
	const tools = { clock: { description: "", inputSchema: { type: "object" }, execute: clock } };
	const claude = ["claude-sonnet-5-5", "anthropic"] as const;
	steps = [{ calls: [call] }, { text: ["Noon."] }, { text: ["Still noon."] }];
	await collect(streams.processTextStreamingAI(messages, ...claude, {}, tools));
	const about = { toolCallId: "call1_0", toolName: "clock" };
	const providerOptions = { anthropic: { signature: "signature-call1" } };
	const thought = { type: "reasoning" as const, text: "Hm.", providerOptions };
	// The conversation as it stands after the tool ran: the signed thought and the call in one
	// message, the result in the next.
	const history: ModelMessage[] = [
		...messages,
		{ role: "assistant", content: [thought, { type: "tool-call", ...about, input: {} }] },
		{ role: "tool", content: [{ type: "tool-result", ...about, output: { type: "text", value: "Noon" } }] },
	];
	expect(await collect(streams.processTextStreaming(history, ...claude))).toEqual(["Still noon."]);
	const hasThoughts = models.asked.map(({ heard }) => heard.includes('"thinking"'));
	// Two streams, four requests. The run with tools sends none at first and then its own thought
	// with the tool's result; the later question goes out with the thought and then once more
	// without it.
	expect(hasThoughts).toEqual([false, true, true, false]);
});

test("the cloud's tools run in the window", async () => {
	cloud.mockImplementation((history) => {
		// A history of one message is the question alone, so the clock is called. With the call
		// and its result appended there are three, and the answer follows.
		if (history.length === 1) listeners.chunk({ type: "tool_call", id: "1", name: "clock", arguments: "{}" });
		else listeners.chunk({ type: "content", text: "Noon." });
		// Every turn needs its end, otherwise the reader waits for another event. All this happens
		// within `startAgentStream`, before anyone takes an event; the queue holds them.
		listeners.end();
	});
	const options = {
		tools: [{ name: "clock", description: "", parameters: {} }],
		// A failing tool doesn't break the stream: its error becomes the result that the model
		// gets, as the last check on `cloud` shows.
		executeToolCall: () => Promise.reject(new Error("Stopped")),
	};
	const events = await collect(streams.processTextStreamingCloud(messages, options));
	expect(events.map(({ type }) => type)).toEqual(["tool_calls", "tool_result", "content", "done"]);
	expect(cloud.mock.lastCall?.[0].at(-1)).toMatchObject({
		content: [{ output: { value: "Error: Stopped" } }],
	});
	// The code has to survive the way from the event to the thrown error, since callers tell
	// failures apart by it.
	cloud.mockImplementation(() => listeners.error({ error: "Signed out", code: "AUTH_EXPIRED" }));
	await expect(collect(streams.streamFromIPC(messages))).rejects.toMatchObject({ code: "AUTH_EXPIRED" });
});
