/*
 * Starts a local HTTP server that answers like several kinds of language model services, with a
 * stream of events whose content a test decides. The end of a request's path picks the wire
 * format, and the path's first part tells the host it was meant for. Each question is recorded in
 * `asked` and then passes the language rules and the check of returned thoughts; only if both let
 * it through is the test's `answer` called. The resulting step becomes a list of events, which is
 * sent whole, cut short, left hanging or replaced by an error.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { text as textOf } from "node:stream/consumers";
import { languageRefusal } from "./services/languageRules.ts";

interface Call {
	name: string;
	/** A text goes out as it is, also when it is no JSON. */
	args: object | string;
}
/** What a model does when it is asked once. */
export interface StreamedStep {
	/**
	 * Each entry goes out as an event of its own, so a test decides where the text is split.
	 */
	text?: string[];
	calls?: Call[];
	/**
	 * Counts only together with `error`; a step without one is answered with 200.
	 */
	status?: number;
	/**
	 * Being set is enough, even to an empty text: the answer is then a JSON failure, whatever else
	 * the step holds.
	 */
	error?: string;
	/** Seconds before the next try. */
	retryAfter?: number;
	/** It had more to say than it may at once. Only `chat/completions` tells. */
	isCut?: boolean;
	/** What it says that it has read, where it is asked for that. */
	readTokens?: number;
	/** The service lets it say no more. */
	isFiltered?: boolean;
	/** In place of an answer, in a form of the server's own. */
	sends?: object;
	/** In place of a stream. */
	whole?: object;
	/** After the text, until the client gives up. */
	hangs?: boolean;
	/** The answer ends in its middle, as if that were all. */
	breaksOff?: boolean;
	/** The server ends in its middle. */
	crashes?: boolean;
}
/** One question, in whatever form its server speaks. */
export interface AskedStream {
	host: string;
	path: string;
	headers: Record<string, string | string[] | undefined>;
	body: Record<string, unknown>;
	/** Names of the tools on offer. */
	tools: string[];
	/** Everything but the tools, as JSON text. */
	heard: string;
	/**
	 * Final only once the connection has closed. It also becomes true after `crashes`, since the
	 * reply is then destroyed before it has finished.
	 */
	hasBeenLeft: boolean;
}

