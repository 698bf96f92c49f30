import type { Point, ShellScreen, ShellWindow } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import { keepInside } from "#utils/windows/placement.ts";

const MOVE_MS = 16;

export interface WindowOutcome {
	success: boolean;
	message?: string;
}

/** Moves a window after the pointer, from the press of the mouse button to its release. */
export class DragManager {
	private target: ShellWindow | null = null;
	private drag: { follow(): void; timer: NodeJS.Timeout } | null = null;

	constructor(
		private readonly desktop: { readonly screen: ShellScreen },
		private readonly log: Pick<Log, "debug" | "error">,
	) {}

	setTargetWindow(window: ShellWindow): void {
		this.target = window;
	}

	isDragActive(): boolean {
		return this.drag !== null;
	}

	/** On a busy computer the pointer is far from where it was pressed by the time that we hear of it. */
	async startWindowDrag(pressed: Point): Promise<WindowOutcome> {
		const { target } = this;
		if (!target || target.isDestroyed) return { success: false, message: "Window not available" };
		const grip = { x: pressed.x - target.bounds.x, y: pressed.y - target.bounds.y };
		const follow = () => this._follow(target, grip);
		this._letGo();
		this.drag = { follow, timer: setInterval(follow, MOVE_MS) };
		this.log.debug("🖱️ Window drag started", undefined, "window");
		return { success: true };
	}

	async stopWindowDrag(): Promise<WindowOutcome> {
		this.drag?.follow(); // a quick one is over before we have looked once
		this._letGo();
		this.log.debug("🖱️ Window drag stopped", undefined, "window");
		return { success: true };
	}

	cleanup(): void {
		this._letGo();
		this.target = null;
	}

	private _letGo(): void {
		clearInterval(this.drag?.timer);
		this.drag = null;
	}

	private _follow(window: ShellWindow, grip: Point): void {
		try {
			const { screen } = this.desktop;
			const pointer = screen.cursor();
			const wanted = { ...window.bounds, x: pointer.x - grip.x, y: pointer.y - grip.y };
			const { x, y } = keepInside(wanted, screen.nearest(pointer).workArea);
			window.setBounds({ x, y });
		} catch (error) {
			this.log.error("Error updating window position:", error);
			this._letGo();
		}
	}
}
