import { setTimeout as pause } from "node:timers/promises";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { ClipboardManager } from "./clipboardManager.ts";

const MENU_CLOSES_MS = 500;
const MENU_POLL_MS = 20;

/** The window that the next words are meant for. */
export class PasteTarget {
	private pressed: Promise<number | null> | null = null;

	constructor(
		private readonly clipboard: Pick<ClipboardManager, "activeWindow" | "rememberNote">,
		private readonly windows: Pick<HeldWindows, "mainWindow">,
	) {}

	/** The overlay hears of the hotkey some moments later, when the user may already be elsewhere. */
	press(): void {
		this.pressed = this.find();
	}
	/** What was in front at the press that the overlay now follows; without one, what is. */
	take(): Promise<number | null> {
		const target = this.pressed ?? this.find();
		this.pressed = null;
		return target;
	}

	private find(): Promise<number | null> {
		this.clipboard.rememberNote();
		return this.windows.mainWindow?.isFocused ? this.findBehind() : this.clipboard.activeWindow();
	}
	/** The overlay's menu has the keyboard, and closes with the press that ends a dictation. */
	private async findBehind(): Promise<number | null> {
		const overlay = await this.clipboard.activeWindow();
		for (let waited = 0; overlay !== null && waited < MENU_CLOSES_MS; waited += MENU_POLL_MS) {
			await pause(MENU_POLL_MS);
			const next = await this.clipboard.activeWindow();
			if (next && next !== overlay) return next;
		}
		return null;
	}
}
