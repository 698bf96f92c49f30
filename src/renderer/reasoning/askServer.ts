import { i18n } from "#renderer/app/i18n.ts";
import { isSecureEndpoint } from "#utils/app/secureEndpoint.ts";
import { readErrorText } from "#utils/reasoning/providerWire.ts";
import { logReasoning } from "./reasoningCall.ts";

/** Whoever dictates waits for half a minute, a summary takes its time. */
const DICTATION_LIMIT_MS = 30_000;
const LONG_LIMIT_MS = 300_000;

/** A server has refused, or its answer is none. Asking again would help only where it had trouble of its own. */
export class ServerFailure extends Error {
	constructor(
		message: string,
		readonly status?: number,
	) {
		super(message);
	}
}
export const isWorthRetrying = (error: unknown): boolean => {
	const status = error instanceof ServerFailure ? error.status : undefined;
	return status === undefined || (status >= 500 && status < 600);
};

export interface ServerReply {
	status: number;
	isOk: boolean;
	/** Undefined when the body is no JSON. */
	json: unknown;
	text: string;
}
interface ServerRequest {
	headers?: Record<string, string>;
	body?: object;
	signal: AbortSignal;
}

/** The one way from a window to a language model's server. */
export async function askServer(url: string, { headers, body, signal }: ServerRequest): Promise<ServerReply> {
	if (!isSecureEndpoint(url)) throw new ServerFailure(i18n.t("modelErrors.address.insecure"), 400);
	const post = { method: "POST", headers: { "Content-Type": "application/json", ...headers } };
	const reply = await fetch(url, { ...(body && { ...post, body: JSON.stringify(body) }), signal });
	const text = await reply.text();
	return { status: reply.status, isOk: reply.ok, json: parse(text), text: text || reply.statusText };
}
function parse(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch {
		return undefined;
	}
}

/** Runs requests within one time limit. */
async function withinLimit<T>(isLong: boolean, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
	const limitMs = isLong ? LONG_LIMIT_MS : DICTATION_LIMIT_MS;
	const signal = AbortSignal.timeout(limitMs);
	try {
		return await run(signal);
	} catch (error) {
		if (!signal.aborted) throw error;
		// Each try costs money, and the next one would take as long: 408 isn't tried again.
		throw new ServerFailure(`Request timed out after ${limitMs / 1000}s`, 408);
	}
}

/** What a refused request is reported as. */
const refusalOf = ({ json, text, status }: ServerReply, label: string): ServerFailure => {
	const reason = json === undefined && text.length < 300 ? text : readErrorText(json);
	return new ServerFailure(reason || `${label} API error: ${status}`, status);
};

interface Question {
	url: string;
	headers?: Record<string, string>;
	body: object;
	/** The same without the wish not to think, if the body has that. */
	plainBody?: object;
	/** Whom a refusal is reported of. */
	label: string;
	isLong: boolean;
}
/** Some servers don't know the wish not to think, and some models can't do without: they are asked once more without it. */
export async function askModel({
	url,
	headers,
	body,
	plainBody,
	label,
	isLong,
}: Question): Promise<ServerReply> {
	const reply = await withinLimit(isLong, async (signal) => {
		const first = await askServer(url, { headers, body, signal });
		if (first.status !== 400 || !plainBody) return first;
		logReasoning("REASONING_PARAM_REJECTED", { url });
		return askServer(url, { headers, body: plainBody, signal });
	});
	if (!reply.isOk) throw refusalOf(reply, label);
	return reply;
}