const argsText = ({ args }: Call) => (typeof args === "string" ? args : JSON.stringify(args));
interface Wire {
	/**
	 * Tested against the path without host and query, so it may rely on the path's very end.
	 */
	ending: RegExp;
	events(step: Required<Pick<StreamedStep, "text" | "calls" | "isCut" | "isFiltered">>, id: string): object[];
	/**
	 * Raw text after the last event. Formats without it simply end the stream.
	 */
	end?: string;
}
const WIRES: Wire[] = [
	{
		ending: /\/chat\/completions$/,
		events: ({ text, calls, isCut, isFiltered }, id) => {
			// A filter outranks calls, and calls outrank a plain stop. `isCut` outranks all three
			// in the last chunk.
			const ending = isFiltered ? "content_filter" : calls.length > 0 ? "tool_calls" : "stop";
			const chunk = (delta: object, finish_reason: string | null = null) => {
				return { id, object: "chat.completion.chunk", choices: [{ index: 0, delta, finish_reason }] };
			};
			return [
				...text.map((content) => chunk({ role: "assistant", content })),
				...calls.map((call, index) => {
					const asked = { name: call.name, arguments: argsText(call) };
					return chunk({ tool_calls: [{ index, id: `${id}_${index}`, type: "function", function: asked }] });
				}),
				chunk({}, isCut ? "length" : ending),
			];
		},
		end: "data: [DONE]\n\n",
	},
	{
		ending: /\/responses$/,
		events: ({ text, calls }, id) => {
			const message = { type: "message", id: `msg_${id}` };
			return [
				{ type: "response.created", response: { id, created_at: 1, model: "m" } },
				{ type: "response.output_item.added", output_index: 0, item: message },
				...text.map((delta) => ({ type: "response.output_text.delta", item_id: message.id, delta })),
				{ type: "response.output_item.done", output_index: 0, item: message },
				...calls.flatMap((call, index) => {
					// The item and the call have separate ids: the first call in the answer to the
					// second question is `fc_call2_0` as an item and `call2_0` as a call.
					const about = { type: "function_call", id: `fc_${id}_${index}`, call_id: `${id}_${index}` };
					const item = { ...about, name: call.name, arguments: argsText(call), status: "completed" };
					// Place 0 belongs to the message, which is sent even without text, so calls
					// begin at 1.
					const output_index = index + 1;
					return [
						{ type: "response.output_item.added", output_index, item: { ...item, arguments: "" } },
						{ type: "response.output_item.done", output_index, item },
					];
				}),
				{ type: "response.completed", response: { usage: { input_tokens: 1, output_tokens: 1 } } },
			];
		},
	},
	{
		ending: /\/messages$/,
		events: ({ text, calls }, id) => {
			const usage = { input_tokens: 1, output_tokens: 1 };
			// Deltas count only between the start and the stop of their block, and all of them
			// carry its index. The thought is block 0, the text block 1, and calls follow from 2.
			const block = (index: number, content_block: object, deltas: object[]) => [
				{ type: "content_block_start", index, content_block },
				...deltas.map((delta) => ({ type: "content_block_delta", index, delta })),
				{ type: "content_block_stop", index },
			];
			// The signature is built from the answer's id, so it equals the key under which the
			// server keeps what stood before this thought.
			const thought = [
				{ type: "thinking_delta", thinking: "Hm." },
				{ type: "signature_delta", signature: `signature-${id}` },
			];
			const started = { id, type: "message", role: "assistant", model: "m", content: [], usage };
			return [
				{ type: "message_start", message: started },
				...block(0, { type: "thinking", thinking: "", signature: "" }, thought),
				...block(
					1,
					{ type: "text", text: "" },
					text.map((part) => ({ type: "text_delta", text: part })),
				),
				...calls.flatMap((call, index) =>
					block(index + 2, { type: "tool_use", id: `${id}_${index}`, name: call.name, input: {} }, [
						{ type: "input_json_delta", partial_json: argsText(call) },
					]),
				),
				{ type: "message_delta", delta: { stop_reason: calls.length > 0 ? "tool_use" : "end_turn" }, usage },
				{ type: "message_stop" },
			];
		},
	},
	{
		ending: /:streamGenerateContent$/,
		events: ({ text, calls }, id) => {
			// Here arguments go out as they are in the step, not as JSON text as in the other
			// formats.
			const signed = calls.map(({ name, args }) => {
				return { functionCall: { name, args }, thoughtSignature: `signature-${id}` };
			});
			const candidates = [...text.map((part) => ({ text: part })), ...signed].map((part) => {
				return { candidates: [{ content: { role: "model", parts: [part] } }] };
			});
			return [...candidates, { candidates: [{ content: { parts: [] }, finishReason: "STOP" }] }];
		},
	},
];

interface ClaudeBody {
	model?: string;
	system?: unknown;
	tools?: unknown;
	thinking?: { type: string };
	messages?: { content: string | { type: string; signature?: string }[] }[];
}
/**
 * Without a place this is the whole conversation, otherwise all that stands before that part. If a
 * question has one message, its answer becomes `messages[1]`; in the next question `before(body,
 * 1, 0)` gives system, tools, the first message and an empty list, which is the same text as
 * `before(body)` gave the first time. Any change to system, tools or earlier messages makes the
 * two differ.
 */
const before = ({ system, tools, messages = [] }: ClaudeBody, message = messages.length, part = 0) =>
	JSON.stringify([
		system,
		tools,
		messages.slice(0, message),
		messages[message]?.content.slice(0, part) ?? [],
	]);
/**
 * Claude 5.5 takes a thought back only behind all that stood before it (Anthropic's page "Prefix checks on thinking blocks",
 * autumn 2026).
 */
function refuseThoughts(body: ClaudeBody, thoughts: ReadonlyMap<string, string>): StreamedStep | undefined {
	if (!body.model?.endsWith("-5-5") || body.thinking?.type === "disabled") return undefined;
	for (const [message, { content }] of (body.messages ?? []).entries())
		for (const [part, { type, signature = "" }] of typeof content === "string" ? [] : content.entries()) {
			// A signature that is missing or was never given out has no entry, so it is refused
			// like one whose beginning has changed.
			if (type !== "thinking" || thoughts.get(signature) === before(body, message, part)) continue;
			const place = `messages.${message}.content.${part}`;
			const error = `${place}: Invalid signature in thinking block. The block is bound to a different conversation.`;
			return { status: 400, error };
		}
	return undefined;
}

function toolNames({ tools = [] }: { tools?: unknown }): string[] {
	const list = tools as {
		name?: string;
		function?: { name: string };
		functionDeclarations?: { name: string }[];
	}[];
	// One tool may declare several functions in a list, wrap a single one or be the function
	// itself; flattening brings all three to one list of names.
	return list
		.flatMap((tool) => tool.functionDeclarations ?? tool.function ?? tool)
		.map(({ name = "" }) => name);
}

