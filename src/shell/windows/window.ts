import { setTimeout as pause } from "node:timers/promises";
import type { BrowserWindow } from "#shell/browser/browser.ts";
import { cancellable, Emitter } from "#shell/browser/emitter.ts";
import type { Page } from "#shell/browser/page.ts";
import type {
	Desktop,
	NativeWindow,
	NativeWindowOptions,
	NativeWindowState,
} from "#shell/desktop/desktop.ts";
import type {
	Rect,
	Remover,
	ShellScreen,
	ShellWindow,
	Size,
	WindowEvents,
	WindowOptions,
} from "#types/shell.ts";
import { RESIZABLE_EVENT } from "#utils/ipc/wire.ts";
import { PointerFeed } from "./pointerFeed.ts";

const MOVE_END_MS = 150;
const CLOSE_LIMIT_MS = 5000;
const MAXIMIZE_LIMIT_MS = 500;
/** A page that is minimised knows it by then, unless the computer is busy. */
const HIDING_MS = 1000;
const HIDING_LOOKS = 20;

export interface OpenedSurface {
	surface: NativeWindow;
	opened: BrowserWindow;
}
export interface WindowParts {
	screen(): ShellScreen;
	followPointer: Desktop["followPointer"];
	className: string;
	/** Opens the browser's window for the page and whatever shows it on the desktop. */
	open(window: Window, options: NativeWindowOptions): Promise<OpenedSurface>;
	closeTarget(targetId: string): void;
	setZoom(windowId: number, factor: number): Promise<void>;
	onFocus(window: Window): void;
	onClosed(window: Window): void;
	/** Remembers which window of another program has the keyboard, and gives it back. */
	rememberFocus(): void;
	returnFocus(): void;
	onFault(error: unknown): void;
}

let lastId = 0;

/**
 * Keeps what was asked of it, so that callers needn't wait for the window to exist,
 * and so that a new browser can show it again as it was.
 */
export class Window implements ShellWindow {
	readonly id = ++lastId;
	isDestroyed = false;
	isVisible = false;
	isMinimized = false;
	isMaximized = false;
	bounds: Rect;
	readonly isTransparent: boolean;
	minimumSize: Size;
	private title: string;
	private isClickThrough = false;
	private readonly pointer: PointerFeed;
	readonly hasDevTools: boolean;
	private readonly hasSpellcheck: boolean;
	private isFullscreenable: boolean;
	private isFullscreen = false;
	private readonly native: NativeWindowOptions;
	private leftAt = Number.NEGATIVE_INFINITY;
	/** It was out of sight since it last had the keyboard. */
	private isComingBack = false;
	private surface: NativeWindow | null = null;
	private opened: BrowserWindow | null = null;
	private opening: Promise<void>;
	/** Crashes of the browser are then a matter of whoever opens it. */
	isOpening = false;
	private hasPainted = false;
	private moveTimer: NodeJS.Timeout | undefined;
	private maximizeTimer: NodeJS.Timeout | undefined;
	private readonly events: Emitter<WindowEvents>;

	constructor(
		options: WindowOptions,
		readonly page: Page,
		private readonly parts: WindowParts,
	) {
		this.events = new Emitter(parts.onFault);
		this.isTransparent = options.transparent ?? false;
		this.isFullscreenable = options.fullscreenable ?? true;
		this.hasDevTools = options.devTools ?? false;
		this.hasSpellcheck = options.spellcheck ?? true;
		this.title = options.title ?? "";
		this.minimumSize = { width: options.minWidth ?? 0, height: options.minHeight ?? 0 };
		const { width, height } = options;
		this.bounds = { ...this._centred({ width, height }), ...withoutGaps({ x: options.x, y: options.y }) };
		this.native = {
			type: options.type ?? "normal",
			bounds: this.bounds,
			className: parts.className,
			skipTaskbar: options.skipTaskbar ?? false,
			allWorkspaces: options.allWorkspaces ?? false,
			alwaysOnTop: options.alwaysOnTop ?? false,
			resizable: options.resizable ?? true,
			minimizable: options.minimizable ?? true,
			maximizable: options.maximizable ?? true,
			minimumSize: this.minimumSize,
			focusable: options.focusable ?? true,
		};
		this.pointer = new PointerFeed(page, parts.followPointer, () => this.bounds);
		page.signals.on("first-paint", () => {
			if (this.hasPainted) return;
			this.hasPainted = true;
			this.events.emit("ready-to-show");
		});
		page.on("loaded", () => this._pageLoaded());
		this.opening = this._open();
		this.opening.catch((error: unknown) => {
			if (!this.isDestroyed) parts.onFault(error); // else it was closed as it opened
		});
	}

