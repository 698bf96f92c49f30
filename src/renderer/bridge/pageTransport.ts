import { type Base64, encodeMessage, MessageReader } from "#utils/ipc/codec.ts";
import { type MainMessage, type PageMessage, RECEIVE_GLOBAL, SEND_GLOBAL } from "#utils/ipc/wire.ts";
import { Listeners } from "#utils/lib/listeners.ts";
import { learnFilePaths } from "./filePaths.ts";

export interface PageTransport {
	request(channel: string, args: unknown[]): Promise<unknown>;
	send(channel: string, args: unknown[]): void;
	/** The listener gets the event's value, or nothing when it has none. */
	subscribe(channel: string, listener: (...values: unknown[]) => void): () => void;
	/** Who answers what the main process asks. */
	answer(channel: string, answerer: Answerer): () => void;
	/** The screen stands: it hears whatever it ever will, until the function that this answers says that it has gone. */
	listen(): () => void;
	/** The path of a file that the user dropped or chose, else an empty text. */
	pathOf(file: File): string;
	/** Objects that only the main process can look into. */
	objects: Map<string, unknown>;
}
type Answerer = (...args: unknown[]) => unknown;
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
	const postPacket = globals[SEND_GLOBAL] as (packet: string) => void;
	delete globals[SEND_GLOBAL];
	const reader = new MessageReader(base64);
	const requests = new Map<number, PendingRequest>();
	const listeners = new Listeners<string, (...values: unknown[]) => void>();
	const answerers = new Listeners<string, Answerer>();
	/** Channels that the main process doesn't know yet to be heard. Null once it takes all of them for heard. */
	let untold: string[] | null = [];
	let lastRequest = 0;

	const post = (message: PageMessage) => {
		for (const packet of encodeMessage(message, base64)) postPacket(packet);
	};
	const tellChannels = () => {
		if (untold?.length) post(["listens", untold.splice(0)]);
	};
	/** What is heard is told first: events that a request brings about must come before its reply. */
	const send = (message: PageMessage) => {
		tellChannels();
		post(message);
	};
	const listenTo = (channel: string) => {
		if (untold?.push(channel) === 1) queueMicrotask(tellChannels);
	};
	const answer = async (id: number, channel: string, args: unknown[]) => {
		let value: unknown;
		try {
			value = await answerers.of(channel).at(-1)?.(...args);
		} catch (error) {
			reportError(error);
		}
		send(["answer", id, value]);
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
		if (message[0] === "question") return void answer(message[1], message[2], message[3]);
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
		subscribe: (channel, listener) => {
			listenTo(channel);
			return listeners.add(channel, listener);
		},
		answer: (channel, answerer) => {
			listenTo(channel);
			return answerers.add(channel, answerer);
		},
		listen: () => {
			untold = null;
			post(["listens", "all"]);
			return () => {
				untold = [];
				post(["listens", [...listeners.names(), ...answerers.names()]]);
			};
		},
		pathOf: learnFilePaths({ request, objects }),
		objects,
	};
}
