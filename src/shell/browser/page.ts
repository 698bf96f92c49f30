import { type Packet, PageStream, packetsOf } from "#shell/messages/pageStream.ts";
import type { PageEvents, PageGuard, Remover, ShellPage } from "#types/shell.ts";
import { type MainMessage, type PageRequest, SEND_GLOBAL } from "#utils/ipc/wire.ts";
import { Emitter } from "./emitter.ts";
import { PAGE_ORIGIN } from "./pageFiles.ts";
import type { CallOptions, Method, Params, ProtocolEvent, ProtocolListeners, Result } from "./pipeClient.ts";

const LOAD_LIMIT_MS = 60_000;
const SCRIPT_LIMIT_MS = 60_000;
/** What callers know failures by; every other one counts as "failed". */
const LOAD_ERRORS: Record<string, number> = {
	"net::ERR_ABORTED": -3,
	"net::ERR_FILE_NOT_FOUND": -6,
	"net::ERR_TIMED_OUT": -7,
	"net::ERR_CONNECTION_REFUSED": -102,
	"net::ERR_NAME_NOT_RESOLVED": -105,
	"net::ERR_INTERNET_DISCONNECTED": -106,
};
const FAILED = -2;

/** What the page looks like, as a picture. */
export interface PageFrame {
	/** A PNG in Base64. */
	data: string;
	/** Another one after each start. */
	sessionId: number;
}

interface Context {
	id: number;
	origin: string;
	auxData?: { isDefault?: boolean; frameId?: string };
}
interface PageParts {
	call<M extends Method>(method: M, params: Params<M> | undefined, options: CallOptions): Promise<Result<M>>;
	abandonCalls(session: string, reason: string): void;
	/** Runs before all scripts of the page. */
	bridgeScript: string;
	intercept(session: string): Promise<void>;
	receive(page: Page, message: PageRequest, stream: PageStream): void;
	onFault(error: unknown): void;
}
/** What the window around the page wants to know. */
export interface PageSignals {
	"first-paint": [];
	dialog: [dialog: { type: string; message: string }];
	frame: [frame: PageFrame];
}

export const eventOf = (channel: string, value?: unknown): MainMessage => [
	"event",
	channel,
	value === undefined ? [] : [value],
];

interface UnsentEvent {
	channel: string;
	packets: Packet[];
	isStillWanted: () => boolean;
}

let lastId = 0;

/** Keeps its identity while the browser below it is replaced. */
export class Page implements ShellPage {
	readonly id = ++lastId;
	readonly signals: Emitter<PageSignals>;
	isLoadingMainFrame = false;
	isCrashed = false;
	isDestroyed = false;
	crashes = 0;
	/** True while a navigation or the end of the page was asked for by the main process. */
	isLeaving = false;
	private address = "";
	private session: string | null = null;
	private frameId = "";
	private stream: PageStream | null = null;
	/** Events for this page alone, in their order. They wait for somebody in it who listens. */
	private unsent: UnsentEvent[] = [];
	private pageGuard: PageGuard | null = null;
	private loadedDocument = "";
	/** Settles once the browser does for each document what `attach` asks of it. */
	private prepared: Promise<unknown> = Promise.resolve();
	/** A window begins with an empty page, whose events mean nothing. */
	private isBlank = true;
	private readonly events: Emitter<PageEvents>;
	private readonly loads = new Set<(loaderId: string) => void>();
	private readonly waiting = new Set<(error: Error) => void>();

	constructor(
		private readonly parts: PageParts,
		/** Settles when the page can be used, again after each crash of the browser. */
		private readonly opened: () => Promise<unknown>,
	) {
		this.events = new Emitter(parts.onFault);
		this.signals = new Emitter(parts.onFault);
	}

	get url(): string {
		return this.address;
	}
	get currentSession(): string | null {
		return this.session;
	}

	/** No document may be loaded before these calls are answered: it would find no bridge. */
	attach(session: string, targetId: string): void {
		this.session = session;
		this.frameId = targetId;
		this.isBlank = true;
		this.isCrashed = false;
		this.prepared = Promise.all([
			this.parts.intercept(session),
			this.call("Page.enable"),
			this.call("Page.setLifecycleEventsEnabled", { enabled: true }),
			this.call("Runtime.enable"),
			this.call("Inspector.enable"),
			this.call("DOM.enable"),
			this.call("Runtime.addBinding", { name: SEND_GLOBAL }),
			this.call("Page.addScriptToEvaluateOnNewDocument", { source: this.parts.bridgeScript }),
		]);
		this.prepared.catch((error: unknown) => {
			if (!this.isDestroyed) this.parts.onFault(error); // else it was closed as it opened
		});
	}

