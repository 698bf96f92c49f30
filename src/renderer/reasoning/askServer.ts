import { i18n } from "#renderer/app/i18n.ts";
import { isSecureEndpoint } from "#utils/app/secureEndpoint.ts";
import { readErrorText } from "#utils/reasoning/providerWire.ts";
import { isFormRefused, readRetryAfter, ServerFailure, withinLimit } from "#utils/reasoning/serverFailure.ts";
import { logReasoning } from "./reasoningCall.ts";

export interface ServerReply {
	status: number;
	isOk: boolean;
	/** Undefined when the body is no JSON. */
	json: unknown;
	text: string;
	/** What it asks for with a refusal. */
	pauseMs: number;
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
	const pauseMs = readRetryAfter(reply.headers.get("retry-after"));
	return { status: reply.status, isOk: reply.ok, json: parse(text), text: text || reply.statusText, pauseMs };
}
function parse(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch {
		return undefined;
	}
}

/** What a refused request is reported as. */
const refusalOf = ({ json, text, status, pauseMs }: ServerReply, label: string): ServerFailure => {
	const reason = json === undefined && text.length < 300 ? text : readErrorText(json);
	return new ServerFailure(reason || `${label} API error: ${status}`, status, pauseMs);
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
	/** Calls it off. */
	signal?: AbortSignal;
}
/** Some servers don't know the wish not to think, and some models can't do without: they are asked once more without it. */
export async function askModel(question: Question): Promise<ServerReply> {
	const { url, headers, body, plainBody, label } = question;
	const reply = await withinLimit(question.isLong, question.signal, async (signal) => {
		const first = await askServer(url, { headers, body, signal });
		if (!isFormRefused(first.status) || !plainBody) return first;
		logReasoning("REASONING_PARAM_REJECTED", { url });
		return askServer(url, { headers, body: plainBody, signal });
	});
	if (!reply.isOk) throw refusalOf(reply, label);
	return reply;
}
