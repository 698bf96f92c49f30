import { setTimeout as pause } from "node:timers/promises";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { DictationPlace } from "#utils/insertion/dictationPlace.ts";
import type { ClipboardManager } from "./clipboardManager.ts";

const MENU_CLOSES_MS = 500;
const MENU_POLL_MS = 20;

/** Where the user was at the press that ends a dictation, until the overlay takes it for that dictation. */
export class PressedPlace {
	private pressed: Promise<DictationPlace> | null = null;

	constructor(
		private readonly clipboard: Pick<ClipboardManager, "placeOfStop">,
		private readonly windows: Pick<HeldWindows, "mainWindow">,
	) {}

	/** The overlay hears of the hotkey some moments later, when the user may already be elsewhere. */
	press(): void {
		this.pressed = this._find();
	}
	/** Of the press that the overlay now follows; without one, where the user is. */
	take(): Promise<DictationPlace> {
		const place = this.pressed ?? this._find();
		this.pressed = null;
		return place;
	}
	/** The next dictation begins, and whatever ended the one before needed no place. */
	forget(): void {
		this.pressed = null;
	}

	private _find(): Promise<DictationPlace> {
		return this.windows.mainWindow?.isFocused ? this._findBehind() : this.clipboard.placeOfStop();
	}
	/** The overlay's menu has the keyboard, and closes with the press that ends a dictation. */
	private async _findBehind(): Promise<DictationPlace> {
		const overlay = await this.clipboard.placeOfStop();
		let last = overlay;
		for (let waited = 0; overlay.window !== null && waited < MENU_CLOSES_MS; waited += MENU_POLL_MS) {
			await pause(MENU_POLL_MS);
			const next = await this.clipboard.placeOfStop();
			const isBehind = next.window && next.window !== overlay.window;
			if (isBehind && next.window === last.window) return next; // only now is it known which note is open there
			last = next;
		}
		return { window: null, noteId: null };
	}
}
