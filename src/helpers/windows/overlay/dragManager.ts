import type { Point, ShellScreen, ShellWindow } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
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
	private timer: NodeJS.Timeout | undefined;

	constructor(
		private readonly desktop: { readonly screen: ShellScreen },
		private readonly log: Pick<Log, "debug" | "error">,
	) {}

	setTargetWindow(window: ShellWindow): void {
		this.target = window;
	}

	isDragActive(): boolean {
		return this.timer !== undefined;
	}

	async startWindowDrag(): Promise<WindowOutcome> {
		const { target } = this;
		if (!target || target.isDestroyed) return { success: false, message: "Window not available" };
		try {
			const pointer = this.desktop.screen.cursor();
			const grip = { x: pointer.x - target.bounds.x, y: pointer.y - target.bounds.y };
			this.letGo();
			this.timer = setInterval(() => this.follow(target, grip), MOVE_MS);
			this.log.debug("🖱️ Window drag started", undefined, "window");
			return { success: true };
		} catch (error) {
			this.log.error("Failed to start window drag:", error);
			return { success: false, message: errorMessage(error) };
		}
	}

	async stopWindowDrag(): Promise<WindowOutcome> {
		this.letGo();
		this.log.debug("🖱️ Window drag stopped", undefined, "window");
		return { success: true };
	}

	cleanup(): void {
		this.letGo();
		this.target = null;
	}

	private letGo(): void {
		clearInterval(this.timer);
		this.timer = undefined;
	}

	private follow(window: ShellWindow, grip: Point): void {
		try {
			const { screen } = this.desktop;
			const pointer = screen.cursor();
			const wanted = { ...window.bounds, x: pointer.x - grip.x, y: pointer.y - grip.y };
			const { x, y } = keepInside(wanted, screen.nearest(pointer).workArea);
			window.setBounds({ x, y });
		} catch (error) {
			this.log.error("Error updating window position:", error);
			this.letGo();
		}
	}
}
