import type { ShellPage } from "#types/shell.ts";
import { isSecureEndpoint } from "#utils/app/secureEndpoint.ts";
import {
	FETCH_PIECE_EVENT,
	type FetchAnswer,
	type FetchPiece,
	type FetchRequest,
	SHELL_CHANNELS,
} from "#utils/ipc/wire.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Messages } from "./messages.ts";

const MAX_REDIRECTS = 5;
const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308];

/** Requests of pages to other places leave from here, where no rule of the browser about origins applies. */
export function answerFetches(messages: Messages): void {
	const running = new Map<string, AbortController>();
	messages.on(SHELL_CHANNELS.fetchAbort, (_page, id: string) => running.get(id)?.abort());

	messages.handle(
		SHELL_CHANNELS.fetch,
		async (page, id: string, request: FetchRequest): Promise<FetchAnswer> => {
			const controller = new AbortController();
			running.set(id, controller);
			const stopWatching = page.once("destroyed", () => controller.abort());
			const end = () => {
				stopWatching();
				running.delete(id);
			};
			try {
				const response = await follow(request, controller.signal);
				const { status, statusText, url, body } = response;
				// In the next turn: the page learns first that there is something to listen for.
				if (body) setImmediate(() => void pass(page, id, body).finally(end));
				else end();
				return { status, statusText, url, headers: [...response.headers], hasBody: body !== null };
			} catch (error) {
				end();
				throw reasonOf(error);
			}
		},
	);
}

/** Each address on the way is looked at, and keys stay with the host that they were meant for. */
async function follow(request: FetchRequest, signal: AbortSignal): Promise<Response> {
	let { url, method, body } = request;
	const headers = new Headers(request.headers);
	for (let hop = 0; hop <= MAX_REDIRECTS; hop++) {
		if (!isSecureEndpoint(url))
			throw new Error(
				`${new URL(url).host} can only be reached over HTTPS, since it isn't in your own network.`,
			);
		const response = await fetch(url, { method, headers, body, signal, redirect: "manual" });
		const next = response.headers.get("location");
		if (!next || !REDIRECTS.includes(response.status)) return response;
		await response.body?.cancel();
		const target = new URL(next, url);
		if (target.origin !== new URL(url).origin) for (const name of SECRET_HEADERS) headers.delete(name);
		if (response.status < 307 && method !== "HEAD") {
			method = "GET";
			body = undefined;
			headers.delete("content-type");
		}
		url = target.href;
	}
	throw new Error("Too many redirects");
}
const SECRET_HEADERS = ["authorization", "cookie", "x-api-key", "x-goog-api-key", "api-key"];

async function pass(page: ShellPage, id: string, body: NonNullable<Response["body"]>): Promise<void> {
	const send = (piece: Omit<FetchPiece, "id">) =>
		page.send(FETCH_PIECE_EVENT, { id, ...piece } satisfies FetchPiece);
	try {
		for await (const bytes of body) send({ bytes: bytes as Uint8Array });
		send({ isLast: true });
	} catch (error) {
		send({ error: errorMessage(reasonOf(error)) });
	}
}

/** What failed stands behind Node's "fetch failed". */
function reasonOf(error: unknown): unknown {
	const cause = error instanceof TypeError ? error.cause : undefined;
	if (!(cause instanceof Error)) return error;
	return Object.assign(new Error(cause.message || "fetch failed"), { code: errorCode(cause) });
}
