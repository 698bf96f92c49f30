import { setTimeout as sleep } from "node:timers/promises";
import type { Page, PageFrame } from "#shell/browser/page.ts";
import type { Method, Params } from "#shell/browser/pipeClient.ts";
import type {
	NativeWindow,
	NativeWindowOptions,
	NativeWindowState,
	PaintedPointerEvent,
	PaintedWindow,
} from "#shell/desktop/desktop.ts";
import type { Rect, Remover } from "#types/shell.ts";

type Changed = (state: NativeWindowState, before: NativeWindowState) => void;

const DOUBLE_CLICK_MS = 400;
const DOUBLE_CLICK_PX = 5;
/** After a change of size the browser sometimes keeps the last frame to itself. */
const RESIZED_MS = 30;
/** No page that moves is quiet for so long. */
const QUIET_MS = 150;
/** For so long a busy browser may still deliver the former size, and its page have it. */
const SIZE_LIMIT_MS = 3000;
const FIT_POLL_MS = 5;
const EVENT_TYPES = {
	down: "mousePressed",
	up: "mouseReleased",
	move: "mouseMoved",
	enter: "mouseMoved",
	leave: "mouseMoved",
	wheel: "mouseWheel",
} as const;

/** What was pressed here stays ours until its release, also when the window lets clicks through meanwhile. */
const isHeld = ({ buttons, type }: Pick<PaintedPointerEvent, "buttons" | "type">) =>
	buttons > 0 || type === "up";

/**
 * The browser can't draw a transparent window. Its real window stays out of sight, and what the page looks like
 * is painted into a window of ours. Only while the keyboard is needed does the real one take its place, cut to shape.
 */
export class TransparentWindow implements NativeWindow {
	state: NativeWindowState;
	private isClickThrough = false;
	private frameTimer: NodeJS.Timeout | undefined;
	/** Of the last frame: each start has a number of its own. */
	private frameSession: number | undefined;
	private resizedAt = Number.NEGATIVE_INFINITY;
	private lastPress = { at: 0, x: 0, y: 0, count: 0 };
	/** The newest one, at its place on the screen. Null once the pointer has left. */
	private pointer: PaintedPointerEvent | null = null;
	/** Settles once the page is as large as its window: until then a place means another part of it. */
	private fitted: Promise<void> = Promise.resolve();
	private readonly listeners = new Set<Changed>();
	private readonly removers: Remover[];

	constructor(
		private readonly real: NativeWindow,
		private readonly painted: PaintedWindow,
		private readonly page: Page,
		private options: Pick<NativeWindowOptions, "focusable">,
		private readonly onFault: (error: unknown) => void,
	) {
		this.state = real.state;
		this.removers = [
			real.onChange((state) => {
				// It stands where we put it: a late report of the window manager must not move it back.
				if (this.options.focusable) this._change({ isFocused: state.isFocused });
			}),
			page.signals.on("frame", (frame) => this._paint(frame)),
			painted.onPointer((event) => {
				const { x, y } = this.state.bounds;
				this._point({ ...event, x: event.x + x, y: event.y + y });
			}),
		];
		this._call("Emulation.setDefaultBackgroundColorOverride", { color: { r: 0, g: 0, b: 0, a: 0 } });
		this._startFrames();
	}

	/** Begins with a frame of how the page looks now. */
	private _startFrames(): void {
		this._call("Page.stopScreencast", {});
		this.page.call("Page.startScreencast", { format: "png", everyNthFrame: 1 }).catch(() => {
			if (!this.page.isDestroyed) this._startFramesIn(QUIET_MS); // it is just loading another document
		});
	}
	private _startFramesIn(ms: number): void {
		clearTimeout(this.frameTimer);
		this.frameTimer = setTimeout(() => this._startFrames(), ms);
	}

	get id(): number {
		return this.options.focusable ? this.real.id : this.painted.id;
	}

	onChange(listener: Changed): Remover {
		this.listeners.add(listener);
		return () => void this.listeners.delete(listener);
	}

	show({ takesFocus }: { takesFocus: boolean }): void {
		if (!this.state.isVisible) this._startFrames();
		if (this.options.focusable) {
			this.real.setShape(this.painted.shape());
			this.real.show({ takesFocus });
			this.painted.hide();
		} else {
			this.painted.show();
			this.real.hide();
		}
		this._change({ isVisible: true, isFocused: false });
	}
	hide(): void {
		this.painted.hide();
		this.real.hide();
		this._change({ isVisible: false, isFocused: false });
	}
	focus(): void {
		this.real.focus();
	}
	minimize(): void {
		this.hide();
		this._change({ isMinimized: true });
	}
	restore(): void {
		this._change({ isMinimized: false });
		this.show({ takesFocus: false });
	}
	// Nobody can ask a window without a frame to fill the screen.
	setMaximized(): void {}
	setFullscreen(): void {}
	startMove(): void {}

