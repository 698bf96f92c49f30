/*
 * Turns the answers of language models into async generators, over two paths. Models that the
 * window asks itself go through `streamText`: `processTextStreamingAI` gives events and lets the
 * kit run the tools, and `processTextStreaming` narrows that to plain text with a time limit and a
 * way to cancel. The cloud's answers arrive as bridge events, which `streamFromIPC` queues for one
 * turn and `processTextStreamingCloud` repeats turn by turn, running the tools in between. Both
 * tool loops speak in `AgentStreamEvent` and finish with `done`. The one state shared between
 * calls is the abort controller of the latest text stream.
 */
import { jsonSchema, type ModelMessage, stepCountIs, streamText, type ToolSet } from "ai";
import { ENTERPRISE_PROVIDERS, findProvider } from "#config/providers.ts";
import { bridge } from "#renderer/app/bridge.ts";
import type { AgentMessage, AgentStepOptions, AgentStreamChunk } from "#types/chat.ts";
import type { ReasoningConfig } from "#types/reasoning.ts";
import { recordOf, textOf } from "#utils/chat/loose.ts";
import { parseToolArgs, type ToolArgs } from "#utils/chat/toolArgs.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { createAgentModel } from "./agentModel.ts";
import { EventQueue } from "./eventQueue.ts";

interface StreamedCall {
	id: string;
	name: string;
	/** As JSON text. */
	arguments: string;
}
export type AgentStreamEvent =
	| { type: "content"; text: string }
	| { type: "tool_calls"; calls: [StreamedCall] }
	| { type: "tool_result"; callId: string; toolName: string; displayText: string; metadata?: unknown }
	| { type: "done"; finishReason: string };
/** Tools by name, which the stream runs by itself. */
export type RunnableTools = Record<
	string,
	{ description: string; inputSchema: Record<string, unknown>; execute(args: ToolArgs): Promise<unknown> }
>;

/**
 * Counts the turns of the model, not the calls: one turn may call several tools.
 */
const MAX_TOOL_STEPS = 20;
/** Of a whole answer without tools. */
const TEXT_LIMIT_MS = 60_000;

function createModel(
	model: string,
	provider: string,
	{ lanUrl, baseUrl, disableThinking = false }: ReasoningConfig,
) {
	const { wire = "local" } = findProvider(provider)?.text ?? {};
	// A LAN address wins over whatever the provider is. Without one, a provider that isn't found
	// or has no text wire counts as "local", and one with a wire such as "openai" takes the route
	// "provider".
	const route = lanUrl?.trim() ? "lan" : wire === "local" ? wire : "provider";
	return createAgentModel({ route, provider, model, lanUrl, baseUrl, disableThinking });
}

/** A model's answer, which may call tools on its way. */
export async function* processTextStreamingAI(
	messages: ModelMessage[],
	model: string,
	provider: string,
	config: ReasoningConfig = {},
	tools: RunnableTools = {},
	abortSignal?: AbortSignal,
): AsyncGenerator<AgentStreamEvent> {
	if (ENTERPRISE_PROVIDERS.includes(provider)) {
		throw new Error(
			"Agent Mode is not yet supported with enterprise providers (Bedrock/Azure/Vertex). Switch to Cloud or Local for Agent Mode, or use this provider for text cleanup only.",
		);
	}
	const { answerTokens, ...handle } = await createModel(model, provider, config);
	const runnable = Object.entries(tools).map(([name, { description, inputSchema, execute }]) => {
		return [name, { description, execute, inputSchema: jsonSchema<ToolArgs>(inputSchema) }] as const;
	});
	const hasTools = runnable.length > 0;
	// A handle without a temperature gets none, even if the config wishes for one; otherwise the
	// config's wish goes before the handle's. Without tools a single step is enough, and a failed
	// request isn't repeated.
	const { fullStream } = streamText({
		...handle,
		temperature: handle.temperature === undefined ? undefined : (config.temperature ?? handle.temperature),
		messages,
		...(hasTools && { tools: Object.fromEntries(runnable) as ToolSet }),
		stopWhen: stepCountIs(hasTools ? MAX_TOOL_STEPS : 1),
		maxOutputTokens: config.maxTokens ?? answerTokens,
		maxRetries: 0,
		abortSignal,
		onError() {}, // the stream reports it too
	});
	for await (const part of fullStream) {
		// The kit hands errors over as parts of the stream. Unless they are thrown here, a failed
		// answer would look like one that merely ended.
		if (part.type === "error") throw part.error;
		if (part.type === "text-delta" && part.text) yield { type: "content", text: part.text };
		if (part.type === "tool-call") {
			const { toolCallId: id, toolName: name, input } = part;
			yield { type: "tool_calls", calls: [{ id, name, arguments: JSON.stringify(input) }] };
		}
		if (part.type === "tool-result") {
			const {
				toolCallId: callId,
				toolName,
				output,
			} = part as { toolCallId: string; toolName: string; output: unknown };
			// The output's own text, else that of its `error`, else "Done", so there is something
			// to show even for a tool that returns nothing.
			const displayText = textOf(output) || textOf(recordOf(output).error) || "Done";
			yield { type: "tool_result", callId, toolName, displayText };
		}
		// Comes once, after the last step; the kit reports the end of a single step as another
		// type of part.
		if (part.type === "finish") yield { type: "done", finishReason: part.finishReason };
	}
}

