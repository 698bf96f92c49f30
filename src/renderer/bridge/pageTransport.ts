import { type Base64, encodeMessage, MessageReader } from "#utils/ipc/codec.ts";
import { type MainMessage, type PageMessage, RECEIVE_GLOBAL, SEND_GLOBAL } from "#utils/ipc/wire.ts";
import { Listeners } from "#utils/lib/listeners.ts";
import { learnFilePaths } from "./filePaths.ts";

export interface PageTransport {
	request(channel: string, args: unknown[]): Promise<unknown>;
	send(channel: string, args: unknown[]): void;
	/** The listener gets the event's value, or nothing when it has none. */
	subscribe(channel: string, listener: (...values: unknown[]) => void): () => void;
	/** The path of a file that the user dropped or chose, else an empty text. */
	pathOf(file: File): string;
	/** Objects that only the main process can look into. */
	objects: Map<string, unknown>;
}
type PendingRequest = [resolve: (value: unknown) => void, reject: (error: Error) => void];

// The browser has these since version 140, the type library doesn't know them yet.
type BytesWithText = Uint8Array & { toBase64(): string };
const fromBase64 = (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64;
const base64: Base64 = {
	encode: (bytes) => (bytes as BytesWithText).toBase64(),
	decode: (text) => fromBase64.call(Uint8Array, text),
};

/** The page's end of the messages. Must run before any other script: it takes the send function out of the page. */
export function createPageTransport(): PageTransport {
	const globals = globalThis as unknown as Record<string, unknown>;
	const post = globals[SEND_GLOBAL] as (packet: string) => void;
	delete globals[SEND_GLOBAL];
	const reader = new MessageReader(base64);
	const requests = new Map<number, PendingRequest>();
	const listeners = new Listeners<string, (...values: unknown[]) => void>();
	let lastRequest = 0;

	const send = (message: PageMessage) => {
		for (const packet of encodeMessage(message, base64)) post(packet);
	};
	const receive = (message: MainMessage) => {
		if (message[0] === "event") {
			const [, channel, values] = message;
			for (const call of listeners.of(channel)) {
				try {
					call(...values);
				} catch (error) {
					reportError(error); // the other listeners still hear it
				}
			}
			return;
		}
		const [resolve, reject] = requests.get(message[1]) ?? [];
		requests.delete(message[1]);
		if (message[0] === "reply") return resolve?.(message[2]);
		const [, , text, code] = message;
		reject?.(Object.assign(new Error(text), code === undefined ? {} : { code }));
	};

	const objects = new Map<string, unknown>();
	const receivePacket = (packet: string) => {
		const read = reader.read(packet);
		if (read) receive(read.message as MainMessage);
	};
	receivePacket.objects = objects;
	Object.defineProperty(globalThis, RECEIVE_GLOBAL, { value: receivePacket, configurable: true });

	const request = (channel: string, args: unknown[]): Promise<unknown> =>
		new Promise((resolve, reject) => {
			const id = ++lastRequest;
			requests.set(id, [resolve, reject]);
			send(["request", id, channel, args]);
		});
	return {
		request,
		send: (channel, args) => send(["send", channel, args]),
		subscribe: (channel, listener) => listeners.add(channel, listener),
		pathOf: learnFilePaths({ request, objects }),
		objects,
	};
}