	detach(): void {
		this.session = null;
		this._begin(null);
		this._interrupt("The page has gone");
	}
	/** The messages of the next document, or of none for now. */
	private _begin(stream: PageStream | null): void {
		this.stream?.end();
		this.stream = stream;
	}
	private _interrupt(reason: string): void {
		for (const fail of this.waiting) fail(new Error(reason));
	}
	/** Settles like the work, or fails as soon as the page can't do it any more. */
	private async _unlessInterrupted<T>(work: Promise<T>): Promise<T> {
		if (this.isDestroyed) throw new Error("The page has gone");
		let fail = (_error: Error) => {};
		const interrupted = new Promise<never>((_resolve, reject) => {
			fail = reject;
		});
		this.waiting.add(fail);
		return Promise.race([work, interrupted]).finally(() => this.waiting.delete(fail));
	}

	call<M extends Method>(method: M, params?: Params<M>, options: CallOptions = {}): Promise<Result<M>> {
		if (!this.session) return Promise.reject(new Error(`${method}: the page has gone`));
		return this.parts.call(method, params, { ...options, session: this.session });
	}

	async load(url: string): Promise<void> {
		this.stream?.leave();
		this.address = url;
		this.isLoadingMainFrame = true;
		await this._unlessInterrupted(this.opened());
		const { session } = this;
		try {
			await this.navigate();
		} catch (error) {
			const isMended = this.isCrashed || this.session !== session;
			if (!isMended || this.isDestroyed) throw error;
			await this._nextDocument();
		}
	}

	/** After a crash the page is opened again by others; who waited for it needn't know. */
	private _nextDocument(): Promise<void> {
		return new Promise((resolve, reject) => {
			const removers = [
				this.once("loaded", () => settle(resolve)),
				this.once("destroyed", () => settle(() => reject(new Error("The page has gone")))),
			];
			const settle = (end: () => void) => {
				for (const remove of removers) remove();
				end();
			};
		});
	}

	loadApp(query: Record<string, string> = {}): Promise<void> {
		const search = new URLSearchParams(query).toString();
		return this.load(`${PAGE_ORIGIN}/${search && `?${search}`}`);
	}

	/** Goes to the address last asked for, also in a new browser. */
	async navigate(): Promise<void> {
		if (!this.address) return;
		this.isLoadingMainFrame = true;
		this.isLeaving = true;
		const seen = new Set<string>();
		let finish = (_loaderId: string) => void seen.add(_loaderId);
		const onLoad = (loaderId: string) => finish(loaderId);
		this.loads.add(onLoad);
		try {
			await this._unlessInterrupted(this.prepared);
			const result = await this.call("Page.navigate", { url: this.address }, { limitMs: LOAD_LIMIT_MS });
			if (result.errorText) throw this._loadFailure(result.errorText);
			const { loaderId } = result;
			if (loaderId && !seen.has(loaderId)) {
				let timer: NodeJS.Timeout | undefined;
				const loaded = new Promise<void>((resolve, reject) => {
					timer = setTimeout(() => reject(this._loadFailure("net::ERR_TIMED_OUT")), LOAD_LIMIT_MS);
					finish = (document) => {
						if (document === loaderId) resolve();
					};
				});
				await this._unlessInterrupted(loaded).finally(() => clearTimeout(timer));
			}
			// Alt+Left must not lead back to the blank page that the window began with.
			await this.call("Page.resetNavigationHistory").catch(() => {}); // closed as soon as it had loaded
		} finally {
			this.loads.delete(onLoad);
			this.isLeaving = false;
			this.isLoadingMainFrame = false;
		}
	}

	reload(): void {
		this.stream?.leave();
		void this.opened()
			.then(() => this.navigate())
			.catch(this.parts.onFault);
	}

	send(channel: string, value?: unknown, isStillWanted = () => true): void {
		const packets = packetsOf(eventOf(channel, value));
		if (this.stream?.listensTo(channel)) this.stream.send(packets);
		else if (!this.isDestroyed && isStillWanted())
			this.unsent.push({ channel, packets: [...packets], isStillWanted });
	}
	/** For an event that was put into packets once for many pages. It doesn't wait. */
	sendPackets(packets: Iterable<Packet>): void {
		this.stream?.send(packets);
	}

	async ask(channel: string, args: unknown[], limitMs: number): Promise<unknown> {
		return this.stream?.ask(channel, args, limitMs);
	}

	async run(script: string): Promise<unknown> {
		const { result, exceptionDetails } = await this.call(
			"Runtime.evaluate",
			{ expression: script, awaitPromise: true, returnByValue: true },
			{ limitMs: SCRIPT_LIMIT_MS },
		);
		if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
		return result.value;
	}

	guard(guard: PageGuard): void {
		this.pageGuard = guard;
	}

	/** The page itself wants to go elsewhere. Without a guard it stays where it is. */
	mayLeave(frameId: string, url: string): boolean {
		if (frameId !== this.frameId) return false;
		return url === this.address || this.pageGuard?.navigate(url) === "allow";
	}

