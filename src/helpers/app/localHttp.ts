import { timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import type { IncomingMessage, Server, ServerResponse } from "node:http";

/** JSON over HTTP for other programs of the same user. Servers of this kind listen on no other address. */
export const LOCAL_HOST = "127.0.0.1";
const LOOPBACK_ADDRESSES: readonly (string | undefined)[] = [LOCAL_HOST, "::1", "::ffff:127.0.0.1"];
const MAX_REQUEST_BODY_BYTES = 1_048_576;

export const isLocalRequest = (request: IncomingMessage): boolean =>
	LOOPBACK_ADDRESSES.includes(request.socket.remoteAddress);

/** Takes as long for a nearly right key as for a wrong one. */
export function hasKey(request: IncomingMessage, key: string): boolean {
	const [given, expected] = [Buffer.from(request.headers.authorization ?? ""), Buffer.from(`Bearer ${key}`)];
	return given.length === expected.length && timingSafeEqual(given, expected);
}

/** Fails with the code "TOO_LARGE" as soon as it is known, and where letters would be lost. */
export async function readBody(request: IncomingMessage, response: ServerResponse): Promise<string> {
	const pieces: Buffer[] = [];
	let size = 0;
	// A request that is destroyed here would take the answer with it.
	for await (const piece of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
		size += piece.length;
		if (size > MAX_REQUEST_BODY_BYTES) {
			response.shouldKeepAlive = false; // what is left of the body isn't read
			throw Object.assign(new Error("Request body too large"), { code: "TOO_LARGE" });
		}
		pieces.push(piece);
	}
	try {
		return new TextDecoder("utf-8", { fatal: true }).decode(Buffer.concat(pieces));
	} catch {
		throw Object.assign(new Error("Request body is not UTF-8"), { code: "VALIDATION" });
	}
}

export function sendJson(response: ServerResponse, status: number, value: object): void {
	const body = Buffer.from(JSON.stringify(value));
	response
		.writeHead(status, {
			"Content-Type": "application/json; charset=utf-8",
			"Content-Length": body.length,
		})
		.end(body);
}

/** A client that has sent half a request would keep a server open for good. */
export async function closeServer(server: Server): Promise<void> {
	server.close();
	server.closeAllConnections();
	await once(server, "close");
}
