import type { XEvent } from "x11";
import type { NativeWindow, NativeWindowOptions, NativeWindowState } from "#shell/desktop/desktop.ts";
import type { Rect, Remover, Size } from "#types/shell.ts";
import { EventMask, type XConnection } from "./connection.ts";
import type { Pointer } from "./pointer.ts";
import { type ShapeExtension, setInputRegion, setShape } from "./shape.ts";
import { fitSize, stateAtoms, writeHints } from "./windowHints.ts";
import type { WindowManager } from "./windowManager.ts";

const ICON_DELAY_MS = 1000;

export interface NativeWindowTools {
	connection: XConnection;
	manager: WindowManager;
	shape: ShapeExtension;
	pointer: Pointer;
	/** As `_NET_WM_ICON` wants it; null leaves windows the one that their page brings. */
	readIcon(): Buffer | null;
}
/**
 * Parked: inside a window that is never shown. Leaving: hidden, but the window manager is still forgetting it,
 * and would wipe what we write for the next time.
 */
type Place = "parked" | "hidden" | "shown" | "leaving";

const isSame = (a: Rect, b: Rect) =>
	a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

/** A window of the browser's that we dress, show and hide. The browser itself takes it away when its page closes. */
export class X11Window implements NativeWindow {
	state: NativeWindowState;
	private readonly listeners = new Set<(state: NativeWindowState, before: NativeWindowState) => void>();
	private readonly stopListening: Remover;
	private stopMove: Remover = () => {};
	/** Our own changes that the window manager has not confirmed yet: older reports must not undo newer wishes. */
	private unconfirmed: Rect[] = [];
	/** Counts them, so that a place which takes two questions to read doesn't come after a newer one. */
	private reports = 0;
	private boundsBeforeMaximize: Rect | null = null;
	private isFullscreen = false;
	private iconTimer: NodeJS.Timeout | undefined;
	private place: Place;
	private isMapped = false;
	/** Until somebody wants it back, which may be at once. */
	private isMinimizing = false;
	private showAgain: (() => void) | null = null;
	private shape: Rect[] | null = null;
	/** Reports of our own changes that are still to come; any other is the browser's, which removes the shape. */
	private ownShapes = 0;

	constructor(
		private readonly tools: NativeWindowTools,
		readonly id: number,
		private options: NativeWindowOptions,
		/** Called when a parked window is shown for the first time; null for one that was on the screen already. */
		private readonly leaveParking: Remover | null,
	) {
		const { connection } = tools;
		const bounds = { ...options.bounds, ...fitSize(options.bounds, options) };
		this.state = { bounds, isVisible: false, isFocused: false, isMinimized: false, isMaximized: false };
		connection.select(id, EventMask.structure | EventMask.propertyChange | EventMask.focusChange);
		this.stopListening = connection.onEvent((event) => this._onEvent(event));
		this.place = "parked";
		if (!leaveParking) this._withdraw();
		this._dress();
		this._keepIcon();
		connection.x.ConfigureWindow(id, bounds);
	}

	onChange(listener: (state: NativeWindowState, before: NativeWindowState) => void): Remover {
		this.listeners.add(listener);
		return () => this.listeners.delete(listener);
	}

	show({ takesFocus }: { takesFocus: boolean }): void {
		this.isMinimizing = false;
		const wasShown = this.place === "shown"; // then the window manager says whether it is minimised
		if (this.place === "leaving") this.showAgain = () => this._show(takesFocus);
		else this._show(takesFocus);
		this._change({ isVisible: true, ...(!wasShown && { isMinimized: false }) });
	}

