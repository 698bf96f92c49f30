import { randomBytes, timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { findAvailablePort } from "#helpers/app/processes/ports.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { invalid, NO_CONTENT, notFound } from "./cliAnswers.ts";
import type { CliHub, CliRoute } from "./cliRoutes.ts";

const PORT_RANGE_START = 8200;
const PORT_RANGE_END = 8219;
const HOST = "127.0.0.1";
const BRIDGE_FILE_VERSION = 1;
const MAX_REQUEST_BODY_BYTES = 1_048_576;
const LOOPBACK_ADDRESSES: readonly (string | undefined)[] = ["127.0.0.1", "::1", "::ffff:127.0.0.1"];
const scope = "cli-bridge";

/** Where tools on this machine find the port and the key of the running application. */
export const getBridgeFilePath = (): string => join(homedir(), ".orvasi", "cli-bridge.json");

/** Notes, folders and recordings for command-line tools of the same user: JSON over HTTP on this machine alone. */
export class CliBridge {
	private running: { server: Server; token: string } | null = null;
	private readonly bridgeFilePath = getBridgeFilePath();
	private routes: readonly CliRoute[] | undefined;

	constructor(
		private readonly hub: CliHub,
		private readonly log: Pick<Log, "info" | "debug" | "error"> = debugLogger,
	) {}

	async start(): Promise<void> {
		if (this.running) return;
		const port = await findAvailablePort(PORT_RANGE_START, PORT_RANGE_END);
		const token = randomBytes(32).toString("hex");
		const server = createServer((request, response) => void this._handleRequest(request, response, token));
		server.listen(port, HOST);
		await once(server, "listening");
		try {
			mkdirSync(dirname(this.bridgeFilePath), { recursive: true });
			replaceFile(this.bridgeFilePath, JSON.stringify({ version: BRIDGE_FILE_VERSION, port, token }));
		} catch (error) {
			server.close(); // nobody could find it
			throw error;
		}
		this.running = { server, token };
		this.log.info("CLI bridge started", { port }, scope);
	}

	/** The file first: the process may end before the last connection does. */
	async stop(): Promise<void> {
		if (!this.running) return;
		const { server, token } = this.running;
		this.running = null;
		this._removeBridgeFile(token);
		server.close();
		await once(server, "close");
		this.log.info("CLI bridge stopped", undefined, scope);
	}

	/** Another channel's application may have put its own there since. */
	private _removeBridgeFile(token: string): void {
		try {
			if (readFileSync(this.bridgeFilePath, "utf8").includes(token)) rmSync(this.bridgeFilePath);
		} catch (error) {
			if (errorCode(error) !== "ENOENT")
				this.log.debug("CLI bridge file removal failed", errorMessage(error), scope);
		}
	}

	private async _handleRequest(
		request: IncomingMessage,
		response: ServerResponse,
		token: string,
	): Promise<void> {
		const refuse = (status: number, code: string, message: string) =>
			sendJson(response, status, { error: { code, message } });
		try {
			if (!LOOPBACK_ADDRESSES.includes(request.socket.remoteAddress))
				return refuse(403, "forbidden", "Forbidden");
			if (!isSame(request.headers.authorization ?? "", `Bearer ${token}`))
				return refuse(401, "unauthorized", "Unauthorized");
			const { pathname, searchParams: query } = new URL(request.url ?? "/", `http://${HOST}`);
			// Most users have no such tools: what answers them isn't loaded at start.
			this.routes ??= (await import("./cliRoutes.ts")).cliRoutes(this.hub);
			const { route, id } = this._matchRoute(this.routes, request.method, pathname);
			const hasBody = request.method !== "GET" && request.method !== "DELETE";
			const body = hasBody ? await readBody(request, response) : {};
			const answer = route.answer({ id, query, body });
			if (answer === NO_CONTENT) response.writeHead(204).end();
			else sendJson(response, route.status ?? 200, answer);
		} catch (error) {
			const code = errorCode(error);
			const message = errorMessage(error) || "Internal server error";
			if (code === "NOT_FOUND") return refuse(404, "not_found", message);
			if (code === "VALIDATION") return refuse(400, "validation_error", message);
			this.log.error("CLI bridge route error", message, scope);
			refuse(500, "internal_error", message);
		}
	}

	private _matchRoute(
		routes: readonly CliRoute[],
		method: string | undefined,
		pathname: string,
	): { route: CliRoute; id: number } {
		for (const route of routes) {
			if (route.method !== method) continue;
			const [before = "", after] = route.path.split(":id");
			if (after === undefined) {
				if (pathname === before) return { route, id: 0 };
				continue;
			}
			if (!pathname.startsWith(before) || !pathname.endsWith(after)) continue;
			const id = pathname.slice(before.length, pathname.length - after.length);
			if (id.includes("/") || (after && !id)) continue;
			if (/^\d+$/.test(id) && Number(id) > 0) return { route, id: Number(id) };
			throw notFound(`Invalid ${before.includes("notes") ? "note" : "transcription"} id`);
		}
		throw notFound("Not found");
	}
}

/** Takes as long for a nearly right key as for a wrong one. */
function isSame(given: string, expected: string): boolean {
	const [one, other] = [Buffer.from(given), Buffer.from(expected)];
	return one.length === other.length && timingSafeEqual(one, other);
}

async function readBody(request: IncomingMessage, response: ServerResponse): Promise<unknown> {
	const pieces: Buffer[] = [];
	let size = 0;
	// A request that is destroyed here would take the answer with it.
	for await (const piece of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
		size += piece.length;
		if (size > MAX_REQUEST_BODY_BYTES) {
			response.shouldKeepAlive = false; // what is left of the body isn't read
			throw invalid("Request body too large");
		}
		pieces.push(piece);
	}
	if (size === 0) return {};
	try {
		return JSON.parse(Buffer.concat(pieces).toString("utf8")) ?? {};
	} catch {
		throw invalid("Invalid JSON payload");
	}
}

function sendJson(response: ServerResponse, status: number, value: object): void {
	const body = Buffer.from(JSON.stringify(value));
	response
		.writeHead(status, {
			"Content-Type": "application/json; charset=utf-8",
			"Content-Length": body.length,
		})
		.end(body);
}