	get isFocused(): boolean {
		return this.surface?.state.isFocused ?? false;
	}
	/** When it had the keyboard last, by the clock of `performance`. */
	get focusedAt(): number {
		return this.isFocused ? performance.now() : this.leftAt;
	}
	get isFocusable(): boolean {
		return this.native.focusable;
	}
	/** By the user: a double click on the title bar. */
	get isMaximizable(): boolean {
		return this.native.resizable && this.native.maximizable;
	}
	get isResizable(): boolean {
		return this.native.resizable;
	}

	get targetId(): string | undefined {
		return this.opened?.targetId;
	}

	/** Settles when the window exists. */
	get ready(): Promise<void> {
		return this.opening;
	}

	private async _open(): Promise<void> {
		this.isOpening = true;
		const options = { ...this.native, bounds: this.bounds };
		const { surface, opened } = await this.parts.open(this, options).finally(() => {
			this.isOpening = false;
		});
		this.opened = opened;
		this.surface = surface;
		if (this.isDestroyed) return this._release();
		surface.configure({ ...this.native, bounds: this.bounds }); // changed while the browser was opening it
		surface.onChange((state, before) => this._changed(state, before));
		if (this.isClickThrough) surface.setClickThrough(true);
		if (this.isMaximized) surface.setMaximized(true);
		if (this.isVisible) surface.show({ takesFocus: false });
		if (this.isMinimized) surface.minimize();
	}

	/** The browser has gone; what the window was stays known. */
	lose(): void {
		if (this.isOpening) return;
		this.surface?.destroy();
		this.surface = null;
		this.opened = null;
		this.page.detach();
	}

	reopen(): void {
		if (this.isOpening) return;
		this.opening = this._open();
		this.opening.then(() => this.page.navigate()).catch(this.parts.onFault);
	}

	show(): void {
		this._appear({ takesFocus: this.native.focusable });
	}
	showWithoutFocus(): void {
		this._appear({ takesFocus: false });
	}
	private _appear(options: { takesFocus: boolean }): void {
		if (this.isDestroyed) return;
		const wasVisible = this.isVisible;
		this.isVisible = true;
		this._feedPointer();
		if (options.takesFocus) this.parts.rememberFocus();
		this.surface?.show(options);
		if (!wasVisible) this.events.emit("show");
	}

	hide(): void {
		if (!this.isVisible) return;
		this.isVisible = false;
		this._feedPointer();
		this.surface?.hide();
		this.events.emit("hide");
	}
	focus(): void {
		if (!this.native.focusable) return;
		this.parts.rememberFocus();
		this.surface?.focus();
	}
	blur(): void {
		this.parts.returnFocus();
	}
	/** The browser may have lost sight of who has the keyboard. */
	showFocus(): void {
		if (this.isFocused) void this.page.call("Page.bringToFront").catch(() => {}); // closed already
	}
	minimize(): void {
		this.surface?.minimize();
	}
	restore(): void {
		this.surface?.restore();
	}
	maximize(): void {
		this._setMaximized(true);
	}
	unmaximize(): void {
		this._setMaximized(false);
	}
	private _setMaximized(on: boolean): void {
		this.isMaximized = on;
		this.surface?.setMaximized(on);
		clearTimeout(this.maximizeTimer);
		this.maximizeTimer = setTimeout(() => {
			// Some desktops know no maximised windows.
			this.isMaximized = this.surface?.state.isMaximized ?? this.isMaximized;
			this._tellResizable();
		}, MAXIMIZE_LIMIT_MS).unref();
	}
	toggleFullscreen(): void {
		if (!this.isFullscreenable) return;
		this.isFullscreen = !this.isFullscreen;
		this.surface?.setFullscreen(this.isFullscreen);
	}
	async setZoom(factor: number): Promise<void> {
		if (this.opened) await this.parts.setZoom(this.opened.windowId, factor);
	}
	center(): void {
		this.setBounds(this._centred(this.bounds));
	}

