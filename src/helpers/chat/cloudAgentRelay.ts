import { findCloudRefusal } from "#helpers/account/cloudRequest.ts";
import type { CloudCall } from "#helpers/reasoning/cloudReason.ts";
import type { AgentMessage, AgentStepOptions, AgentStreamChunk, WebSearchHit } from "#types/chat.ts";
import type { Result } from "#types/result.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type Cloud = Omit<CloudCall, "task">;

/** An answer of the cloud that isn't one to the question; nothing is broken here. */
export class CloudRefusal extends Error {
	constructor(
		message: string,
		readonly code?: "AUTH_EXPIRED" | "SERVER_ERROR",
	) {
		super(message);
	}
}
export const signedOut = new CloudRefusal("Not authenticated");

/** What the cloud's agent says in one step, line by line as it comes. */
export async function* askCloudAgent(
	messages: readonly AgentMessage[],
	{ systemPrompt, tools }: Partial<AgentStepOptions>,
	cloud: Cloud,
	signal: AbortSignal,
): AsyncGenerator<AgentStreamChunk> {
	if (!cloud.getApiUrl()) throw new Error("Corvalen API URL not configured");
	const { sessionId, version: appVersion } = cloud;
	const question = { messages, systemPrompt, tools, sessionId, clientType: "desktop", appVersion };
	const reply = await post("stream", question, cloud, signal);
	if (!reply.ok) throw new CloudRefusal(await refusalOf(reply), findCloudRefusal(reply)?.code);
	if (reply.body) yield* readJsonLines<AgentStreamChunk>(reply.body);
}

const DISABLED = { success: false, error: "Web search agent is disabled." } as const;

export async function searchWeb(
	query: string,
	numResults: number,
	cloud: Cloud,
): Promise<Result<{ results?: WebSearchHit[] }>> {
	if (!cloud.getApiUrl()) return DISABLED;
	try {
		cloud.log.debug("Agent web search request", { length: query.length, numResults }, "cloud-api");
		const reply = await post("web-search", { query, numResults }, cloud);
		const refusal = findCloudRefusal(reply);
		if (refusal) return refusal;
		if (!reply.ok) return { success: false, error: await refusalOf(reply) };
		return { success: true, ...((await reply.json()) as { results?: WebSearchHit[] }) };
	} catch (error) {
		const message = errorMessage(error);
		cloud.log.error("Agent web search error:", message, "cloud-api");
		return message.includes("not configured") ? DISABLED : { success: false, error: message };
	}
}

async function post(path: string, body: object, cloud: Cloud, signal?: AbortSignal): Promise<Response> {
	const token = cloud.getToken();
	if (!token) throw signedOut;
	return cloud.fetch(`${cloud.getApiUrl()}/api/agent/${path}`, {
		method: "POST",
		headers: { "Content-Type": "application/json", Authorization: `Bearer ${token}` },
		body: JSON.stringify(body),
		signal,
	});
}

async function refusalOf(reply: Response): Promise<string> {
	const { error } = ((await reply.json().catch(() => null)) ?? {}) as { error?: unknown };
	return typeof error === "string" && error ? error : `API error: ${reply.status}`;
}

/** A line that isn't JSON is skipped. */
async function* readJsonLines<T>(body: ReadableStream<Uint8Array>): AsyncGenerator<T> {
	const decoder = new TextDecoder();
	let rest = "";
	for await (const bytes of body) {
		const lines = (rest + decoder.decode(bytes, { stream: true })).split("\n");
		rest = lines.pop() ?? "";
		for (const line of lines) yield* parseLine<T>(line);
	}
	yield* parseLine<T>(rest + decoder.decode());
}
function parseLine<T>(line: string): T[] {
	try {
		return [JSON.parse(line) as T];
	} catch {
		return []; // blank, or cut off
	}
}
