import { Agent } from "node:http";
import { WebSocket } from "ws";
import { SPEECH_SAMPLE_RATE } from "#utils/speech/wav.ts";

const LIMIT_MS = 300_000;
const HEADER_BYTES = 8;

/** The server said nothing: it may have ended, and a fresh one can be asked again. */
export class NoReply extends Error {
	constructor(reason: string) {
		super(`parakeet-ws transcription failed: ${reason}`);
	}
}

/** One piece of speech on a connection of its own. Answers the text, which is empty for silence. */
export async function askParakeet(
	port: number,
	samples: Float32Array,
	signal?: AbortSignal,
): Promise<string> {
	if (signal?.aborted) throw new Error("Transcription cancelled");
	const agent = new Agent(); // what the user says takes no proxy
	const connection = new WebSocket(`ws://127.0.0.1:${port}`, { agent, perMessageDeflate: false });
	let timer: NodeJS.Timeout | undefined;
	let giveUp = () => {};
	try {
		return await new Promise<string>((resolve, reject) => {
			let reply: string | null = null;
			giveUp = () => reject(new Error("Transcription cancelled"));
			signal?.addEventListener("abort", giveUp);
			timer = setTimeout(() => reject(new Error("parakeet-ws transcription timed out")), LIMIT_MS);
			connection.on("open", () => connection.send(toRequest(samples)));
			connection.on("message", (data: Buffer) => {
				reply = (reply ?? "") + data.toString();
				connection.send("Done");
			});
			connection.on("error", ({ message }) => reject(new NoReply(message)));
			connection.on("close", () => {
				if (reply === null) reject(new NoReply("connection closed without a reply"));
				else resolve(readReply(reply));
			});
		});
	} finally {
		clearTimeout(timer);
		signal?.removeEventListener("abort", giveUp);
		connection.close();
	}
}

/** Sample rate and number of bytes, then the samples. */
function toRequest(samples: Float32Array): Uint8Array {
	const request = new Uint8Array(HEADER_BYTES + samples.byteLength);
	const view = new DataView(request.buffer);
	view.setInt32(0, SPEECH_SAMPLE_RATE, true);
	view.setInt32(4, samples.byteLength, true);
	request.set(new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength), HEADER_BYTES);
	return request;
}

/** Older servers send the bare text. */
function readReply(reply: string): string {
	try {
		const parsed: unknown = JSON.parse(reply);
		if (parsed instanceof Object) return "text" in parsed ? String(parsed.text).trim() : "";
	} catch {} // no JSON
	return reply.trim();
}
