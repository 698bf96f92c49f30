import { type FetchAnswer, SHELL_CHANNELS } from "#utils/ipc/wire.ts";
import type { PageTransport } from "./pageTransport.ts";

/** Answers that carry nothing, for which a body would be an error. */
const EMPTY_STATUS = new Set([204, 205, 304]);

/**
 * What the page asks of other places leaves through the main process: servers that people run themselves know nothing
 * of our pages' origin. Its own files the page still fetches itself.
 */
export function routeFetch(transport: Pick<PageTransport, "request" | "send">): void {
	const ownFetch = window.fetch.bind(window);
	/** Requests whose answer hasn't ended yet. */
	const running = new Set<string>();
	const giveUp = (id: string) => transport.send(SHELL_CHANNELS.fetchAbort, [id]);
	addEventListener("pagehide", () => {
		for (const id of running) giveUp(id);
	});

	window.fetch = async (input, init) => {
		const request = new Request(input, init);
		const { signal } = request;
		if (!/^https?:/.test(request.url) || new URL(request.url).origin === location.origin)
			return ownFetch(request);
		const bytes = new Uint8Array(await request.arrayBuffer());
		signal.throwIfAborted(); // from here to the request nothing waits, so that no abort gets lost
		const id = crypto.randomUUID();
		running.add(id);
		const body = new ReadableStream<Uint8Array>(
			{
				start: (controller) => {
					signal.addEventListener("abort", () => {
						if (!running.delete(id)) return;
						giveUp(id);
						controller.error(signal.reason);
					});
				},
				pull: async (controller) => {
					const asked = transport.request(SHELL_CHANNELS.fetchNext, [id]) as Promise<Uint8Array | undefined>;
					const bytes = await asked.catch((error: unknown) => {
						running.delete(id);
						throw new TypeError((error as Error).message);
					});
					if (!running.has(id)) return; // given up meanwhile
					if (bytes) return controller.enqueue(bytes);
					running.delete(id);
					controller.close();
				},
				cancel: () => {
					if (running.delete(id)) giveUp(id);
				},
			},
			{ highWaterMark: 0 },
		);

		const message = {
			url: request.url,
			method: request.method,
			headers: [...request.headers],
			...(bytes.length > 0 && { body: bytes }),
		};
		const isAborted = new Promise<never>((_, reject) => {
			signal.addEventListener("abort", () => reject(signal.reason as Error));
		});
		try {
			const asked = transport.request(SHELL_CHANNELS.fetch, [id, message]) as Promise<FetchAnswer>;
			const { url, hasBody, ...answer } = await Promise.race([asked, isAborted]);
			const isEmpty = !hasBody || EMPTY_STATUS.has(answer.status);
			if (isEmpty) running.delete(id);
			const response = new Response(isEmpty ? null : body, answer);
			Object.defineProperty(response, "url", { value: url });
			return withAbortReason(response, signal);
		} catch (error) {
			running.delete(id);
			if (signal.aborted) throw signal.reason;
			throw new TypeError((error as Error).message, { cause: error }); // as the browser's own would
		}
	};
}

/** The browser tells a body that it didn't fetch itself has "failed", also where the page gave it up. */
function withAbortReason(response: Response, signal: AbortSignal): Response {
	for (const name of ["arrayBuffer", "blob", "json", "text"] as const) {
		const read = response[name].bind(response) as () => Promise<unknown>;
		const value = () =>
			read().catch((error: unknown) => {
				throw signal.aborted ? signal.reason : error;
			});
		Object.defineProperty(response, name, { value });
	}
	return response;
}