/**
 * Belongs to the newest text stream only.
 */
let streamAbortController: AbortController | null = null;
/** Ends the answer that `processTextStreaming` began last. */
export function cancelActiveStream(): void {
	streamAbortController?.abort();
	streamAbortController = null;
}

/** A model's answer in pieces of text. */
export async function* processTextStreaming(
	messages: ModelMessage[],
	model: string,
	provider: string,
	config: ReasoningConfig = {},
): AsyncGenerator<string> {
	const controller = new AbortController();
	// A second stream takes this place without ending the first, which from then on can't be
	// cancelled from outside and runs until its end or its time limit.
	streamAbortController = controller;
	// The minute starts before the model is created and also runs while the reader is busy with a
	// piece.
	const signal = AbortSignal.any([controller.signal, AbortSignal.timeout(TEXT_LIMIT_MS)]);
	try {
		for await (const event of processTextStreamingAI(messages, model, provider, config, {}, signal)) {
			if (event.type === "content") yield event.text;
		}
	} catch (error) {
		// Once aborted, whatever error comes of it is dropped in favour of the one below.
		if (!signal.aborted) throw error;
	} finally {
		// An older stream that ends late must not clear the controller of a newer one.
		if (streamAbortController === controller) streamAbortController = null;
	}
	// Stands after the loop as well as after an error, because the kit may end an aborted stream
	// quietly. A cut-off answer would then pass for a whole one.
	if (signal.aborted) throw new Error("Streaming request timed out");
}

/** What the maker's cloud streams. Its events carry no id: one at a time in a window. */
export async function* streamFromIPC(
	messages: AgentMessage[],
	options: Partial<AgentStepOptions> = {},
): AsyncGenerator<AgentStreamChunk> {
	// Bridge callbacks put events in at their own pace and the generator takes them out in order.
	// `null` marks the end, an `Error` a failure.
	const events = new EventQueue<AgentStreamChunk | Error | null>();
	// Subscribed before the stream is started, so that its first events aren't missed.
	const subscriptions = [
		bridge.onAgentStreamChunk(events.put),
		bridge.onAgentStreamError(({ error, code }) =>
			events.put(Object.assign(new Error(error), code && { code })),
		),
		bridge.onAgentStreamEnd(() => events.put(null)),
	];
	try {
		bridge.startAgentStream(messages, options);
		while (true) {
			const event = await events.take();
			if (event === null) return;
			if (event instanceof Error) throw event;
			yield event;
		}
	} finally {
		// Runs too when the reader leaves its loop early. Listeners left behind would also hear
		// the next stream, as events don't tell whose they are.
		for (const unsubscribe of subscriptions) unsubscribe();
	}
}

interface CloudStreamOptions extends Partial<AgentStepOptions> {
	/** `data` is for the model. */
	executeToolCall?(
		name: string,
		args: string,
	): Promise<{ data: string; displayText: string; metadata?: unknown }>;
}
/** The same with tools that the window runs, until the model calls none any more. */
export async function* processTextStreamingCloud(
	messages: AgentMessage[],
	{ executeToolCall, ...options }: CloudStreamOptions = {},
): AsyncGenerator<AgentStreamEvent> {
	// A copy, because the tool turns are appended to it and the caller's array is to stay as it
	// was.
	const history = [...messages];
	for (let step = options.tools?.length ? MAX_TOOL_STEPS : 1; step > 0; step--) {
		const calls: StreamedCall[] = [];
		// The turn is read to its end before any tool runs, so the next one starts with the old
		// listeners gone.
		for await (const { type, text, id = "", name = "", arguments: args = "" } of streamFromIPC(
			history,
			options,
		)) {
			if (type === "content" && text) yield { type: "content", text };
			if (type !== "tool_call") continue;
			const call = { id, name, arguments: args };
			calls.push(call);
			yield { type: "tool_calls", calls: [call] };
		}
		if (calls.length === 0 || !executeToolCall) break;
		for (const { id, name, arguments: args } of calls) {
			// An error becomes the tool's result, for example "Error: Stopped", and the model can
			// go on from there. `data` is split off for the model; the rest goes into the event.
			const { data, ...shown } = await executeToolCall(name, args).catch((error: unknown) => {
				const text = `Error: ${errorMessage(error)}`;
				return { data: text, displayText: text };
			});
			yield { type: "tool_result", callId: id, toolName: name, ...shown };
			const about = { toolCallId: id, toolName: name };
			const input = parseToolArgs(args).args;
			const output = { type: "text" as const, value: data };
			// Each call is followed at once by its result under the same id. Two calls of one turn
			// thus add four messages.
			history.push({ role: "assistant", content: [{ type: "tool-call", ...about, input }] });
			history.push({ role: "tool", content: [{ type: "tool-result", ...about, output }] });
		}
	}
	// Reached when the model calls nothing more, when nobody can run its calls, and after the last
	// permitted turn alike.
	yield { type: "done", finishReason: "stop" };
}
