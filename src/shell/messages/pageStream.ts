import type { Method, Params, Result } from "#shell/browser/pipeClient.ts";
import { type Base64, encodeMessage, MessageReader } from "#utils/ipc/codec.ts";
import { type MainMessage, type PageMessage, RECEIVE_GLOBAL } from "#utils/ipc/wire.ts";

export type PageCall = <M extends Method>(
	method: M,
	params: Params<M>,
	options?: { lastMember: Packet },
) => Promise<Result<M>>;
/** A piece of a message as the browser's protocol carries it: bytes when it is for several pages. */
export type Packet = string | Buffer;

const base64: Base64 = {
	encode: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64"),
	decode: (text) => Buffer.from(text, "base64"),
};
const RECEIVE = "function(packet) { this(packet) }";
/** Taken out of the page at once: its scripts get no way to listen or to send. */
const TAKE_RECEIVER = `(() => { const receive = globalThis.${RECEIVE_GLOBAL}; delete globalThis.${RECEIVE_GLOBAL}; return receive; })()`;

export function* packetsOf(message: MainMessage): Generator<string> {
	for (const text of encodeMessage(message, base64)) {
		yield `"arguments":[{"value":${JSON.stringify(text)}}]`;
	}
}

/** The messages of one loaded document. Replies, events and questions share one order; a reload begins a new stream. */
export class PageStream {
	private readonly reader = new MessageReader(base64);
	private receiver: string | undefined;
	private waiting: Packet[] | null = [];
	/** Channels that somebody in the page listens to. */
	private channels: Set<string> | "all" = new Set();
	private readonly questions = new Map<number, (answer?: unknown) => void>();
	private lastQuestion = 0;

	constructor(
		private readonly call: PageCall,
		readonly contextId: number,
	) {
		void this._connect();
	}

	private async _connect(): Promise<void> {
		const taken = await this.call("Runtime.evaluate", {
			expression: TAKE_RECEIVER,
			contextId: this.contextId,
		}).catch(() => null); // the page was left before it could hear anything
		this.receiver = taken?.result.objectId;
		for (const packet of this.waiting ?? []) this._post(packet);
		this.waiting = null;
	}

	send(packets: Iterable<Packet>): void {
		for (const packet of packets) {
			if (this.waiting) this.waiting.push(packet);
			else this._post(packet);
		}
	}

	listensTo(channel: string): boolean {
		return this.channels === "all" || this.channels.has(channel);
	}
	listens(channels: string[] | "all"): void {
		if (channels === "all") this.channels = channels;
		else this.channels = new Set([...(this.channels === "all" ? [] : this.channels), ...channels]);
	}
	/** It is being left: what comes from now on is for the next document. */
	leave(): void {
		this.channels = new Set();
	}

	/** Undefined when nobody answers, or not in time. */
	ask(channel: string, args: unknown[], limitMs: number): Promise<unknown> {
		if (!this.listensTo(channel)) return Promise.resolve(undefined);
		const id = ++this.lastQuestion;
		return new Promise((resolve) => {
			const timer = setTimeout(() => this.answered(id), limitMs);
			this.questions.set(id, (answer) => {
				clearTimeout(timer);
				resolve(answer);
			});
			this.send(packetsOf(["question", id, channel, args]));
		});
	}
	answered(id: number, answer?: unknown): void {
		this.questions.get(id)?.(answer);
		this.questions.delete(id);
	}
	/** The document has gone, and answers nothing any more. */
	end(): void {
		for (const id of this.questions.keys()) this.answered(id);
	}

	read(packet: string): PageMessage | null {
		return (this.reader.read(packet)?.message as PageMessage | undefined) ?? null;
	}

	/** A handle on one of the objects that the page has put aside, for what only the debugger can tell. */
	async object(key: string, index: number): Promise<string | undefined> {
		const found = await this.call("Runtime.callFunctionOn", {
			objectId: this.receiver,
			functionDeclaration: "function(key, index) { return this.objects.get(key)[index] }",
			arguments: [{ value: key }, { value: index }],
		});
		return found.result.objectId;
	}

	private _post(packet: Packet): void {
		if (!this.receiver) return; // a page without the bridge hears nothing
		const call = { objectId: this.receiver, functionDeclaration: RECEIVE };
		this.call("Runtime.callFunctionOn", call, { lastMember: packet }).catch(() => {}); // the page has gone meanwhile: nobody is left to hear it
	}
}
