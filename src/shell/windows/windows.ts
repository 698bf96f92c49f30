import { readFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import type { Browser } from "#shell/browser/browser.ts";
import { RESTORE_STORAGE } from "#shell/browser/keptStorage.ts";
import { eventOf, Page } from "#shell/browser/page.ts";
import type { WebSession } from "#shell/browser/webSession.ts";
import type { Desktop, NativeWindowOptions, PaintedWindow } from "#shell/desktop/desktop.ts";
import type { Messages } from "#shell/messages/messages.ts";
import { packetsOf } from "#shell/messages/pageStream.ts";
import type { ShellPage, ShellWindow, ShellWindows, WindowOptions } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { PlainWindow } from "./plainWindow.ts";
import { TransparentWindow } from "./transparentWindow.ts";
import { type OpenedSurface, Window, type WindowParts } from "./window.ts";

/** A page that nobody else brings back is loaded again after this time, doubled when it crashes at once. */
const CRASH_PAUSE_MS = 2000;
/** A new window that takes longer isn't slow: it never comes. */
const WINDOW_LIMIT_MS = 60_000;
/** In one browser, before another one takes its place. */
const MOST_TRIES = 3;
const RETRY_PAUSE_MS = 200;
/** A page that was told to close has gone by then. */
const CLOSED_AFTER_MS = 1000;
/** So much later than the desktop we may hear that the browser has ended. */
const LATE_MS = 1000;
/** So long people type on without seeing that their window has gone. */
const SOON_MS = 4000;

export interface WindowsParts {
	browser: Browser;
	session: WebSession;
	messages: Messages;
	desktop(): Desktop;
	/** Settles once windows can be opened. */
	ready(): Promise<void>;
	bridgeFile: string;
	/** Known to each page from its first line on. */
	pageValues(): object;
	className(): string;
	onPage(page: ShellPage): void;
	onFocus(window: ShellWindow): void;
	onAllClosed(): void;
	/** `alert` and `confirm` of a page, which stands still until they are answered. */
	askUser(question: { type: string; message: string }): Promise<boolean>;
	log: Log;
}

export class Windows implements ShellWindows {
	private readonly open = new Set<Window>();
	private readonly dialogs = new Set<Window>();
	private focusBefore: number | null = null;
	private lastFocused: Window | null = null;
	/** When the end of the browser took the keyboard from somebody who was writing. */
	private takenAt = Number.NEGATIVE_INFINITY;
	private bridgeScript: string | null = null;

	constructor(private readonly parts: WindowsParts) {
		const { events } = parts.browser;
		events.on("event", (method, params: { targetId: string; status: string; errorCode: number }, session) => {
			if (method === "Target.targetCrashed") this._crashed(params);
			else this._withSession(session)?.page.receive(method, params as never);
		});
		events.on("detached", (session) => {
			const window = this._withSession(session);
			// One that is still being opened tries again, unless it shall be closed.
			if (!window?.isOpening || window.page.isLeaving) window?.destroy();
		});
		events.on("lost", () => {
			parts.log.error("The browser has ended unexpectedly; its windows are opened again");
			const focusedAt = this.lastFocused?.focusedAt ?? Number.NEGATIVE_INFINITY;
			// The desktop may tell first that the window has lost the keyboard
			this.takenAt = performance.now() - focusedAt < LATE_MS ? focusedAt : Number.NEGATIVE_INFINITY;
			for (const window of this.open) window.lose();
		});
		events.on("restored", () => {
			for (const window of this.open) window.reopen();
			inBackground(parts.log, "Giving the keyboard back to a window", this._focusAgain());
		});
		events.on("stray-page", (url, opener) => {
			const { page } = [...this.open].find((window) => window.targetId === opener) ?? {};
			if (url && !url.startsWith("about:")) page?.wantsWindow(url);
		});
	}

	create(options: WindowOptions): ShellWindow {
		return this._add(options, { isDialog: false });
	}

	/** A window of the shell's own: the application neither lists it nor lives on because of it. */
	createDialog(options: WindowOptions): ShellWindow {
		return this._add(options, { isDialog: true });
	}

	private _add(options: WindowOptions, { isDialog }: { isDialog: boolean }): Window {
		const { browser, session, messages, log } = this.parts;
		this.bridgeScript ??= `${RESTORE_STORAGE}\n${readFileSync(this.parts.bridgeFile, "utf8")}`;
		const pageValues = JSON.stringify(this.parts.pageValues());
		const onFault = (error: unknown) => log.error("A window failed", error);
		const page = new Page(
			{
				call: (method, params, options) => browser.call(method, params, options),
				abandonCalls: (...call) => browser.abandonCalls(...call),
				bridgeScript: `{ const pageValues = ${pageValues};\n${this.bridgeScript}\n}`,
				intercept: (target) => session.intercept(target),
				receive: (sender, message, stream) =>
					messages.receive(sender, message, (answer) => stream.send(packetsOf(answer))),
				onFault,
			},
			() => window.ready,
		);
		const parts: WindowParts = {
			screen: () => this.parts.desktop().screen,
			followPointer: (listener) => this.parts.desktop().followPointer(listener),
			className: this.parts.className(),
			open: (target, native) => this._openSurface(target, native),
			closeTarget: (targetId) => void this._closeTarget(targetId),
			setZoom: (windowId, factor) => browser.setZoom(windowId, factor),
			onFocus: (focused) => {
				this.lastFocused = focused;
				if (!isDialog) this.parts.onFocus(focused);
			},
			onClosed: (closed) => {
				this.open.delete(closed);
				this.dialogs.delete(closed);
				// Whoever got the keyboard from a window that was just closing sometimes hears no key. Notices never had it:
				// they go while somebody hides the window in front, which would come back.
				if (closed.isFocusable) for (const window of this.open) window.showFocus();
				if (!isDialog && this.all().length === 0) this.parts.onAllClosed();
			},
			rememberFocus: () => inBackground(log, "Remembering the focus", () => this._rememberFocus()),
			returnFocus: () => inBackground(log, "Returning the focus", () => this._returnFocus()),
			onFault,
		};
		if (!isDialog) this.parts.onPage(page);
		const window: Window = new Window(options, page, parts);
		this.open.add(window);
		if (isDialog) this.dialogs.add(window);
		page.signals.on("dialog", (dialog) =>
			inBackground(log, "A page's question", this._answer(window, dialog)),
		);
		return window;
	}

	all(): ShellWindow[] {
		return [...this.open].filter((window) => !this.dialogs.has(window));
	}
	of(page: ShellPage): Window | null {
		return [...this.open].find((window) => window.page === page) ?? null;
	}
	focused(): ShellWindow | null {
		return this.all().find((window) => window.isFocused) ?? null;
	}

	/** Large events are common, and putting one into packets takes longer than sending it. */
	broadcast(channel: string, value?: unknown, except?: ShellPage): void {
		const packets = Array.from(packetsOf(eventOf(channel, value)), (packet) => Buffer.from(packet));
		for (const window of this.open)
			if (!this.dialogs.has(window) && window.page !== except) window.page.sendPackets(packets);
	}

	/** Closes one after the other, up to the first that refuses. */
	async closeAll(): Promise<boolean> {
		for (const window of this.open) {
			const closed = new Promise<void>((resolve) => void window.once("closed", resolve));
			if (!window.tryClose()) return false;
			await closed;
		}
		return true;
	}

	mayLeave(session: string, frameId: string, url: string): boolean {
		return this._withSession(session)?.page.mayLeave(frameId, url) ?? false;
	}

	private _withSession(session: string): Window | undefined {
		return [...this.open].find(({ page }) => page.currentSession === session);
	}

	/** Tries until the window stands: browsers crash, and busy computers are slow. */
	private async _openSurface(window: Window, options: NativeWindowOptions): Promise<OpenedSurface> {
		await this.parts.ready();
		const { browser, log } = this.parts;
		for (let tries = 1; ; tries++) {
			await browser.whenReady();
			const { pid } = browser;
			try {
				return await this._tryToOpen(window, options);
			} catch (error) {
				if (window.isDestroyed) throw error;
				log.warn("A window is opened once more", error);
				if (tries % MOST_TRIES === 0 && browser.pid === pid) browser.replace();
				await pause(RETRY_PAUSE_MS);
			}
		}
	}

	private async _tryToOpen(
		{ page, isTransparent }: Window,
		options: NativeWindowOptions,
	): Promise<OpenedSurface> {
		const { browser, log } = this.parts;
		const { nativeWindows } = this.parts.desktop();
		const opened = await browser.openWindow(
			options.bounds,
			(session, targetId) => page.attach(session, targetId),
			nativeWindows ? undefined : "minimized",
		);
		const onFault = (error: unknown) => log.warn("A window refused a change", error);
		if (!nativeWindows) {
			return { opened, surface: new PlainWindow(browser, opened, options, onFault) };
		}
		const gone = new AbortController();
		const removers = [
			browser.events.on("lost", () => gone.abort()),
			browser.events.on("detached", (session) => {
				if (session === opened.session) gone.abort();
			}),
		];
		let painted: PaintedWindow | null = null;
		try {
			if (isTransparent) painted = await nativeWindows.createPainted(options.bounds);
			const givenUp = AbortSignal.any([gone.signal, AbortSignal.timeout(WINDOW_LIMIT_MS)]);
			const real = await nativeWindows.adopt(opened.title, options, givenUp);
			const surface = painted ? new TransparentWindow(real, painted, page, options, onFault) : real;
			return { opened, surface };
		} catch (error) {
			painted?.destroy();
			void this._closeTarget(opened.targetId);
			throw error;
		} finally {
			for (const remove of removers) remove();
		}
	}

	/** A browser that is just changing the page's document agrees, and forgets it: the page would stay, unseen, for ever. */
	private async _closeTarget(targetId: string): Promise<void> {
		const { browser } = this.parts;
		const close = () => browser.call("Target.closeTarget", { targetId }).catch(() => null); // closed by now
		while (await close()) await pause(CLOSED_AFTER_MS, undefined, { ref: false });
	}

	/** The window manager's close button and the page's own questions arrive the same way. */
	private async _answer(window: Window, dialog: { type: string; message: string }): Promise<void> {
		const reply = (accept: boolean) => window.page.call("Page.handleJavaScriptDialog", { accept });
		if (dialog.type !== "beforeunload") {
			await reply(await this.parts.askUser(dialog));
			return;
		}
		const { isLeaving } = window.page;
		await reply(isLeaving);
		if (!isLeaving) window.close();
	}

	private _crashed({
		targetId,
		status,
		errorCode,
	}: {
		targetId: string;
		status: string;
		errorCode: number;
	}): void {
		const window = [...this.open].find((one) => one.targetId === targetId);
		if (!window) return;
		const { page } = window;
		page.crashed(status, errorCode);
		const pauseMs = CRASH_PAUSE_MS * 2 ** Math.min(page.crashes - 1, 5);
		setTimeout(() => {
			if (page.isCrashed && !page.isDestroyed) page.reload();
		}, pauseMs).unref();
	}

	private async _rememberFocus(): Promise<void> {
		const active = await this.parts.desktop().input.activeWindow();
		if (active && active.pid !== this.parts.browser.pid) this.focusBefore = active.id;
	}
	/**
	 * Whoever was writing when the browser crashed goes on. The desktop has given the keyboard to the next program, which
	 * gets their words until then; after a while they are there because they want to.
	 */
	private async _focusAgain(): Promise<void> {
		const window = this.lastFocused;
		await window?.ready;
		const active = await this.parts.desktop().input.activeWindow();
		const isFree = !active || active.pid === this.parts.browser.pid;
		const isSoon = performance.now() - this.takenAt < SOON_MS;
		if (window?.isVisible && (isFree || isSoon)) window.focus();
	}
	private async _returnFocus(): Promise<void> {
		if (this.focusBefore !== null) await this.parts.desktop().input.activate(this.focusBefore);
	}
}
