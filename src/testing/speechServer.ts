import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";

export interface SentForm {
	path: string;
	headers: Record<string, string | string[] | undefined>;
	/** Of a multipart form, in their order; the recording as "name (type)". */
	fields: [name: string, value: string][];
	body: Buffer;
}
export interface SpeechAnswer {
	status?: number;
	type?: string;
	/** What it calls itself. */
	server?: string;
	/** Seconds before the next try. */
	retryAfter?: number;
	/** Several ones arrive one after another. */
	body?: string | object | Buffer[];
	/** The line is cut instead of an answer. */
	isCut?: boolean;
}

/** A speech service on this machine: it keeps what it is sent, and answers as a test says. */
export async function startSpeechServer(
	answer: (sent: SentForm, count: number) => SpeechAnswer | Promise<SpeechAnswer>,
	host = "127.0.0.1",
) {
	const heard: SentForm[] = [];
	const server: Server = createServer((request, reply) => {
		void buffer(request).then(async (body) => {
			const { url: path = "", headers } = request;
			const sent = { path, headers, body, fields: readForm(headers["content-type"], body) };
			heard.push(sent);
			const {
				status = 200,
				type = "application/json",
				server: name,
				retryAfter,
				body: said = "",
				isCut,
			} = await answer(sent, heard.length);
			if (isCut) return request.socket.destroy();
			if (name) reply.setHeader("server", name);
			if (retryAfter) reply.setHeader("retry-after", retryAfter);
			reply.writeHead(status, { "content-type": type });
			const text = typeof said === "string" ? said : JSON.stringify(said);
			for (const piece of Array.isArray(said) ? said : [text]) {
				reply.write(piece);
				await new Promise((resolve) => setTimeout(resolve, 5));
			}
			reply.end();
		});
	}).listen(0, host);
	await once(server, "listening");
	const url = `http://${host}:${(server.address() as AddressInfo).port}`;
	const end = () => {
		server.closeAllConnections();
		server.close();
	};
	return { url, heard, end };
}

function readForm(type: string | undefined, body: Buffer): [string, string][] {
	const boundary = /boundary=(.+)$/.exec(type ?? "")?.[1];
	if (!boundary) return [];
	const parts = body.toString("latin1").split(`--${boundary}`).slice(1, -1);
	return parts.map((part) => {
		const [head = "", ...rest] = part.split("\r\n\r\n");
		const [, name = "", file] = /name="([^"]*)"(?:; filename="([^"]*)")?/.exec(head) ?? [];
		const content = rest.join("\r\n\r\n").slice(0, -2);
		if (file === undefined) return [name, Buffer.from(content, "latin1").toString()];
		return [name, `${file} (${/Content-Type: (.+)/.exec(head)?.[1]})`];
	});
}