	close(): void {
		this.tryClose();
	}
	/** False when a listener refused. */
	tryClose(): boolean {
		if (this.isDestroyed) return true;
		const request = cancellable();
		this.events.emit("close", request);
		if (request.isPrevented) return false;
		if (this.isDestroyed) return true;
		this.hide();
		this.page.isLeaving = true;
		// The page may still save something. Its end destroys the window.
		const timer = setTimeout(() => this.destroy(), CLOSE_LIMIT_MS);
		this.once("closed", () => clearTimeout(timer));
		void this._endPage().catch(() => this.destroy());
		return true;
	}

	/** The browser ends a busy page unheard, long before our limit: it has its last word before, and ends what it does. */
	private async _endPage(): Promise<void> {
		await this.page.call("Runtime.evaluate", { expression: "dispatchEvent(new Event('pagehide'))" });
		await this.page.call("Page.close");
	}

	destroy(): void {
		if (this.isDestroyed) return;
		this.isDestroyed = true;
		this.isVisible = false;
		this._feedPointer();
		clearTimeout(this.moveTimer);
		clearTimeout(this.maximizeTimer);
		this._release();
		this.page.destroy();
		this.events.emit("closed");
		this.parts.onClosed(this);
	}
	private _release(): void {
		if (this.opened) this.parts.closeTarget(this.opened.targetId);
		this.surface?.destroy();
		this.surface = null;
		this.opened = null;
	}

	setTitle(title: string): void {
		this.title = title;
		this._pageTitle();
	}
	setBounds(bounds: Partial<Rect>): void {
		const wanted = { ...this.bounds, ...withoutGaps(bounds) };
		wanted.width = Math.max(wanted.width, this.minimumSize.width);
		wanted.height = Math.max(wanted.height, this.minimumSize.height);
		this.bounds = wanted;
		this.surface?.setBounds(wanted);
		this.pointer.windowMoved();
	}
	setMinimumSize(size: Size): void {
		this.minimumSize = size;
		this._configure({ minimumSize: size });
		if (this.bounds.width < size.width || this.bounds.height < size.height) this.setBounds({});
	}
	setResizable(on: boolean): void {
		this._configure({ resizable: on });
		this._tellResizable();
	}
	setMinimizable(on: boolean): void {
		this._configure({ minimizable: on });
	}
	setMaximizable(on: boolean): void {
		this._configure({ maximizable: on });
	}
	setFullscreenable(on: boolean): void {
		this.isFullscreenable = on;
	}
	setFocusable(on: boolean): void {
		this._configure({ focusable: on });
	}
	setAlwaysOnTop(on: boolean): void {
		this._configure({ alwaysOnTop: on });
	}
	setAllWorkspaces(on: boolean): void {
		this._configure({ allWorkspaces: on });
	}
	setWindowButtonsVisible(): void {} // only macOS has buttons of its own
	setClickThrough(on: boolean): void {
		this.isClickThrough = on;
		this.surface?.setClickThrough(on);
		this._feedPointer();
	}
	private _feedPointer(): void {
		this.pointer.isRunning = this.isClickThrough && this.isVisible;
	}
	private _configure(change: Partial<NativeWindowOptions>): void {
		Object.assign(this.native, change);
		this.surface?.configure(change);
	}

