import type { Agent } from "undici";
import { isPrivateHost, isSecureEndpoint } from "#utils/app/secureEndpoint.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import { rememberRefusal } from "./serverReplies.ts";

const MAX_REDIRECTS = 5;
const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308];
const SECRET_HEADERS = ["authorization", "cookie", "x-api-key", "x-goog-api-key", "api-key"];

interface ProxyFetchInit {
	method?: string;
	headers?: Record<string, string> | [name: string, value: string][];
	body?: string | Uint8Array<ArrayBuffer>;
	signal?: AbortSignal;
}

/**
 * The one way of words and keys to other computers, for pages and the main process alike. Each address on the way is
 * looked at: words go to no host that nobody has named, nor does an answer to them come from there, and keys stay with
 * the one that they were meant for. Five minutes of silence end a request, an hour where a long text is read at home.
 */
export async function proxyFetch(address: string, init: ProxyFetchInit = {}): Promise<Response> {
	let url = address;
	let { method = "GET", body } = init;
	const headers = headersOf(init.headers);
	for (let hop = 0; hop <= MAX_REDIRECTS; hop++) {
		if (!isSecureEndpoint(url))
			throw new Error(
				`${new URL(url).host} can only be reached over HTTPS, since it isn't in your own network.`,
			);
		const request = { method, headers, body, signal: init.signal, redirect: "manual" as const };
		const { protocol, hostname } = new URL(url);
		const isLong = typeof body === "string" && body.length > LONG_TEXT;
		const isSlow = isLong && protocol === "http:" && isPrivateHost(hostname);
		const sent = fetch(url, isSlow ? { ...request, ...(await withPatience()) } : request);
		const response = await sent.catch((error: unknown) => {
			throw reasonOf(error);
		});
		if (response.status >= 400) rememberRefusal(await response.clone().text());
		const next = response.headers.get("location");
		if (!next || !REDIRECTS.includes(response.status)) return response;
		await response.body?.cancel();
		const target = new URL(next, url);
		if (init.body !== undefined && target.hostname !== new URL(url).hostname) {
			throw new Error(
				`${new URL(url).host} sends requests on to ${target.host}, which the settings don't name. Nothing was sent there.`,
			);
		}
		// A server that wants to be asked by HTTPS means the same question.
		const isSame = target.href === `https${new URL(url).href.slice(4)}`;
		if (!isSame && target.origin !== new URL(url).origin)
			for (const name of SECRET_HEADERS) headers.delete(name);
		if (!isSame && response.status < 307 && method !== "HEAD") {
			method = "GET";
			body = undefined;
			headers.delete("content-type");
		}
		url = target.href;
	}
	throw new Error("Too many redirects");
}

/** A model at home may read such a text for a long time before its first word. */
const LONG_TEXT = 10_000;
const HOME_SILENCE_MS = 3_600_000;
let patient: Agent | undefined;
async function withPatience(): Promise<object> {
	const { Agent } = await import("undici"); // takes a moment, which a dictation's few words needn't wait for
	patient ??= new Agent({ headersTimeout: HOME_SILENCE_MS, bodyTimeout: HOME_SILENCE_MS });
	return { dispatcher: patient };
}

/** Node's own complaint quotes the value, and that may be a key. */
function headersOf(headers: ProxyFetchInit["headers"]): Headers {
	try {
		return new Headers(headers);
	} catch {
		throw new Error("A header of this request can't be sent. Is there a line break in the key?");
	}
}

/** What failed stands behind Node's "fetch failed". */
export function reasonOf(error: unknown): unknown {
	let cause = error instanceof TypeError ? error.cause : undefined;
	if (cause instanceof AggregateError) cause = cause.errors[0]; // a name with several addresses, as "localhost" is
	if (!(cause instanceof Error)) return error;
	return Object.assign(new Error(cause.message || "fetch failed"), { code: errorCode(cause) });
}
