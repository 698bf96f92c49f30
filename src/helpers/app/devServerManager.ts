/*
 * Tells a window whether to load its page from the local development server or from the built
 * index.html, and waits until that server answers. The port is settled once, when this module
 * loads, so the variables must be set before the import. NODE_ENV is read at each call instead,
 * and of getAppUrl and getAppFilePath exactly one then gives null.
 */
import { get } from "node:http";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type Environment, WINDOW_BUILD_PREFIX } from "#utils/app/releaseChannel.ts";

const DEFAULT_DEV_SERVER_PORT = 5183;
const REQUEST_LIMIT_MS = 2000;

export function readDevServerPort(env: Environment): number {
	// With `||` an empty first variable gives way to the second, while a wrong one doesn't.
	const text = env.CORVALEN_DEV_SERVER_PORT || env[`${WINDOW_BUILD_PREFIX}DEV_SERVER_PORT`];
	// An absent variable becomes NaN and fails the test below.
	const port = Number(text);
	return Number.isInteger(port) && port >= 1 && port <= 65_535 ? port : DEFAULT_DEV_SERVER_PORT;
}
const DEV_SERVER_PORT = readDevServerPort(process.env);
export const DEV_SERVER_URL = `http://localhost:${DEV_SERVER_PORT}/`;

const isDevelopment = () => process.env.NODE_ENV === "development";

/** Where the page of every window comes from: a server in a development run, else the built files. */
export const DevServerManager = {
	/** The server may still be starting. False after the last attempt. */
	async waitForDevServer(url = DEV_SERVER_URL, attempts = 30, pauseMs = 1000): Promise<boolean> {
		for (let attempt = 0; attempt < attempts; attempt++) {
			if (await answers(url)) return true;
			await pause(pauseMs);
		}
		return false;
	},

	getAppUrl(isControlPanel = false): string | null {
		return isDevelopment() ? DEV_SERVER_URL + (isControlPanel ? "?panel=true" : "") : null;
	},

	getAppFilePath(
		appPath: string,
		isControlPanel = false,
	): { path: string; query: Record<string, string> } | null {
		if (isDevelopment()) return null;
		const query: Record<string, string> = isControlPanel ? { panel: "true" } : {};
		return { path: join(appPath, "dist", "page", "index.html"), query };
	},
};

const answers = (url: string): Promise<boolean> =>
	new Promise((resolve) => {
		// URL leaves the port empty when it is the usual one for http, hence the 80 below.
		const { hostname, port, pathname } = new URL(url);
		const request = get(
			{ hostname, port: port || 80, path: pathname, timeout: REQUEST_LIMIT_MS },
			(response) => {
				// The body is thrown away unread; without this the response would hold its socket.
				response.resume();
				const status = response.statusCode ?? 0;
				// A redirect counts as ready, a 404 or 500 doesn't.
				resolve(status >= 200 && status < 400);
			},
		);
		// The time limit only raises an event. Destroying the request leads to the error below,
		// which resolves to false.
		request.on("timeout", () => request.destroy());
		request.on("error", () => resolve(false));
	});
