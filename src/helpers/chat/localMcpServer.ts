import { once } from "node:events";
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import {
	closeServer,
	hasKey,
	isLocalRequest,
	LOCAL_HOST,
	readBody,
	sendJson,
} from "#helpers/app/localHttp.ts";
import { isPortAvailable } from "#helpers/app/processes/ports.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { Tool } from "./defineTool.ts";
import { handleRpcFrame, INTERNAL_ERROR, PARSE_ERROR, rpcError } from "./mcpProtocol.ts";
import { buildMcpTools, type McpStore } from "./mcpTools.ts";

const PORT_RANGE_START = 8230;
const PORT_RANGE_END = 8249;
const DISCOVERY_FILE_VERSION = 1;
const scope = "mcp-server";

/** Where the program that clients start finds the running application. It never holds the key. */
export const getDiscoveryFilePath = (): string => join(homedir(), ".orvasi", "mcp-server.json");

type Started =
	{ success: true; port: number } | { success: false; code: "NO_API_KEY" | "NO_PORT"; error?: string };
interface Discovery {
	pid: number;
	others?: { pid: number }[];
}
interface Listening {
	server: Server;
	port: number;
	apiKey: string;
}

/** Lets other programs on this machine read notes and recordings, if the user wants that. They can change nothing. */
export class LocalMcpServer {
	private listening: Listening | null = null;
	private readonly discoveryFilePath = getDiscoveryFilePath();
	private tools: readonly Tool[] | undefined;
	private queue: Promise<unknown> = Promise.resolve();

	constructor(
		private readonly hub: { databaseManager: McpStore },
		private readonly appVersion: string,
		private readonly log: Pick<Log, "info" | "debug" | "error"> = debugLogger,
	) {}

	isRunning(): boolean {
		return this.listening !== null;
	}
	getStatus(): { running: boolean; port: number | null } {
		return { running: this.isRunning(), port: this.listening?.port ?? null };
	}

	start(apiKey: string): Promise<Started> {
		return this._enqueue(() => this._doStart(apiKey));
	}
	stop(): Promise<{ success: true }> {
		return this._enqueue(() => this._doStop());
	}
	/** From now on only this key opens the server, also one that is just starting. */
	setApiKey(apiKey: string): Promise<void> {
		return this._enqueue(async () => {
			if (this.listening) this.listening.apiKey = apiKey;
		});
	}

	/** What a crash has left would lead clients to whoever has the port now. */
	removeStaleDiscoveryFile(): void {
		this._writeDiscoveryFile(null);
	}

	/** One after the other, whatever became of the one before: two starts at once would leave a server behind. */
	private _enqueue<T>(run: () => Promise<T>): Promise<T> {
		const result = this.queue.then(run);
		this.queue = result.catch(() => {}); // whoever asked for it hears of the failure
		return result;
	}

	private async _doStart(apiKey: string): Promise<Started> {
		if (this.listening) return { success: true, port: this.listening.port };
		if (!apiKey) return { success: false, code: "NO_API_KEY" };
		const server = createServer((request, response) => void this._handleRequest(request, response));
		const port = await listenOnFirstFree(server);
		if (port === null) {
			const error = `No available ports in range ${PORT_RANGE_START}-${PORT_RANGE_END}`;
			this.log.error("MCP server failed to bind", error, scope);
			return { success: false, code: "NO_PORT", error };
		}
		this.listening = { server, port, apiKey };
		this._writeDiscoveryFile(port);
		this.log.info("Local MCP server started", { port }, scope);
		return { success: true, port };
	}

	/** The file first: nobody may be led to a port that others can take. */
	private async _doStop(): Promise<{ success: true }> {
		if (!this.listening) return { success: true };
		const { server } = this.listening;
		this.listening = null;
		this._writeDiscoveryFile(null);
		await closeServer(server);
		this.log.info("Local MCP server stopped", undefined, scope);
		return { success: true };
	}

	private async _handleRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
		try {
			if (!isLocalRequest(request)) return sendJson(response, 403, { error: "forbidden" });
			const route = `${request.method} ${request.url?.split("?")[0]}`;
			if (route === "GET /health")
				return sendJson(response, 200, { ok: true, version: DISCOVERY_FILE_VERSION });
			if (!this.listening || !hasKey(request, this.listening.apiKey))
				return sendJson(response, 401, { error: "unauthorized" });
			if (route !== "POST /mcp") return sendJson(response, 404, { error: "not_found" });
			await this._answer(request, response);
		} catch (error) {
			this.log.error("MCP server handler error", errorMessage(error), scope);
			if (!response.headersSent)
				sendJson(response, 500, rpcError(null, INTERNAL_ERROR, "Internal server error"));
		}
	}

	private async _answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
		let body: string;
		try {
			body = await readBody(request, response);
		} catch (error) {
			response.shouldKeepAlive = false;
			const status = errorCode(error) === "TOO_LARGE" ? 413 : 400;
			return sendJson(response, status, rpcError(null, PARSE_ERROR, errorMessage(error)));
		}
		let frame: unknown;
		try {
			frame = JSON.parse(body);
		} catch {
			return sendJson(response, 200, rpcError(null, PARSE_ERROR, "Parse error"));
		}
		this.tools ??= buildMcpTools(this.hub.databaseManager);
		const serverInfo = { name: "corvalen", version: this.appVersion };
		const answer = await handleRpcFrame(frame, { tools: this.tools, serverInfo });
		if (answer) sendJson(response, 200, answer);
		else response.writeHead(204).end();
	}

	/** Other channels of the application share the file: the newest stands first, the others behind it. */
	private _writeDiscoveryFile(port: number | null): void {
		const { pid } = process;
		const own = { version: DISCOVERY_FILE_VERSION, port, pid, startedAt: new Date().toISOString() };
		try {
			const others = this._readDiscoveryFile().filter((other) => other.pid !== pid && isAlive(other.pid));
			const [first, ...rest] = port === null ? others : [own, ...others];
			if (!first) return rmSync(this.discoveryFilePath, { force: true });
			mkdirSync(dirname(this.discoveryFilePath), { recursive: true });
			replaceFile(
				this.discoveryFilePath,
				JSON.stringify({ ...first, ...(rest.length > 0 && { others: rest }) }),
			);
		} catch (error) {
			if (port === null) this.log.debug("MCP discovery removal failed", errorMessage(error), scope);
			else this.log.error("MCP discovery write failed", errorMessage(error), scope);
		}
	}
	private _readDiscoveryFile(): { pid: number }[] {
		try {
			const { others = [], ...first } = JSON.parse(readFileSync(this.discoveryFilePath, "utf8")) as Discovery;
			return [first, ...others];
		} catch {
			return []; // there is none, or nobody can read it
		}
	}
}

/** Null: all are taken. */
async function listenOnFirstFree(server: Server): Promise<number | null> {
	for (let port = PORT_RANGE_START; port <= PORT_RANGE_END; port++) {
		if (!(await isPortAvailable(port))) continue;
		try {
			server.listen(port, LOCAL_HOST);
			await once(server, "listening");
			return port;
		} catch (error) {
			if (errorCode(error) !== "EADDRINUSE") throw error;
		}
	}
	return null;
}

/** As a process of this user, whose file it is. */
function isAlive(pid: number): boolean {
	try {
		return process.kill(pid, 0);
	} catch {
		return false;
	}
}
