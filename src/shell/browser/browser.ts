import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Rect, Size } from "#types/shell.ts";
import { type RunningBrowser, startBrowser } from "./browserProcess.ts";
import { Emitter } from "./emitter.ts";
import {
	type CallOptions,
	type Method,
	type Params,
	type ProtocolEvent,
	Refusal,
	type Result,
} from "./pipeClient.ts";

/** Pauses before each new start after a crash; a browser that fails more often in a row is given up. */
const RESTART_PAUSES_MS = [0, 500, 2000, 5000, 10_000];
const CALM_MS = 60_000;
/** The browser answers a call at once and reports the new page or worker a moment later, or never. */
const REPORT_LIMIT_MS = 10_000;
/** After a crash the browser sometimes gives us a worker that can do nothing, or none. Each try waits longer. */
const WORKER_TRIES = 5;
const WORKER_LIMIT_MS = 3000;
const REFUSED_PAUSE_MS = 500;
const WORKER_PAUSE_MS = 20;

export interface BrowserEvents {
	/** The running browser ended without being asked to. */
	lost: [];
	/** A new one runs: windows can be opened again. */
	restored: [];
	"given-up": [error: Error];
	/** Everything that any page or worker reports. */
	event: [method: ProtocolEvent, params: never, session: string];
	/** A page that nobody here opened, closed at once. */
	"stray-page": [url: string, openerTarget: string | undefined];
	/** Workers and frames of our pages, before they run. */
	attached: [session: string];
	detached: [session: string];
	/** What the browser itself says of its windows. */
	window: [windowId: number, change: { isFocused?: boolean; bounds?: Rect }];
}
export interface BrowserWindow {
	windowId: number;
	session: string;
	targetId: string;
	/** Its title until a page is loaded: how the desktop recognises it. */
	title: string;
}
interface TargetInfo {
	targetId: string;
	type: string;
	url: string;
	openerId?: string;
}

const REPORT = "reportWindow";
/** Says which window has the focus and where windows are, for systems where the desktop doesn't tell. */
const REPORT_WINDOWS = `
	chrome.windows.onFocusChanged.addListener((id) => ${REPORT}(JSON.stringify([id, { isFocused: true }])));
	chrome.windows.onBoundsChanged.addListener(({ id, left, top, width, height }) =>
		${REPORT}(JSON.stringify([id, { bounds: { x: left, y: top, width, height } }])));
	undefined`;

async function reported<T>(report: Promise<T>, what: string, limitMs = REPORT_LIMIT_MS): Promise<T> {
	let timer: NodeJS.Timeout | undefined;
	const tooLate = new Promise<never>((_resolve, reject) => {
		timer = setTimeout(() => reject(new Error(`${what} was never reported`)), limitMs);
	});
	return Promise.race([report, tooLate]).finally(() => clearTimeout(timer));
}

/** The browser that draws all windows: started on demand, replaced when it crashes. */
export class Browser {
	readonly events: Emitter<BrowserEvents>;
	private running: RunningBrowser | null = null;
	/** Windows can be opened in it. */
	private isReady = false;
	/** The session of the worker through which windows are opened. */
	private extension: string | null = null;
	private extensionId: string | null = null;
	private extensionLoading: Promise<string> | null = null;
	private isEnding = false;
	private givenUp: Error | null = null;
	private lastWindow = 0;
	private failures = 0;
	/** Called with the session of a page before it runs, by the address under which it was opened. */
	private readonly expected = new Map<string, (session: string, targetId: string) => void>();

	constructor(
		private readonly options: {
			programs(): string[];
			profile(): string;
			environment: NodeJS.ProcessEnv;
			switches: ReadonlyMap<string, string | undefined>;
			/** Runs for each new browser before any window opens. */
			prepare(browser: Browser): Promise<void>;
			onFault(error: unknown): void;
		},
	) {
		this.events = new Emitter(options.onFault);
	}

	get pid(): number | null {
		return this.running?.pid ?? null;
	}

