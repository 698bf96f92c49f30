import { request } from "node:http";
import { text } from "node:stream/consumers";

interface LocalRequest {
	hostname: string;
	port: number;
	path: string;
	/** Of silence on the line, not of the whole request. */
	idleLimitMs: number;
	/** POST with a body, else GET. */
	method?: string;
	body?: { type: string; bytes: Uint8Array };
	/** Of a server that answers nobody else. */
	key?: string;
	signal?: AbortSignal;
}
interface LocalReply {
	status: number;
	text: string;
}
export class IdleError extends Error {}

/** A request to a server of ours. Each has a connection of its own: a kept one may belong to a server that is gone. */
export const requestLocal = ({
	body,
	key,
	method = body ? "POST" : "GET",
	idleLimitMs,
	...options
}: LocalRequest): Promise<LocalReply> =>
	new Promise((resolve, reject) => {
		const headers = {
			...(body && { "Content-Type": body.type, "Content-Length": body.bytes.length }),
			...(key && { Authorization: `Bearer ${key}` }),
		};
		const sent = request({ ...options, method, headers, agent: false, timeout: idleLimitMs }, (reply) => {
			// The only way to fail here is a server that dies while it answers.
			text(reply).then(
				(read) => resolve({ status: reply.statusCode ?? 0, text: read }),
				() => reject(new Error("socket hang up")),
			);
		});
		sent.on("timeout", () => sent.destroy(new IdleError("no answer")));
		sent.on("error", reject);
		sent.end(body?.bytes);
	});