	/** Links and scripts that would open a window; the guard decides what becomes of the address. */
	wantsWindow(url: string): void {
		this.pageGuard?.newWindow(url);
	}

	/** A link to another kind of program, which can't be followed here whatever the guard says. */
	wantsToLeave(url: string): void {
		this.pageGuard?.navigate(url);
	}

	/** Files that the page has put aside under a key. Only the debugger knows where they lie on the disk. */
	filePaths(key: string, count: number): Promise<string[]> {
		const { stream } = this;
		const pathOf = async (index: number): Promise<string> => {
			const objectId = await stream?.object(key, index);
			const { path } = await this.call("DOM.getFileInfo", { objectId });
			return path;
		};
		return Promise.all(Array.from({ length: count }, (_, index) => pathOf(index)));
	}

	on<E extends keyof PageEvents>(event: E, listener: (...args: PageEvents[E]) => void): Remover {
		return this.events.on(event, listener);
	}
	once<E extends keyof PageEvents>(event: E, listener: (...args: PageEvents[E]) => void): Remover {
		return this.events.once(event, listener);
	}

	destroy(): void {
		if (this.isDestroyed) return;
		this.isDestroyed = true;
		this.detach();
		this.events.emit("destroyed");
	}

	private readonly listeners: ProtocolListeners = {
		"Runtime.executionContextCreated": ({ context }) => this._contextCreated(context),
		"Runtime.executionContextsCleared": () => this._begin(null),
		"Runtime.bindingCalled": (call) => this._messageArrived(call),
		"Page.lifecycleEvent": (event) => this._lifecycleChanged(event),
		"Page.frameNavigated": ({ frame }) => this._navigated(frame),
		"Page.javascriptDialogOpening": (dialog) => this.signals.emit("dialog", dialog),
		"Page.screencastFrame": (frame) => this.signals.emit("frame", frame),
	};
	receive(method: ProtocolEvent, params: never): void {
		const listener = this.listeners[method] as ((event: never) => void) | undefined;
		listener?.(params);
	}

	crashed(reason: string, exitCode: number): void {
		if (this.isCrashed) return;
		this.isCrashed = true;
		this.crashes++;
		this.isLoadingMainFrame = false;
		this._begin(null);
		this._interrupt("The page has crashed");
		if (this.session) this.parts.abandonCalls(this.session, "the page has crashed");
		this.events.emit("process-gone", { reason, exitCode });
	}

	private _contextCreated(context: Context): void {
		const isOurs = context.origin === PAGE_ORIGIN;
		if (!isOurs || !context.auxData?.isDefault || context.auxData.frameId !== this.frameId) return;
		this._begin(new PageStream((...call) => this.call(...call), context.id));
	}

	/** The send function exists in every page and frame of the window; only our own page is heard. */
	private _messageArrived(call: { name: string; payload: string; executionContextId: number }): void {
		const { stream } = this;
		if (call.name !== SEND_GLOBAL || call.executionContextId !== stream?.contextId) return;
		const message = stream.read(call.payload);
		if (!message) return;
		if (message[0] === "answer") return stream.answered(message[1], message[2]);
		if (message[0] === "listens") return this._sendUnsent(stream, message[1]);
		this.parts.receive(this, message, stream);
	}

	private _sendUnsent(stream: PageStream, channels: string[] | "all"): void {
		stream.listens(channels);
		const { unsent } = this;
		this.unsent = [];
		for (const event of unsent) {
			if (!stream.listensTo(event.channel)) this.unsent.push(event);
			else if (event.isStillWanted()) stream.send(event.packets);
		}
		if (channels === "all") this.events.emit("listening");
	}

	private _lifecycleChanged(event: { frameId: string; loaderId: string; name: string }): void {
		if (event.frameId !== this.frameId || this.isBlank) return;
		if (event.name === "firstPaint") this.signals.emit("first-paint");
		if (event.name !== "load" || event.loaderId === this.loadedDocument) return;
		this.loadedDocument = event.loaderId;
		this.isLoadingMainFrame = false;
		for (const finish of this.loads) finish(event.loaderId);
		this.events.emit("loaded");
	}

	private _navigated(frame: { parentId?: string; url: string }): void {
		if (frame.parentId) return;
		this.isBlank = frame.url.startsWith("about:");
		if (this.isBlank) return;
		this.isCrashed = false;
		this.isLoadingMainFrame = true;
		this.address = frame.url;
	}

	private _loadFailure(description: string): Error {
		const code = LOAD_ERRORS[description] ?? FAILED;
		const { address: url } = this;
		this.isLoadingMainFrame = false;
		this.events.emit("load-failed", { code, description, url, isMainFrame: true });
		return Object.assign(new Error(`${description} (${code}) loading '${url}'`), { code: description });
	}
}