	async start(): Promise<void> {
		const running = await startBrowser(this.options.programs(), {
			...this.options,
			profile: this.options.profile(),
			onEvent: this._receive.bind(this),
		});
		this.running = running;
		const startedAt = Date.now();
		const settings = [
			this.call("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
			// Only so are crashes of pages reported with their reason.
			this.call("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] }),
		];
		void this._openExtension(); // takes a moment that the first window needn't wait for
		try {
			await Promise.all([...settings, this.options.prepare(this)]);
		} catch (error) {
			// Half a browser would keep the profile from the next one.
			this.running = null;
			this._forgetExtension();
			await running.kill();
			throw error;
		}
		this.isReady = true;
		void running.pipe.closed.then(() => this._lose(running, startedAt));
	}

	/** After a crash until the next one is there; rejects when there will be none any more. */
	async whenReady(): Promise<void> {
		if (this.isReady) return;
		if (this.givenUp) throw this.givenUp;
		await new Promise<void>((resolve, reject) => {
			const removers = [
				this.events.on("restored", () => settle(resolve)),
				this.events.on("given-up", (error) => settle(() => reject(error))),
			];
			const settle = (end: () => void) => {
				for (const remove of removers) remove();
				end();
			};
		});
	}

	/** For one that lives but can't do its work. It counts as a crash. */
	replace(): void {
		this.isReady = false;
		void this.running?.kill();
	}

	call<M extends Method>(method: M, params?: Params<M>, options: CallOptions = {}): Promise<Result<M>> {
		if (!this.running) return Promise.reject(new Error(`${method}: no browser is running`));
		return this.running.pipe.call(method, params, options);
	}

	/** What was asked of a page that has closed or crashed gets no answer. */
	abandonCalls(session: string, reason: string): void {
		this.running?.pipe.abandon((asked) => asked === session, reason);
	}

	/**
	 * `prepare` makes its calls in one go, before anything of the page runs. Where the window stands is told later: the
	 * browser refuses to open one that lies mostly outside the screen.
	 */
	async openWindow(
		{ width, height }: Size,
		prepare: (session: string, targetId: string) => void,
		state?: "minimized",
	): Promise<BrowserWindow> {
		const title = `about:blank#${++this.lastWindow}`;
		const page = new Promise<{ session: string; targetId: string }>((resolve) => {
			this.expected.set(title, (session, targetId) => {
				prepare(session, targetId);
				resolve({ session, targetId });
			});
		});
		const place = state ? { state } : { width, height, focused: false };
		try {
			const windowId = await this._ask<number>(
				`chrome.windows.create(${JSON.stringify({ type: "popup", url: title, ...place })}).then(({ id }) => id)`,
			);
			return { windowId, title, ...(await reported(page, "The new window")) };
		} finally {
			this.expected.delete(title);
		}
	}

	updateWindow(windowId: number, changes: object): Promise<void> {
		return this._ask(`chrome.windows.update(${windowId}, ${JSON.stringify(changes)}).then(() => undefined)`);
	}

	/** For this window alone; the browser would otherwise enlarge every page of the same origin. */
	setZoom(windowId: number, factor: number): Promise<void> {
		return this._ask(`chrome.tabs.query({ windowId: ${windowId} })
			.then(([{ id }]) => chrome.tabs.setZoomSettings(id, { scope: "per-tab" })
				.then(() => chrome.tabs.setZoom(id, ${factor})))`);
	}

	async end(): Promise<void> {
		this.isEnding = true;
		this._removeExtension();
		await this.running?.end();
		this.running = null;
	}

	/** Without waiting; the browser still saves what its pages have stored. */
	endNow(): void {
		this.isEnding = true;
		this.running?.endNow();
	}

	/** Windows without the browser's own furniture can only be opened from an extension. */
	private async _ask<T>(expression: string): Promise<T> {
		return this._evaluate(expression, await (this.extensionLoading ?? this._openExtension()));
	}

	private async _evaluate<T>(expression: string, session: string): Promise<T> {
		const { result, exceptionDetails } = await this.call(
			"Runtime.evaluate",
			{ expression, awaitPromise: true, returnByValue: true },
			{ session },
		);
		if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
		return result.value;
	}

	/** After a failure, and when the browser has ended an idle worker, the next window tries anew. */
	private _openExtension(): Promise<string> {
		const loading = this._loadExtension();
		this.extensionLoading = loading;
		loading.catch(() => {
			if (this.extensionLoading === loading) this._forgetExtension();
		});
		return loading;
	}

	private _forgetExtension(): void {
		this.extension = null;
		this.extensionLoading = null;
	}

	/**
	 * One that the next start finds is brought up to date there. On a full disk the browser would then ask for room, in a
	 * window that takes the keyboard from whoever types elsewhere.
	 */
	private _removeExtension(): void {
		const { extensionId: id } = this;
		if (id) void this.call("Extensions.uninstall", { id }).catch(() => {});
	}

	private async _loadExtension(): Promise<string> {
		const path = join(this.options.profile(), "windows");
		mkdirSync(path, { recursive: true });
		const manifest = {
			manifest_version: 3,
			name: "Windows",
			version: "1",
			background: { service_worker: "worker.js" },
		};
		writeFileSync(join(path, "manifest.json"), JSON.stringify(manifest));
		writeFileSync(join(path, "worker.js"), "// The main process works through this worker.\n");
		const { running } = this;
		let refusal = "";
		for (let tries = 1; ; tries++) {
			try {
				return await this._openWorker(path, tries * WORKER_LIMIT_MS);
			} catch (error) {
				if (tries === WORKER_TRIES || !running || this.running !== running) throw error;
				if (!(error instanceof Refusal)) continue;
				if (error.message === refusal) {
					throw this._giveUp(
						`The browser refuses to open windows; its administrator may forbid it. ${refusal}`,
					);
				}
				refusal = error.message;
				await pause(REFUSED_PAUSE_MS);
			}
		}
	}

	/** From now on no window can be opened. */
	private _giveUp(reason: string): Error {
		this.isReady = false;
		this.givenUp = new Error(reason);
		return this.givenUp;
	}

	/** Loading an extension again also ends its old worker. */
	private async _openWorker(path: string, limitMs: number): Promise<string> {
		this.extension = null;
		const worker = new Promise<string>((resolve) => this.expected.set("worker.js", resolve));
		const { id } = await this.call("Extensions.loadUnpacked", { path });
		this.extensionId = id;
		const session = await reported(worker, "The worker that opens windows", limitMs).catch(async (error) => {
			await this._attachWorker();
			throw error;
		});
		this.extension = session;
		await this.call("Runtime.enable", {}, { session });
		await this._untilWorks(session, limitMs);
		await this.call("Runtime.addBinding", { name: REPORT }, { session });
		await this._evaluate(REPORT_WINDOWS, session);
		return session;
	}

	/** A worker is reported before it has read its script. On a slow disk that takes a while, and it knows nothing until then. */
	private async _untilWorks(session: string, limitMs: number): Promise<void> {
		const end = Date.now() + limitMs;
		while (!(await this._evaluate("'chrome' in globalThis", session))) {
			if (Date.now() > end) throw new Error("The worker that opens windows never began to work");
			await pause(WORKER_PAUSE_MS);
		}
	}

	/** Says why it wasn't reported, where an administrator forbids it. */
	private async _attachWorker(): Promise<void> {
		const filter = [{ type: "service_worker" }];
		const { targetInfos } = await this.call("Target.getTargets", { filter });
		for (const { targetId } of targetInfos)
			await this.call("Target.attachToTarget", { targetId, flatten: true });
	}

	private _receive(method: ProtocolEvent, params: never, session: string): void {
		if (method === "Target.attachedToTarget") this._attached(params);
		else if (method === "Target.detachedFromTarget") this._detached(params);
		else if (method === "Inspector.targetCrashed" && session === this.extension) this._loseExtension(session);
		else if (method === "Runtime.bindingCalled" && session === this.extension) this._windowReported(params);
		else this.events.emit("event", method, params, session);
	}

	private _windowReported({ payload }: { payload: string }): void {
		this.events.emit("window", ...(JSON.parse(payload) as BrowserEvents["window"]));
	}

	private _detached({ sessionId }: { sessionId: string }): void {
		if (sessionId === this.extension) this._loseExtension(sessionId);
		else this.abandonCalls(sessionId, "the page has gone");
		this.events.emit("detached", sessionId);
	}
	/** Its process may die alone, and what is asked of it then gets no answer. */
	private _loseExtension(session: string): void {
		this._forgetExtension();
		this.abandonCalls(session, "the worker that opens windows has gone");
	}

	private _attached(event: { sessionId: string; targetInfo: TargetInfo }): void {
		const { sessionId: session, targetInfo: target } = event;
		const send = <M extends Method>(method: M, params?: Params<M>) =>
			void this.call(method, params, { session }).catch(() => {}); // it closed before it ran
		if (target.type === "service_worker" && target.url.startsWith("chrome-extension://")) {
			this.expected.get("worker.js")?.(session, target.targetId);
		} else if (target.type === "page") {
			const open = this.expected.get(target.url);
			if (!open) {
				this.events.emit("stray-page", target.url, target.openerId);
				void this.call("Target.closeTarget", { targetId: target.targetId }).catch(this.options.onFault);
				return;
			}
			open(session, target.targetId);
			send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
		} else {
			this.events.emit("attached", session);
		}
		send("Runtime.runIfWaitingForDebugger");
	}

	private async _lose(lost: RunningBrowser, startedAt: number): Promise<void> {
		if (this.running !== lost) return;
		this.running = null;
		this.isReady = false;
		this._forgetExtension();
		if (this.isEnding) return;
		this.events.emit("lost");
		const failures = Date.now() - startedAt < CALM_MS ? this.failures : 0;
		for (this.failures = failures; this.failures < RESTART_PAUSES_MS.length; ) {
			await pause(RESTART_PAUSES_MS[this.failures++]);
			if (this.isEnding) return;
			try {
				await this.start();
				if (this.isReady) this.events.emit("restored"); // else it was lost again at once
				return;
			} catch (error) {
				this.options.onFault(error);
			}
		}
		this.events.emit("given-up", this._giveUp("The browser that draws the windows keeps failing."));
	}
}
