/*
 * Creates painted windows on one X connection and keeps their outlines in step with the
 * compositor. A compositor counts as running while the selection `_NET_WM_CM_S0` has an owner.
 * `start` has to run first: it listens for changes of owner and asks for the present one. Each
 * answer is stored, then all living windows are cut anew, reading it through the callback that
 * `create` gave them.
 */
import type { Extensions } from "x11";
import type { PaintedWindow } from "#shell/desktop/desktop.ts";
import type { Rect } from "#types/shell.ts";
import type { XConnection } from "./connection.ts";
import { X11PaintedWindow } from "./paintedWindow.ts";
import type { ScreenLock } from "./screenLock.ts";
import type { ShapeExtension } from "./shape.ts";

const TRUE_COLOUR = 4;
/** A selection got an owner, or lost it with the owner's window or connection. */
const ANY_CHANGE = 1 | 2 | 4;

/** Makes painted windows and knows whether a compositor can show them half transparent. */
export class PaintedWindows {
	/**
	 * The window that owns the selection, 0 for none.
	 */
	private compositor = 0;
	/**
	 * Made with the first window and shared by the later ones.
	 */
	private colormap = 0;
	private readonly windows = new Set<X11PaintedWindow>();

	constructor(
		private readonly connection: XConnection,
		private readonly shape: ShapeExtension,
		private readonly lock: ScreenLock,
	) {}

	async start(fixes: Extensions["fixes"]): Promise<void> {
		const { connection } = this;
		const selection = connection.atom("_NET_WM_CM_S0");
		// Before the first question, so that a compositor starting in between isn't missed.
		fixes.SelectSelectionInput(connection.root, selection, ANY_CHANGE);
		connection.onEvent((event) => {
			if (event.name === "SelectionNotify" && event.selection === selection)
				this.connection.inBackground("Looking for a compositor", this._findCompositor());
		});
		await this._findCompositor();
	}

	hasCompositor(): boolean {
		return this.compositor !== 0;
	}

	async create(bounds: Rect): Promise<PaintedWindow> {
		const { connection, shape, lock } = this;
		const visuals = Object.entries(connection.display.screen[0]?.depths[32] ?? {});
		// The keys are the visuals' numbers as text; 0 means none was found.
		const visual = Number(visuals.find(([, { class: kind }]) => kind === TRUE_COLOUR)?.[0] ?? 0);
		if (!visual) throw new Error("This screen has no transparent windows");
		if (!this.colormap) {
			this.colormap = connection.x.AllocID();
			connection.x.CreateColormap(this.colormap, connection.root, visual, 0);
		}
		const tools = {
			connection,
			shape,
			lock,
			visual,
			colormap: this.colormap,
			hasCompositor: () => this.hasCompositor(),
		};
		// The callback runs only on `destroy`, when `window` has long been assigned.
		const window = new X11PaintedWindow(tools, bounds, () => this.windows.delete(window));
		this.windows.add(window);
		return window;
	}

	private async _findCompositor(): Promise<void> {
		const { connection } = this;
		const selection = connection.atom("_NET_WM_CM_S0");
		this.compositor = await connection.ask<number>((done) => connection.x.GetSelectionOwner(selection, done));
		for (const window of this.windows) window.cut();
	}
}
