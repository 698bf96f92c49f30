/*
 * Carries out window commands as updates sent to the browser, and keeps a state of its own beside
 * them. Most commands change that state and tell the listeners first, then send the update without
 * waiting for it. What the browser reports is merged into the same state.
 */
import type { Browser, BrowserWindow } from "#shell/browser/browser.ts";
import type { NativeWindow, NativeWindowOptions, NativeWindowState } from "#shell/desktop/desktop.ts";
import type { Rect, Remover } from "#types/shell.ts";

type Changed = (state: NativeWindowState, before: NativeWindowState) => void;

/** A window where only the browser can be asked: it can't be hidden, so that hiding minimises it. */
export class PlainWindow implements NativeWindow {
	state: NativeWindowState;
	private readonly listeners = new Set<Changed>();
	private readonly stopListening: Remover;

	constructor(
		private readonly browser: Browser,
		private readonly window: BrowserWindow,
		options: NativeWindowOptions,
		private readonly onFault: (error: unknown) => void,
	) {
		const { bounds } = options;
		this.state = { bounds, isVisible: false, isFocused: false, isMinimized: false, isMaximized: false };
		this.stopListening = browser.events.on("window", (windowId, change) => {
			// Focus on another window means that this one has lost it.
			if (windowId === window.windowId) this._change(change);
			else if (change.isFocused) this._change({ isFocused: false });
		});
	}

	get id(): number {
		return this.window.windowId;
	}

	onChange(listener: Changed): Remover {
		this.listeners.add(listener);
		return () => void this.listeners.delete(listener);
	}

	show({ takesFocus }: { takesFocus: boolean }): void {
		this._change({ isVisible: true });
		// Also applies a maximizing that was asked for while the window was hidden.
		this._update({ state: this.state.isMaximized ? "maximized" : "normal" });
		this._update({ focused: takesFocus });
	}
	hide(): void {
		this._change({ isVisible: false });
		this._update({ state: "minimized" });
	}
	focus(): void {
		this._update({ focused: true });
	}
	minimize(): void {
		this._change({ isMinimized: true });
		this._update({ state: "minimized" });
	}
	restore(): void {
		this._change({ isMinimized: false, isMaximized: false });
		this._update({ state: "normal" });
	}
	setMaximized(on: boolean): void {
		this._change({ isMaximized: on });
		// While hidden this is just remembered: either state would bring the minimised window back
		// into sight. show() sends it later.
		if (this.state.isVisible) this._update({ state: on ? "maximized" : "normal" });
	}
	setFullscreen(on: boolean): void {
		this._update({ state: on ? "fullscreen" : "normal" });
	}
	setBounds(bounds: Partial<Rect>): void {
		// Merged first, so that a change of x alone still sends all four values.
		this._change({ bounds: { ...this.state.bounds, ...bounds } });
		const { x: left, y: top, width, height } = this.state.bounds;
		this._update({ left, top, width, height });
	}
	configure(): void {}
	setClickThrough(): void {}
	setShape(): void {}
	startMove(): void {}
	destroy(): void {
		// Ends the listening and closes nothing: Window has the browser close the target itself.
		this.stopListening();
	}

	private _update(changes: object): void {
		// A failure is reported, but the state changed before it isn't taken back.
		this.browser.updateWindow(this.window.windowId, changes).catch(this.onFault);
	}

	private _change(change: Partial<NativeWindowState>): void {
		const before = this.state;
		// A new object each time, so that listeners can compare it with the former one.
		this.state = { ...before, ...change };
		for (const listener of this.listeners) listener(this.state, before);
	}
}
