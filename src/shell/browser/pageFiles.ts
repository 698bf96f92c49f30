import { readFileSync } from "node:fs";
import { readFile, realpath } from "node:fs/promises";
import { extname, join, sep } from "node:path";

/** Never leaves the machine: the main process answers every request to it. */
export const PAGE_ORIGIN = "https://app.invalid";

export interface PageRequest {
	url: string;
	headers: Record<string, string>;
}
export interface PageResponse {
	status: number;
	headers: Record<string, string>;
	body: Buffer;
}
export type ServePage = (request: PageRequest) => Promise<PageResponse>;

const TYPES: Record<string, string> = {
	".html": "text/html; charset=utf-8",
	".js": "text/javascript; charset=utf-8",
	".css": "text/css; charset=utf-8",
	".json": "application/json; charset=utf-8",
	".svg": "image/svg+xml",
	".png": "image/png",
	".ico": "image/x-icon",
	".woff2": "font/woff2",
	".woff": "font/woff",
	".wasm": "application/wasm",
	".mp3": "audio/mpeg",
	".wav": "audio/wav",
};
const NOT_FOUND: PageResponse = { status: 404, headers: {}, body: Buffer.from("Not found") };

/**
 * Serves the built page. A link or `..` that leads out of its folder finds nothing. The window's document is that of the
 * start: a newer build's would ask this process for what it doesn't know.
 */
export function servePageFiles(folder: string): ServePage {
	const document = readFileSync(join(folder, "index.html"));
	return async ({ url }) => {
		try {
			const path = decodeURIComponent(new URL(url).pathname);
			if (path === "/") return found(".html", document);
			const root = await realpath(folder);
			const file = await realpath(join(root, path));
			return file.startsWith(root + sep) ? found(extname(file), await readFile(file)) : NOT_FOUND;
		} catch {
			return NOT_FOUND;
		}
	};
}
const found = (ending: string, body: Buffer): PageResponse => ({
	status: 200,
	headers: { "Content-Type": TYPES[ending] ?? "application/octet-stream" },
	body,
});

/** Passes requests on to the development server, which then looks to the page like the built one. */
export const serveFromServer =
	(server: string): ServePage =>
	async ({ url, headers }) => {
		const { pathname, search } = new URL(url);
		const wanted = Object.entries(headers).filter(([name]) => /^(accept|if-none-match)$/i.test(name));
		const response = await fetch(new URL(pathname + search, server), { headers: Object.fromEntries(wanted) });
		const kept = [...response.headers].filter(
			([name]) => !/^(content-(encoding|length)|transfer-)/i.test(name),
		);
		return {
			status: response.status,
			headers: Object.fromEntries(kept),
			body: Buffer.from(await response.arrayBuffer()),
		};
	};