	setBounds(change: Partial<Rect>): void {
		const before = this.state.bounds;
		const bounds = { ...before, ...change };
		this.real.setBounds(bounds);
		this.painted.setBounds(bounds);
		this._change({ bounds });
		if (bounds.width === before.width && bounds.height === before.height) return;
		this.fitted = this.fitted.then(() => this._fit()).catch(() => {}); // the page has gone
		// It grows under a resting pointer, which is then on another place of the page.
		if (this.pointer) this._point({ ...this.pointer, type: "move" });
		this.resizedAt = performance.now();
		this._startFramesIn(RESIZED_MS);
	}
	configure(options: Partial<NativeWindowOptions>): void {
		const wasFocusable = this.options.focusable;
		this.options = { ...this.options, ...options };
		this.real.configure(options);
		if (options.alwaysOnTop && this.painted.isVisible) this.painted.raise();
		if (this.state.isVisible && this.options.focusable !== wasFocusable) this.show({ takesFocus: false });
	}
	setClickThrough(on: boolean): void {
		this.isClickThrough = on;
		this.painted.setClickThrough(on);
		this.real.setClickThrough(on);
	}
	/** The page's own picture is the shape. */
	setShape(): void {}

	destroy(): void {
		clearTimeout(this.frameTimer);
		for (const remove of this.removers) remove();
		this.painted.destroy();
		this.real.destroy();
	}

	/**
	 * While earlier frames are on their way to a busy computer, the browser leaves later ones out, the last one too: only
	 * the first frame of a start is certain to show the page as it is.
	 */
	private _paint({ data, sessionId }: PageFrame): void {
		// Else the browser sends two, and waits for the next start: nobody sees what moves there.
		if (this.state.isVisible) this._call("Page.screencastFrameAck", { sessionId });
		const png = Buffer.from(data, "base64");
		const isFirst = sessionId !== this.frameSession;
		const isFormer = this._isOfFormerSize(png);
		this.frameSession = sessionId;
		if (!isFirst || isFormer) this._startFramesIn(QUIET_MS);
		if (isFormer) return;
		this.painted.paint(png);
		if (this.options.focusable && this.state.isVisible) this.real.setShape(this.painted.shape());
	}

	/** Right after a change of size the browser sends the page as it was, enlarged or made small. */
	private _isOfFormerSize(png: Buffer): boolean {
		const { width, height } = this.state.bounds;
		const shape = (png.readUInt32BE(16) * height) / (png.readUInt32BE(20) * width);
		return Math.abs(shape - 1) > 0.05 && performance.now() - this.resizedAt < SIZE_LIMIT_MS;
	}

	private async _fit(): Promise<void> {
		for (const end = performance.now() + SIZE_LIMIT_MS; performance.now() < end; await sleep(FIT_POLL_MS)) {
			const { cssLayoutViewport: view } = await this.page.call("Page.getLayoutMetrics");
			const { width, height } = this.state.bounds;
			// On a scaled display both are rounded.
			if (Math.abs(view.clientWidth - width) <= 1 && Math.abs(view.clientHeight - height) <= 1) return;
		}
	}

	/** At a place on the screen. */
	private _point(event: PaintedPointerEvent): void {
		this.pointer = event.type === "leave" ? null : event;
		if (!this.isClickThrough || isHeld(event)) void this.fitted.then(() => this._tell(event));
	}

	private _tell(event: PaintedPointerEvent): void {
		const { type, time, button, buttons, deltaX, deltaY, modifiers, ...place } = event;
		if (type === "down") {
			const { at, x, y, count } = this.lastPress;
			const isThere = Math.hypot(place.x - x, place.y - y) < DOUBLE_CLICK_PX;
			const isRepeated = isThere && (time - at) >>> 0 < DOUBLE_CLICK_MS; // that clock begins anew after 50 days
			this.lastPress = { at: time, x: place.x, y: place.y, count: isRepeated ? count + 1 : 1 };
		}
		const { alt, control, meta, shift } = modifiers;
		// What is pressed here is also released here: the page hears nothing of places outside.
		const { x, y, width, height } = this.state.bounds;
		const within = (place: number, size: number) =>
			isHeld({ buttons, type }) ? Math.max(0, Math.min(place, size - 1)) : place;
		this._call("Input.dispatchMouseEvent", {
			type: EVENT_TYPES[type],
			...(type === "leave"
				? { x: -1, y: -1 }
				: { x: within(place.x - x, width), y: within(place.y - y, height) }),
			button,
			buttons,
			clickCount: type === "down" || type === "up" ? this.lastPress.count : 0,
			modifiers: Number(alt) + 2 * Number(control) + 4 * Number(meta) + 8 * Number(shift),
			...(type === "wheel" && { deltaX, deltaY }),
		});
	}

	private _call<M extends Method>(method: M, params: Params<M>): void {
		this.page.call(method, params).catch((error: unknown) => {
			if (!this.page.isDestroyed && !this.page.isCrashed) this.onFault(error);
		});
	}

	private _change(change: Partial<NativeWindowState>): void {
		const before = this.state;
		this.state = { ...before, ...change };
		for (const listener of this.listeners) listener(this.state, before);
	}
}
