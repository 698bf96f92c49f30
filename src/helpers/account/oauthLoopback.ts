/*
 * Runs a small HTTP server on the loopback address that turns a browser's return from a sign-in
 * into one of the application's own addresses. Each request is parsed first; a valid one gets a
 * confirmation page, and its address then goes to the callback. Start-up tries the preferred port
 * and falls back to a free one, so callers must use the redirect address they are given.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import {
	buildLoopbackRedirectUrl,
	LOOPBACK_HOST,
	PREFERRED_PORT,
	parseLoopbackCallback,
} from "#utils/account/oauthLoopback.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";

const scope = "auth";
const CONFIRMATION = `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>Corvalen</title><style>
body { display: grid; place-content: center; min-height: 90vh; text-align: center; font-family: system-ui, sans-serif; color-scheme: light dark; }
</style></head>
<body><h1>Signed in</h1><p>You can close this tab and return to Corvalen.</p></body>
</html>
`;

interface LoopbackOptions {
	/** Of the application's own addresses. */
	protocol: string;
	/** Gets such an address, as if the system had handed it over. */
	onCallback(url: string): void;
	preferredPort?: number;
}
export interface OAuthLoopback {
	port: number;
	redirectUrl: string;
	close(): Promise<void>;
}

/** Listens for browsers that return from a sign-in, for as long as the application runs. */
export async function startOAuthLoopback({
	protocol,
	onCallback,
	preferredPort = PREFERRED_PORT,
}: LoopbackOptions): Promise<OAuthLoopback> {
	const server = createServer((request, response) => {
		const found = request.method === "GET" ? parseLoopbackCallback(request.url, protocol) : null;
		if (!found) {
			response.writeHead(404, { "Content-Type": "text/plain" }).end("Not found");
			return;
		}
		response
			.writeHead(200, { "Content-Type": "text/html; charset=utf-8", "Cache-Control": "no-store" })
			.end(CONFIRMATION);
		try {
			// The page has been sent by now, so a callback that throws is only logged. Uncaught,
			// it would leave the request handler as an uncaught exception.
			onCallback(found.callbackUrl);
		} catch (error) {
			debugLogger.warn("OAuth loopback callback handler threw", error, scope);
		}
	});
	try {
		await listen(server, preferredPort);
	} catch (error) {
		// Only a taken port is worth a second attempt; any other failure goes to the caller.
		if (errorCode(error) !== "EADDRINUSE") throw error;
		debugLogger.warn(
			"OAuth loopback preferred port busy; using an ephemeral port. Sign-in needs the printed redirect URL on the Supabase allowlist.",
			undefined,
			scope,
		);
		await listen(server, 0);
	}
	// Read after listening, since the fallback's real port is known only then.
	const { port } = server.address() as AddressInfo;
	const redirectUrl = buildLoopbackRedirectUrl(port);
	debugLogger.info("OAuth loopback listening", { redirectUrl }, scope);
	const close = () =>
		new Promise<void>((resolve) => {
			server.close(() => resolve());
			// close() waits for open connections, and a browser may keep one alive; ending them
			// lets the promise resolve.
			server.closeAllConnections();
		});
	return { port, redirectUrl, close };
}

const listen = (server: Server, port: number): Promise<void> =>
	new Promise((resolve, reject) => {
		// A failed listen arrives as an event, not as an exception.
		server.once("error", reject);
		server.listen(port, LOOPBACK_HOST, () => {
			server.off("error", reject);
			resolve();
		});
	});
