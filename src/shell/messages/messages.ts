/*
 * Sorts what pages send into requests and plain messages. A request goes to the one handler of its
 * channel and is answered under its id with a reply or a failure; a plain message goes to the
 * channel's listeners and gets no answer. Errors of listeners end in onFault, those of handlers go
 * back to the page.
 */
import type { Remover, RequestHandler, ShellMessages, ShellPage } from "#types/shell.ts";
import type { MainMessage, PageRequest } from "#utils/ipc/wire.ts";
import { Listeners } from "#utils/lib/listeners.ts";

type Listener = (page: ShellPage, ...args: never[]) => void;

/** Hands what pages send to whoever registered for the channel. */
export class Messages implements ShellMessages {
	private readonly handlers = new Map<string, RequestHandler>();
	private readonly listeners = new Listeners<string, Listener>();

	constructor(private readonly onFault: (error: unknown) => void) {}

	handle(channel: string, handler: RequestHandler): Remover {
		if (this.handlers.has(channel)) throw new Error(`"${channel}" already has a handler`);
		this.handlers.set(channel, handler);
		return () => {
			// A remover called late must not take away a handler that was registered since.
			if (this.handlers.get(channel) === handler) this.handlers.delete(channel);
		};
	}

	on(channel: string, listener: Listener): Remover {
		return this.listeners.add(channel, listener);
	}

	receive(page: ShellPage, message: PageRequest, reply: (answer: MainMessage) => void): void {
		if (message[0] === "request") {
			const [, id, channel, args] = message;
			void this._answer(page, id, channel, args, reply);
			return;
		}
		const [, channel, args] = message;
		for (const call of this.listeners.of(channel)) {
			// Caught one by one, so that a listener that throws doesn't keep the message from the
			// next.
			try {
				call(page, ...(args as never[]));
			} catch (error) {
				this.onFault(error);
			}
		}
	}

	private async _answer(
		page: ShellPage,
		id: number,
		channel: string,
		args: unknown[],
		reply: (answer: MainMessage) => void,
	): Promise<void> {
		try {
			const handler = this.handlers.get(channel);
			if (!handler) throw new Error(`No handler registered for "${channel}"`);
			// If reply itself throws here, the page is sent a failure instead.
			reply(["reply", id, await handler(page, ...(args as never[]))]);
		} catch (error) {
			// Only text counts as a code; a number is left out.
			const code = error instanceof Error && "code" in error ? error.code : undefined;
			const message = error instanceof Error ? error.message : String(error);
			reply(typeof code === "string" ? ["failure", id, message, code] : ["failure", id, message]);
		}
	}
}
