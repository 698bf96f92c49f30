import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { existsSync, type FSWatcher, mkdirSync, readFileSync, rmSync, watch } from "node:fs";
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
import { findAvailablePort } from "#helpers/app/processes/ports.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { invalid, NO_CONTENT, notFound } from "./cliAnswers.ts";
import type { CliHub, CliRoute } from "./cliRoutes.ts";

const PORT_RANGE_START = 8200;
const PORT_RANGE_END = 8219;
const BRIDGE_FILE_VERSION = 1;
/** By then the start is over. */
const LOADING_MS = 30_000;
const scope = "cli-bridge";

/** Where tools on this machine find the port and the key of the running application. */
export const getBridgeFilePath = (): string => join(homedir(), ".orvasi", "cli-bridge.json");

interface RunningBridge {
	server: Server;
	token: string;
	watcher?: FSWatcher;
}
/** Notes, folders and recordings for command-line tools of the same user: JSON over HTTP on this machine alone. */
export class CliBridge {
	private running: RunningBridge | null = null;
	private readonly bridgeFilePath = getBridgeFilePath();
	private routes: Promise<readonly CliRoute[]> | undefined;
	private loading: NodeJS.Timeout | undefined;

	constructor(
		private readonly hub: CliHub,
		private readonly log: Pick<Log, "info" | "debug" | "error"> = debugLogger,
	) {}

	async start(): Promise<void> {
		if (this.running) return;
		const port = await findAvailablePort(PORT_RANGE_START, PORT_RANGE_END);
		const token = randomBytes(32).toString("hex");
		const server = createServer((request, response) => void this._handleRequest(request, response, token));
		server.listen(port, LOCAL_HOST);
		await once(server, "listening");
		const file = this.bridgeFilePath;
		const publish = () => replaceFile(file, JSON.stringify({ version: BRIDGE_FILE_VERSION, port, token }));
		try {
			mkdirSync(dirname(file), { recursive: true });
			publish();
		} catch (error) {
			server.close(); // nobody could find it
			throw error;
		}
		const running: RunningBridge = { server, token };
		this.running = running;
		// Another channel's application puts its own there, and takes that away when it ends.
		attempt(this.log, "CLI bridge file isn't watched", () => {
			running.watcher = watch(dirname(file), { persistent: false }, () => {
				if (!existsSync(file)) attempt(this.log, "CLI bridge file", publish);
			});
		});
		this.loading = setTimeout(
			() => inBackground(this.log, "Loading the routes", this._load()),
			LOADING_MS,
		).unref();
		this.log.info("CLI bridge started", { port }, scope);
	}

	/** The file first: the process may end before the last connection does. */
	async stop(): Promise<void> {
		if (!this.running) return;
		const { server, token, watcher } = this.running;
		this.running = null;
		watcher?.close();
		clearTimeout(this.loading);
		this._removeBridgeFile(token);
		await closeServer(server);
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
			if (!isLocalRequest(request)) return refuse(403, "forbidden", "Forbidden");
			if (!hasKey(request, token)) return refuse(401, "unauthorized", "Unauthorized");
			const { pathname, searchParams: query } = new URL(request.url ?? "/", `http://${LOCAL_HOST}`);
			const { route, id } = this._matchRoute(await this._load(), request.method, pathname);
			const hasBody = request.method !== "GET" && request.method !== "DELETE";
			const body = hasBody ? parseBody(await readBody(request, response)) : {};
			const answer = route.answer({ id, query, body });
			if (answer === NO_CONTENT) response.writeHead(204).end();
			else sendJson(response, route.status ?? 200, answer);
		} catch (error) {
			const code = errorCode(error);
			const message = errorMessage(error) || "Internal server error";
			if (code === "NOT_FOUND") return refuse(404, "not_found", message);
			if (code === "VALIDATION" || code === "TOO_LARGE") return refuse(400, "validation_error", message);
			this.log.error("CLI bridge route error", message, scope);
			refuse(500, "internal_error", message);
		}
	}

	/** Not at start, since most users have no such tools. Nor ever so late: whoever updates while it runs replaces the files. */
	private _load(): Promise<readonly CliRoute[]> {
		this.routes ??= import("./cliRoutes.ts").then(({ cliRoutes }) => cliRoutes(this.hub));
		return this.routes;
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

function parseBody(text: string): unknown {
	if (!text) return {};
	try {
		return JSON.parse(text) ?? {};
	} catch {
		throw invalid("Invalid JSON payload");
	}
}