	private _show(takesFocus: boolean): void {
		const { connection } = this.tools;
		const { x } = connection;
		if (this.place === "parked") {
			this.leaveParking?.();
			x.UnmapWindow(this.id);
			x.ReparentWindow(this.id, connection.root, this.state.bounds.x, this.state.bounds.y);
		}
		const wasShown = this.place === "shown";
		this.place = "shown";
		this._dress();
		if (wasShown) this._tellState();
		else {
			connection.setNumbers(this.id, "_NET_WM_STATE", "ATOM", this._stateAtoms());
			x.ConfigureWindow(this.id, this.boundsBeforeMaximize ?? this.state.bounds);
		}
		// Zero says "don't focus me"; no value at all leaves it to the window manager.
		if (takesFocus) x.DeleteProperty(this.id, connection.atom("_NET_WM_USER_TIME"));
		else connection.setNumbers(this.id, "_NET_WM_USER_TIME", "CARDINAL", [0]);
		x.MapWindow(this.id);
		if (takesFocus) this.focus();
	}

	hide(): void {
		this.showAgain = null;
		if (this.place === "shown") this._withdraw();
		this._change({ isVisible: false, isFocused: false, isMinimized: false });
	}

	focus(): void {
		if (this.place !== "shown" || !this.options.focusable) return;
		this.tools.connection.inBackground("Focusing a window", this.tools.manager.activate(this.id));
	}

	minimize(): void {
		if (this.place !== "shown") return;
		this.isMinimizing = true;
		this.tools.connection.inBackground("Minimising a window", this._minimize());
	}
	private async _minimize(): Promise<void> {
		const { connection, manager } = this.tools;
		connection.tellManager(this.id, "WM_CHANGE_STATE", [3]);
		if (await manager.minimizes()) return;
		await manager.catchUp();
		await this._readState();
		if (!this.isMinimizing || this.place !== "shown" || this.state.isMinimized) return;
		this._withdraw(); // else nothing would happen
		this._change({ isFocused: false, isMinimized: true });
	}

	restore(): void {
		if (this.place === "shown" || this.state.isMinimized) this.show({ takesFocus: true });
	}

	setMaximized(on: boolean): void {
		if (on) this.boundsBeforeMaximize ??= this.state.bounds;
		else this.boundsBeforeMaximize = null;
		if (this.place === "shown") this._tellState();
		else this._change({ isMaximized: on });
	}

	setFullscreen(on: boolean): void {
		this.isFullscreen = on;
		if (this.place === "shown") this._tellState();
	}

	setBounds(change: Partial<Rect>): void {
		const wanted = { ...this.state.bounds, ...change };
		const bounds = { ...wanted, ...fitSize(wanted, this.options) };
		if (isSame(bounds, this.state.bounds)) return;
		const isResized = bounds.width !== this.state.bounds.width || bounds.height !== this.state.bounds.height;
		if (isResized && !this.options.resizable) this._dress(bounds); // its present size is the only one allowed
		this.unconfirmed.push(bounds);
		this.tools.connection.x.ConfigureWindow(this.id, bounds);
		this._change({ bounds });
	}

	configure(options: Partial<NativeWindowOptions>): void {
		this.options = { ...this.options, ...options };
		this._dress();
		if (this.place === "shown") this._tellState();
		if (options.allWorkspaces === false)
			this.tools.connection.inBackground("Keeping a window on its workspace", this._stayHere());
		this.setBounds(options.bounds ?? {});
	}

	setClickThrough(on: boolean): void {
		setInputRegion(this.tools.shape, this.id, on ? [] : null);
	}

	setShape(rects: Rect[] | null): void {
		if (!this.shape) this.tools.shape.SelectInput(this.id, 1);
		this.shape = rects;
		this.ownShapes++;
		setShape(this.tools.shape, this.id, rects);
	}

	/**
	 * The window follows the pointer until the button is released. The window manager can't do this for us:
	 * the browser holds the pointer while the button is down.
	 */
	startMove(): void {
		if (this.state.isMaximized || this.isFullscreen) return;
		this.stopMove();
		const { pointer } = this.tools;
		const start = pointer.read();
		const { x, y } = this.state.bounds;
		this.stopMove = pointer.followDrag((place) =>
			this.setBounds({ x: x + place.x - start.x, y: y + place.y - start.y }),
		);
	}

