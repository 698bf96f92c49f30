import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

type Commands = ProtocolMapping.Commands;
/** What the browser can be asked. */
export type Method = keyof Commands;
/** Some members may follow as `lastMember`. */
export type Params<M extends Method> = Commands[M]["paramsType"] extends [(infer P)?] ? Partial<P> : never;
export type Result<M extends Method> = Commands[M]["returnType"];
/** What it reports. */
export type ProtocolEvent = keyof ProtocolMapping.Events;
export type ProtocolListeners = { [E in ProtocolEvent]?: (...event: ProtocolMapping.Events[E]) => void };

/** Longer than a busy computer takes: what fails here isn't asked again. */
const CALL_LIMIT_MS = 60_000;

/** The browser's own answer, unlike a crash or a time limit. */
export class Refusal extends Error {}

interface PendingCall {
	method: string;
	session: string | undefined;
	timer: NodeJS.Timeout;
	resolve(result: unknown): void;
	reject(error: Error): void;
}
interface Incoming {
	id?: number;
	method?: string;
	params?: unknown;
	sessionId?: string;
	result?: unknown;
	error?: { message: string; data?: string };
}
export interface CallOptions {
	session?: string;
	limitMs?: number;
	/** The last member of the parameters, written already. As bytes, several calls can share it. */
	lastMember?: string | Buffer;
}
/** `session` is empty for the browser's own events. */
export type ProtocolListener = (method: ProtocolEvent, params: never, session: string) => void;

/** Speaks the browser's debugging protocol over its two extra streams: JSON texts that end with a zero byte. */
export class PipeClient {
	readonly closed: Promise<void>;
	private lastId = 0;
	private isOpen = true;
	private readonly calls = new Map<number, PendingCall>();

	constructor(
		private readonly toBrowser: Writable,
		fromBrowser: Readable,
		private readonly onEvent: ProtocolListener,
	) {
		let parts: Buffer[] = [];
		fromBrowser.on("data", (data: Buffer) => {
			let start = 0;
			for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
				parts.push(data.subarray(start, end));
				const text = Buffer.concat(parts).toString();
				parts = [];
				start = end + 1;
				this._receive(JSON.parse(text) as Incoming);
			}
			if (start < data.length) parts.push(data.subarray(start));
		});
		this.closed = new Promise((resolve) => {
			const close = () => {
				if (!this.isOpen) return;
				this.isOpen = false;
				this.abandon(() => true, "the browser has ended");
				resolve();
			};
			for (const stream of [fromBrowser, toBrowser]) stream.on("error", close).on("close", close);
		});
	}

	/** Every call ends, at the latest after a time limit. */
	call<M extends Method>(method: M, params?: Params<M>, options: CallOptions = {}): Promise<Result<M>> {
		if (!this.isOpen) return Promise.reject(new Error(`${method}: the browser has ended`));
		const id = ++this.lastId;
		return new Promise((resolve, reject) => {
			const { session, limitMs = CALL_LIMIT_MS, lastMember } = options;
			const timer = setTimeout(() => {
				this.calls.delete(id);
				reject(new Error(`${method}: no answer within ${limitMs / 1000} s`));
			}, limitMs);
			timer.unref();
			this.calls.set(id, { method, session, timer, resolve: resolve as (result: unknown) => void, reject });
			const text = JSON.stringify({ id, method, sessionId: session, params: params ?? {} });
			if (!lastMember) return void this.toBrowser.write(`${text}\0`);
			const head = `${text.slice(0, -2)},`;
			if (typeof lastMember === "string") return void this.toBrowser.write(`${head}${lastMember}}}\0`);
			this.toBrowser.cork();
			for (const part of [head, lastMember, "}}\0"]) this.toBrowser.write(part);
			this.toBrowser.uncork();
		});
	}

	/** Ends the calls that will never be answered. */
	abandon(isLost: (session: string | undefined) => boolean, reason: string): void {
		for (const [id, call] of this.calls) {
			if (!isLost(call.session)) continue;
			this.calls.delete(id);
			clearTimeout(call.timer);
			call.reject(new Error(`${call.method}: ${reason}`));
		}
	}

	private _receive(incoming: Incoming): void {
		if (incoming.id === undefined) {
			this.onEvent(incoming.method as ProtocolEvent, incoming.params as never, incoming.sessionId ?? "");
			return;
		}
		const call = this.calls.get(incoming.id);
		if (!call) return; // answered after its time limit
		this.calls.delete(incoming.id);
		clearTimeout(call.timer);
		if (incoming.error) {
			const { message, data = "" } = incoming.error;
			call.reject(new Refusal(`${call.method}: ${message} ${data}`.trimEnd()));
		} else {
			call.resolve(incoming.result);
		}
	}
}