/** Language models of every kind on this machine, which answer in a stream and call tools as a test says. */
export async function startStreamingModels(answer: (asked: AskedStream, count: number) => StreamedStep) {
	const asked: AskedStream[] = [];
	/** By signature: all that stood before it. */
	const thoughts = new Map<string, string>();
	const server = createServer((request, reply) => {
		void textOf(request).then(async (sent) => {
			// A path of `/api.groq.com/openai/v1/chat/completions` gives the host `api.groq.com`
			// and the path `/openai/v1/chat/completions`.
			const [, host = "", ...rest] = (request.url ?? "").split("/");
			const path = `/${rest.join("/")}`.replace(/\?.*/, "");
			const body = JSON.parse(sent || "{}") as Record<string, unknown>;
			const heard = JSON.stringify({ ...body, tools: undefined });
			const one = {
				host,
				path,
				headers: request.headers,
				body,
				tools: toolNames(body),
				heard,
				hasBeenLeft: false,
			};
			// Recorded before anything is decided, so refused questions are counted too and
			// `answer` gets 1 for the first one. Nothing is awaited from here on, so
			// `asked.length` stays this question's number even when several arrive together.
			asked.push(one);
			reply.on("close", () => {
				// The event also comes after a complete reply; only an unfinished one means that
				// the connection was lost.
				one.hasBeenLeft = !reply.writableFinished;
			});
			const refusal = languageRefusal(host + path, body);
			const step: StreamedStep = refusal
				? { status: refusal.status, error: refusal.message }
				: (refuseThoughts(body, thoughts) ?? answer(one, asked.length));
			// Kept for each question, even if its answer holds no thought. The key must match the
			// id given to `wire.events` below.
			thoughts.set(`signature-call${asked.length}`, before(body));
			const { text = [], calls = [], isCut = false, isFiltered = false, status = 200 } = step;
			const { error, sends, whole, hangs, breaksOff, crashes } = step;
			const wire = WIRES.find(({ ending }) => ending.test(path));
			// A path that no format knows gets 404, whatever status the step names.
			if (error !== undefined || !wire) {
				const failure = {
					type: "error",
					error: { type: "api_error", message: error ?? "Not found", code: status },
				};
				if (step.retryAfter) reply.setHeader("Retry-After", step.retryAfter);
				reply.writeHead(wire ? status : 404, { "Content-Type": "application/json" });
				reply.end(JSON.stringify(failure));
				return;
			}
			if (whole) {
				reply.writeHead(200, { "Content-Type": "application/json" }).end(JSON.stringify(whole));
				return;
			}
			reply.writeHead(200, { "Content-Type": "text/event-stream" });
			const answered = wire.events({ text, calls, isCut, isFiltered }, `call${asked.length}`);
			const usage = { choices: [], usage: { prompt_tokens: step.readTokens, completion_tokens: 1 } };
			const events = [...(sends ? [sends] : answered), ...(step.readTokens ? [usage] : [])];
			// Events held back at the end. With the texts "a" and "b" on `chat/completions` there
			// are three events: `hangs` leaves out the one with the finish reason, while
			// `breaksOff` and `crashes` leave out "b" as well.
			const missing = breaksOff || crashes ? 2 : Number(hangs === true);
			for (const event of events.slice(0, events.length - missing)) {
				const { type } = event as { type?: string };
				reply.write(`${type ? `event: ${type}\n` : ""}data: ${JSON.stringify(event)}\n\n`);
			}
			// The connection is destroyed only in the callback of one more write, so that the
			// events before it are handed over first. `breaksOff` ends the reply properly but
			// without the closing mark, and `hangs` does not end it at all.
			if (crashes) reply.write("\n", () => reply.destroy());
			else if (!hangs) reply.end(breaksOff ? "" : wire.end);
		});
	});
	server.listen(0, "127.0.0.1");
	await once(server, "listening");
	const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	return {
		asked,
		url,
		/** Those for any host come here; the first part of their path names it. */
		takeRequestsOf: (page: Window) => {
			const { happyDOM } = page as unknown as {
				happyDOM: { settings: { fetch: { disableSameOriginPolicy: boolean } } };
			};
			happyDOM.settings.fetch.disableSameOriginPolicy = true;
			// The page's own function is kept and bound, since the replacement calls it. Addresses
			// must be strings here, not `Request` objects.
			const ask = page.fetch.bind(page);
			page.fetch = (to, init) => ask((to as string).replace(/^https?:\/\//, `${url}/`), init);
		},
		close: () => {
			// Replies that hang would otherwise keep the server from closing.
			server.closeAllConnections();
			server.close();
		},
	};
}