	destroy(): void {
		this.hide();
		this._forget();
	}

	private _forget(): void {
		clearTimeout(this.iconTimer);
		this.stopMove();
		this.stopListening();
		this.listeners.clear();
		this.unconfirmed = [];
	}

	private _withdraw(): void {
		const { connection } = this.tools;
		this.stopMove();
		connection.x.UnmapWindow(this.id);
		// Also sent by hand, so that a window manager forgets a window that was minimised.
		const notice = { name: "UnmapNotify", event: connection.root, wid: this.id, fromConfigure: false };
		connection.x.SendEvent(
			connection.root,
			0,
			EventMask.substructure | EventMask.substructureRedirect,
			notice,
		);
		this.place = "leaving";
		this.tools.connection.inBackground("Hiding a window", this._leave());
	}

	private _dress(bounds = this.state.bounds): void {
		writeHints(this.tools.connection, this.id, { ...this.options, bounds });
	}

	/** The browser puts the small icon of each page in its place. Ours can wait: the first windows need the time. */
	private _keepIcon(): void {
		clearTimeout(this.iconTimer);
		this.iconTimer = setTimeout(() => {
			this.tools.connection.inBackground("Setting a window's icon", this._setIcon());
		}, ICON_DELAY_MS).unref();
	}
	private async _setIcon(): Promise<void> {
		const { connection } = this.tools;
		const icon = this.tools.readIcon();
		if (!icon || icon.equals(await connection.read(this.id, "_NET_WM_ICON"))) return;
		connection.x.ChangeProperty(0, this.id, this._atom("_NET_WM_ICON"), this._atom("CARDINAL"), 32, icon);
	}

	private _stateAtoms(): number[] {
		const isMaximized = this.boundsBeforeMaximize !== null;
		const states = stateAtoms({ ...this.options, isMaximized, isFullscreen: this.isFullscreen });
		return states.filter(({ isOn }) => isOn).flatMap(({ atoms }) => atoms.map(this._atom));
	}

	private readonly _atom = (name: Parameters<XConnection["atom"]>[0]) => this.tools.connection.atom(name);

	/** A live window's state belongs to the window manager: it is asked, not written. */
	private _tellState(): void {
		const { connection } = this.tools;
		const isMaximized = this.boundsBeforeMaximize !== null;
		for (const { isOn, atoms } of stateAtoms({
			...this.options,
			isMaximized,
			isFullscreen: this.isFullscreen,
		})) {
			const [first = 0, second = 0] = atoms.map(this._atom);
			connection.tellManager(this.id, "_NET_WM_STATE", [isOn ? 1 : 0, first, second, 1]);
		}
		if (this.options.allWorkspaces) connection.tellManager(this.id, "_NET_WM_DESKTOP", [0xffffffff, 1]);
	}

	private async _stayHere(): Promise<void> {
		const { connection } = this.tools;
		const [desktop = 0] = await connection.readNumbers(connection.root, "_NET_CURRENT_DESKTOP");
		if (this.place === "shown") connection.tellManager(this.id, "_NET_WM_DESKTOP", [desktop, 1]);
		else connection.x.DeleteProperty(this.id, this._atom("_NET_WM_DESKTOP"));
	}

