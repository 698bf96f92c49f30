/*
 * Answers the requests that the browser pauses, so that pages get their files through the
 * debugging protocol. Each session that attaches gets interception switched on; a paused request
 * then runs through `_answer`, which refuses it, answers it from media or page files, or lets it
 * go on to its address. What is served passes `_response`, which sets the content security policy.
 * Permissions, cookies and storage are handled by calls without a session, for the browser as a
 * whole.
 */
import type { PageMedia, ShellSession } from "#types/shell.ts";
import type { Browser } from "./browser.ts";
import { PAGE_ORIGIN, type PageRequest, type PageResponse, type ServePage } from "./pageFiles.ts";
import { answerMedia } from "./pageMedia.ts";
import type { Method, Params } from "./pipeClient.ts";

type Headers = Record<string, string>;
/**
 * The members of `Fetch.requestPaused` that are needed here. `requestId` must go back with the
 * reply, else the request stays paused.
 */
interface PausedRequest {
	requestId: string;
	frameId: string;
	resourceType: string;
	request: { url: string; headers: Headers };
}
/** Asked before a page's frame goes to an address outside the application. */
export type MayLeave = (session: string, frameId: string, url: string) => boolean;

const GRANTED = [
	"microphone",
	"clipboard-read",
	"clipboard-write",
	"display-capture",
	"notifications",
	"speaker-selection",
	"local-network-access",
	"local-network",
	"loopback-network",
];

/** What all pages share: where they come from, the headers they get and send, their cookies and storage. */
export class WebSession implements ShellSession {
	private policy = "";
	private readonly media = new Map<string, (name: string) => Promise<PageMedia | null>>();

	constructor(
		private readonly browser: Browser,
		private readonly serve: ServePage,
		private readonly mayLeave: MayLeave,
		private readonly onFault: (error: unknown) => void,
	) {
		// One listener serves all sessions, so the session is passed on: the reply has to go where
		// the request was paused.
		browser.events.on("event", (method, params, session) => {
			if (method === "Fetch.requestPaused") void this._answer(params, session);
		});
		browser.events.on("attached", (session) => void this.intercept(session).catch(() => {})); // closed again
	}

	/** Our own pages never wait for a question of the browser that nobody sees. */
	async grantPermissions(): Promise<void> {
		const grant = (name: string) =>
			this.browser.call("Browser.setPermission", {
				permission: { name },
				setting: "granted",
				origin: PAGE_ORIGIN,
			});
		await Promise.allSettled(GRANTED.map(grant)); // browsers differ in the names they know
	}

	/** Must be called before the page or worker runs. */
	async intercept(session: string): Promise<void> {
		// Under our own address everything is paused, elsewhere only documents. Images or scripts
		// from other addresses therefore never reach `_answer`.
		const documents = { urlPattern: "*", resourceType: "Document" } as const;
		const patterns = [{ urlPattern: `${PAGE_ORIGIN}/*` }, documents];
		await this.browser.call("Fetch.enable", { patterns }, { session });
	}

	setContentSecurityPolicy(policy: string): void {
		// Holds for responses from now on; a page that is loaded already keeps the policy it came
		// with.
		this.policy = policy;
	}

	serveMedia(folder: string, open: (name: string) => Promise<PageMedia | null>): void {
		// `folder` is the first part of the path, without slashes. It takes precedence over page
		// files in a folder of that name, and registering it again replaces the earlier `open`.
		this.media.set(folder, open);
	}

	async cookies(url: string): Promise<{ name: string; value: string }[]> {
		const { hostname, pathname, protocol } = new URL(url);
		const { cookies } = await this.browser.call("Storage.getCookies");
		return cookies
			.filter(({ domain, path, secure }) => {
				// A leading dot includes subdomains: `.example.org` fits `a.example.org` and,
				// through the dot put before the host name, `example.org` itself, but not
				// `myexample.org`. Without the dot the names must be equal.
				const isHost = domain.startsWith(".") ? `.${hostname}`.endsWith(domain) : domain === hostname;
				return isHost && pathname.startsWith(path) && (!secure || protocol === "https:");
			})
			.map(({ name, value }) => ({ name, value }));
	}

	async clearCookies(): Promise<void> {
		await this.browser.call("Storage.clearCookies");
	}

	async clearStorage(): Promise<void> {
		await this.browser.call("Storage.clearDataForOrigin", { origin: PAGE_ORIGIN, storageTypes: "all" });
	}

	private async _answer(paused: PausedRequest, session: string): Promise<void> {
		const { requestId, request, resourceType, frameId } = paused;
		// Failures of the call end here, so the `catch` below only sees what goes wrong while a
		// response is being made.
		const reply = <M extends Method>(method: M, params: Params<M>) =>
			this.browser.call(method, { requestId, ...params }, { session }).catch(() => {}); // the page has gone
		const { origin, pathname } = new URL(request.url);
		const isOurs = origin === PAGE_ORIGIN;
		// All windows have the same page. A relative link in a text asks for another one, which doesn't exist.
		const isWindowPage = isOurs && pathname === "/";
		// The window page at `/` loads without a question. Any other document, even under our own
		// address, needs the consent of `mayLeave`; other kinds of requests skip this check.
		if (resourceType === "Document" && !isWindowPage && !this.mayLeave(session, frameId, request.url)) {
			await reply("Fetch.failRequest", { errorReason: "Aborted" });
		} else if (isOurs) {
			try {
				await reply("Fetch.fulfillRequest", this._response(await this._respond(request)));
			} catch (error) {
				this.onFault(error);
				await reply("Fetch.failRequest", { errorReason: "ConnectionRefused" });
			}
		} else {
			await reply("Fetch.continueRequest", {});
		}
	}

	private async _respond(request: PageRequest): Promise<PageResponse> {
		// `/sounds/a%20b.webm` gives the folder `sounds` and the name `a%20b.webm`, still encoded.
		// Further parts of the path are ignored.
		const [, folder = "", name = ""] = new URL(request.url).pathname.split("/");
		const open = this.media.get(folder);
		if (!open) return this.serve(request);
		// The header's name may come in either spelling; if both are there, the lower-case one
		// wins.
		const { Range, range = Range } = request.headers;
		return answerMedia(await open(name), range);
	}

	private _response({ status, headers, body }: PageResponse): object {
		// A policy that came with the file is dropped even when none is set here. Browsers enforce
		// all policies they get, so a second one would tighten ours.
		const all = Object.entries(headers).filter(([name]) => !/^content-security-policy$/i.test(name));
		if (this.policy) all.push(["Content-Security-Policy", this.policy]);
		// The protocol carries JSON texts, so the bytes of the body travel as base64.
		return {
			responseCode: status,
			responseHeaders: entries(Object.fromEntries(all)),
			body: body.toString("base64"),
		};
	}
}

const entries = (headers: Headers): { name: string; value: string }[] =>
	Object.entries(headers).map(([name, value]) => ({ name, value }));
