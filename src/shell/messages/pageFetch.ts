import { type FetchAnswer, type FetchRequest, SHELL_CHANNELS } from "#utils/ipc/wire.ts";
import type { Messages } from "./messages.ts";
import { proxyFetch, reasonOf } from "./proxyFetch.ts";

/** A page that takes more at once stands still while it reads. */
const MOST_BYTES = 16 * 1024;

/** Requests of pages to other places leave from here, where no rule of the browser about origins applies. */
export function answerFetches(messages: Messages): void {
	const running = new Map<string, { controller: AbortController; body?: UntakenBody }>();
	messages.on(SHELL_CHANNELS.fetchAbort, (_page, id: string) => running.get(id)?.controller.abort());

	messages.handle(
		SHELL_CHANNELS.fetch,
		async (page, id: string, request: FetchRequest): Promise<FetchAnswer> => {
			const controller = new AbortController();
			const { signal } = controller;
			const stopWatching = [
				page.once("destroyed", () => controller.abort()),
				page.once("process-gone", () => controller.abort()),
			];
			const end = () => {
				for (const stop of stopWatching) stop();
				running.delete(id);
			};
			signal.addEventListener("abort", end);
			running.set(id, { controller });
			try {
				const response = await proxyFetch(request.url, { ...request, signal });
				const { status, statusText, url, body } = response;
				if (body) running.set(id, { controller, body: new UntakenBody(body, end) });
				else end();
				return { status, statusText, url, headers: [...response.headers], hasBody: body !== null };
			} catch (error) {
				end();
				throw error;
			}
		},
	);
	messages.handle(SHELL_CHANNELS.fetchNext, (_page, id: string) => running.get(id)?.body?.take());
}

/** What a server has answered and the page hasn't taken yet: a quick model says more than a page can read one by one. */
class UntakenBody {
	private readonly pieces: Uint8Array[] = [];
	private readonly reading: Promise<void>;
	private tell = () => {};

	constructor(
		body: NonNullable<Response["body"]>,
		private readonly onEnd: () => void,
	) {
		this.reading = this._read(body);
		this.reading.catch(() => {}); // whoever takes the rest is told
	}
	private async _read(body: NonNullable<Response["body"]>): Promise<void> {
		for await (const bytes of body) {
			this.pieces.push(bytes as Uint8Array);
			this.tell();
		}
	}

	/** Undefined at the end. */
	async take(): Promise<Uint8Array | undefined> {
		try {
			const more = new Promise<void>((resolve) => {
				this.tell = resolve;
			});
			if (this.pieces.length === 0) await Promise.race([more, this.reading]);
		} catch (error) {
			this.onEnd();
			throw reasonOf(error);
		}
		let size = 0;
		const next = this.pieces.findIndex(({ length }) => (size += length) > MOST_BYTES);
		const taken = this.pieces.splice(0, next < 0 ? this.pieces.length : Math.max(1, next));
		if (taken.length > 0) return Buffer.concat(taken);
		this.onEnd();
	}
}