	dropCloseGuards(): void {
		this.events.clear("close");
	}

	on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
		return this.events.on(event, listener);
	}
	once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): Remover {
		return this.events.once(event, listener);
	}

	private _changed(state: NativeWindowState, before: NativeWindowState): void {
		if (state.isMinimized !== this.isMinimized) {
			this.isMinimized = state.isMinimized;
			this.events.emit(state.isMinimized ? "minimize" : "restore");
			if (state.isMinimized) void this._keepAwake().catch(() => {}); // closed already
		}
		if (state.isMaximized !== this.isMaximized) {
			this.isMaximized = state.isMaximized;
			this._tellResizable();
		}
		if (state.isFocused !== before.isFocused) {
			if (!state.isFocused) this.leftAt = performance.now();
			this.events.emit(state.isFocused ? "focus" : "blur");
			if (state.isFocused) this.parts.onFocus(this);
		}
		if (state.isMinimized || !state.isVisible) this.isComingBack = true;
		else if (this.isComingBack && state.isFocused) {
			this.isComingBack = false;
			this.showFocus(); // some window managers give it the keyboard before it is in sight, which the browser ignores
		}
		const { bounds } = state;
		const isResized = bounds.width !== before.bounds.width || bounds.height !== before.bounds.height;
		if (isResized || bounds.x !== before.bounds.x || bounds.y !== before.bounds.y) {
			this.bounds = bounds;
			this.pointer.windowMoved();
			clearTimeout(this.moveTimer);
			this.moveTimer = setTimeout(() => this.events.emit(isResized ? "resized" : "moved"), MOVE_END_MS);
		}
	}

	/**
	 * A page that was just drawing when its window was minimised may wait with that until it is shown again. It hears nothing
	 * meanwhile, and what it records stands still. It goes on once it takes itself for seen.
	 */
	private async _keepAwake(): Promise<void> {
		const { page } = this;
		const ask = (expression: string) =>
			page.call("Runtime.evaluate", { expression }, { limitMs: HIDING_MS }).catch(() => null);
		for (let look = 0; look < HIDING_LOOKS && this.isMinimized; look++) {
			const answer = await ask("document.visibilityState");
			if (answer?.result.value === "hidden") return; // it draws no more
			if (answer) await pause(HIDING_MS);
			else {
				await page.call("Emulation.setFocusEmulationEnabled", { enabled: true });
				await ask("0");
				await page.call("Emulation.setFocusEmulationEnabled", { enabled: false });
			}
		}
	}

	/** The page brings a title of its own each time. */
	private _pageLoaded(): void {
		this._pageTitle();
		this._tellResizable();
		this.showFocus(); // the document that follows a crash doesn't
		if (!this.hasSpellcheck) {
			void this.page.run("document.documentElement.spellcheck = false").catch(() => {}); // closed already
		}
		// Without a gesture of the user the browser closes a window without asking its page.
		void this.page.call("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
	}
	private _tellResizable(): void {
		this.page.send(RESIZABLE_EVENT, this.isResizable && !this.isMaximized && !this.isTransparent);
	}
	private _pageTitle(): void {
		if (!this.title) return;
		void this.page.run(`document.title = ${JSON.stringify(this.title)}`).catch(() => {}); // set again once loaded
	}

	private _centred({ width, height }: Size): Rect {
		const screen = this.parts.screen();
		const { workArea } = screen.nearest(this.bounds ?? screen.cursor());
		return {
			x: Math.round(workArea.x + (workArea.width - width) / 2),
			y: Math.round(workArea.y + (workArea.height - height) / 2),
			width,
			height,
		};
	}
}

const withoutGaps = (bounds: Partial<Rect>): Partial<Rect> =>
	Object.fromEntries(Object.entries(bounds).filter(([, value]) => value !== undefined));
