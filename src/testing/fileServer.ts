import { createServer, type IncomingHttpHeaders, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export interface ServedFile {
	body: Buffer;
	etag?: string;
	/** The connection ends after so many bytes of the answer. */
	cutAfter?: number;
	/** After so many bytes nothing more comes. */
	silentAfter?: number;
	hasNoLength?: boolean;
	/** Sends the whole file, whatever was asked for. */
	ignoresRange?: boolean;
	/** A moment between two pieces of 64 KB. */
	pauseMs?: number;
}
/** What the next request gets: a file, a status with headers, or whatever a test writes itself. */
export type Reply =
	| ServedFile
	| { status: number; headers?: Record<string, string> }
	| ((response: ServerResponse, headers: IncomingHttpHeaders) => void);

export interface FileServer {
	address: string;
	/** The headers of each request. */
	requests: IncomingHttpHeaders[];
	/** Of all bodies. */
	sentBytes: number;
	/** One reply after the other; the last one stays. */
	replies: Reply[];
	close(): void;
}

/** A host of large files on a loopback address, with its faults. */
export async function startFileServer(...replies: Reply[]): Promise<FileServer> {
	const host: FileServer = { address: "", requests: [], sentBytes: 0, replies, close: () => {} };
	const server = createServer((request, response) => {
		host.requests.push(request.headers);
		const reply = host.replies.length > 1 ? host.replies.shift() : host.replies[0];
		if (typeof reply === "function") reply(response, request.headers);
		else if (!reply || "status" in reply) response.writeHead(reply?.status ?? 404, reply?.headers).end();
		else void sendFile(reply, request.headers, response, host);
	});
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	host.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	host.close = () => {
		server.closeAllConnections();
		server.close();
	};
	return host;
}

async function sendFile(
	file: ServedFile,
	headers: IncomingHttpHeaders,
	response: ServerResponse,
	host: FileServer,
): Promise<void> {
	const { body, etag, hasNoLength, ignoresRange, pauseMs = 0 } = file;
	const isOtherVersion = headers["if-range"] !== undefined && headers["if-range"] !== etag;
	const asked = ignoresRange || isOtherVersion ? undefined : /^bytes=(\d+)-$/.exec(headers.range ?? "")?.[1];
	const start = Number(asked ?? 0);
	if (etag) response.setHeader("etag", etag);
	if (asked !== undefined && start >= body.length) {
		response.writeHead(416, { "content-range": `bytes */${body.length}` }).end();
		return;
	}
	if (!hasNoLength) response.setHeader("content-length", body.length - start);
	const range = { "content-range": `bytes ${start}-${body.length - 1}/${body.length}` };
	response.writeHead(asked === undefined ? 200 : 206, asked === undefined ? {} : range);

	const end = Math.min(body.length, start + (file.cutAfter ?? file.silentAfter ?? body.length));
	for (let at = start; at < end && !response.destroyed; at += 65_536) {
		const piece = body.subarray(at, Math.min(end, at + 65_536));
		host.sentBytes += piece.length;
		await new Promise((resolve) => response.write(piece, resolve));
		if (pauseMs > 0) await new Promise((resolve) => setTimeout(resolve, pauseMs));
	}
	if (file.silentAfter !== undefined) return;
	if (file.cutAfter === undefined) response.end();
	else response.destroy();
}
