import type { ShellPage } from "#types/shell.ts";
import {
	FETCH_PIECE_EVENT,
	type FetchAnswer,
	type FetchPiece,
	type FetchRequest,
	SHELL_CHANNELS,
} from "#utils/ipc/wire.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Messages } from "./messages.ts";
import { proxyFetch, reasonOf } from "./proxyFetch.ts";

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
				const response = await proxyFetch(request.url, { ...request, signal: controller.signal });
				const { status, statusText, url, body } = response;
				// In the next turn: the page learns first that there is something to listen for.
				if (body) setImmediate(() => void pass(page, id, body).finally(end));
				else end();
				return { status, statusText, url, headers: [...response.headers], hasBody: body !== null };
			} catch (error) {
				end();
				throw error;
			}
		},
	);
}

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
