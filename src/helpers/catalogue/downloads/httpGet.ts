import { connectionError, DownloadError } from "./downloadError.ts";

const USER_AGENT = "Corvalen/1.0";
const REDIRECTS: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
const MAX_REDIRECTS = 20;

export interface GetOptions {
	/** Sent to every host that the address leads to, so they may hold no secret. */
	headers?: Record<string, string>;
	signal?: AbortSignal;
	/** Hears what each host says that sends us on to another. */
	onRedirect?: (headers: Headers) => void;
}

/** Every model, engine and update is asked for here. */
export async function httpGet(
	url: string,
	{ headers = {}, signal, onRedirect }: GetOptions = {},
): Promise<Response> {
	// Byte ranges only mean something in a file that isn't packed on its way.
	const sent = new Headers({ "User-Agent": USER_AGENT, "Accept-Encoding": "identity" });
	for (const [name, value] of Object.entries(headers)) sent.set(name, value);
	let address = url;
	for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
		const answer = await fetch(address, { headers: sent, signal, redirect: "manual" }).catch(
			(error: unknown) => {
				throw signal?.aborted ? error : connectionError(error);
			},
		);
		const target = REDIRECTS.has(answer.status) && answer.headers.get("location");
		if (!target) return answer;
		await answer.body?.cancel();
		onRedirect?.(answer.headers);
		address = followRedirect(address, target);
	}
	throw new DownloadError("The server redirects without end");
}

/** Nobody on the way may replace what was asked for over a protected connection. */
export function followRedirect(from: string, target: string): string {
	const { protocol, href } = new URL(target, from);
	if (from.startsWith("https:") && protocol !== "https:") {
		throw new DownloadError("The server leads to an unprotected address");
	}
	return href;
}