	private _onEvent(event: XEvent): void {
		if (event.name === "ShapeNotify") {
			if (event.window !== this.id || event.kind !== 0) return;
			if (this.ownShapes > 0) this.ownShapes--;
			else this.setShape(this.shape);
			return;
		}
		if (event.name === "DestroyNotify" && event.wid === this.id) return this._forget();
		if (!("wid" in event) || event.wid !== this.id) return;
		if (event.name === "ConfigureNotify") this._onConfigured(event);
		else if (event.name === "MapNotify" || event.name === "UnmapNotify") {
			this.isMapped = event.name === "MapNotify";
			if (this.isMapped) this.tools.connection.inBackground("Reading a window's place", this._readBounds());
		} else if (event.name === "FocusIn" || event.name === "FocusOut") {
			// Grabs (every hotkey press is one) and the pointer's mere presence are no change of focus.
			const isGrab = event.mode === 1 || event.mode === 2;
			const isElsewhere = event.detail === 2 || event.detail === 5;
			if (!isGrab && !isElsewhere) this._change({ isFocused: event.name === "FocusIn" });
		} else if (event.name === "PropertyNotify" && event.atom === this._atom("_NET_WM_ICON")) {
			this._keepIcon();
		} else if (event.name === "PropertyNotify" && event.atom === this._atom("_NET_WM_STATE")) {
			if (this.place === "shown")
				this.tools.connection.inBackground("Reading a window's state", this._readState());
		}
	}

	private async _leave(): Promise<void> {
		await this.tools.manager.catchUp();
		const wanted = this.unconfirmed.at(-1); // the manager may have let go of the window before it came to that
		if (wanted) this.tools.connection.x.ConfigureWindow(this.id, wanted);
		this.place = "hidden";
		this.showAgain?.();
		this.showAgain = null;
	}

	private async _readState(): Promise<void> {
		const states = await this.tools.connection.readNumbers(this.id, "_NET_WM_STATE");
		if (this.place !== "shown") return; // hiding clears the property, not what we remember
		const isMaximized = states.includes(this._atom("_NET_WM_STATE_MAXIMIZED_VERT"));
		if (isMaximized) this.boundsBeforeMaximize ??= this.state.bounds;
		else if (this.state.isMaximized) this.boundsBeforeMaximize = null; // else our own request is still under way
		this.isFullscreen = states.includes(this._atom("_NET_WM_STATE_FULLSCREEN"));
		this._change({ isMaximized, isMinimized: states.includes(this._atom("_NET_WM_STATE_HIDDEN")) });
	}

	private _onConfigured(event: Extract<XEvent, { name: "ConfigureNotify" }>): void {
		// A hidden window's place is what we last wanted; one that is just being framed stands anywhere.
		if (this.place !== "shown" || !this.isMapped) return;
		this.reports++;
		const { x, y, width, height } = event;
		const isSentByManager = ((event.rawData[0] ?? 0) & 0x80) !== 0;
		if (isSentByManager) this._confirm({ x, y, width, height });
		else this.tools.connection.inBackground("Reading a window's place", this._readBounds());
	}

	/** The server's own reports count from the manager's frame. */
	private async _readBounds(): Promise<void> {
		const { connection } = this.tools;
		const { x } = connection;
		const { reports } = this;
		const bounds = await Promise.all([
			connection.ask<{ destX: number; destY: number }>((done) =>
				x.TranslateCoordinates(this.id, connection.root, 0, 0, done),
			),
			connection.ask<Size>((done) => x.GetGeometry(this.id, done)),
		]).catch(() => null); // closed in the meantime
		if (!bounds || this.place !== "shown" || !this.isMapped || this.reports !== reports) return;
		const [{ destX, destY }, { width, height }] = bounds;
		this._confirm({ x: destX, y: destY, width, height });
	}

	private _confirm(bounds: Rect): void {
		const index = this.unconfirmed.findIndex((wanted) => isSame(wanted, bounds));
		this.unconfirmed.splice(0, index < 0 ? this.unconfirmed.length : index + 1);
		if (this.unconfirmed.length === 0) this._change({ bounds });
	}

	private _change(change: Partial<NativeWindowState>): void {
		const before = this.state;
		const state = { ...before, ...change };
		const { bounds, ...flags } = state;
		const hasChanged =
			!isSame(bounds, before.bounds) ||
			Object.entries(flags).some(([name, value]) => before[name as keyof typeof flags] !== value);
		if (!hasChanged) return;
		this.state = state;
		for (const listener of this.listeners) listener(state, before);
	}
}
