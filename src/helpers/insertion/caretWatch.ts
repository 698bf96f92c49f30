import { setTimeout as pause } from "node:timers/promises";
import type { Press, Remover, ShellInput } from "#types/shell.ts";

/** The hotkey was pressed a moment before a dictation asks for its target, which takes a busy computer seconds. */
const OWN_PRESS_MS = 5000;
/** Later, the user has hardly left the cursor where the last text ended. */
const SAME_PLACE_MS = 120_000;
/** Until the window that was clicked has the keyboard. */
const FOCUS_MS = 150;
/** Sooner, no hand has left the place of the last click. */
const DOUBLE_CLICK_MS = 400;

/** A double click is one. */
interface NotedPress {
	kind: Press;
	at: number;
	isHarmless: boolean;
	/** Which has got it, once that is known. */
	window?: number;
}

/**
 * The last text of each window whose cursor still stands where that text ended: nobody has typed or clicked there since, but
 * to dictate again.
 */
export class CaretWatch {
	private presses: NotedPress[] = [];
	private readonly ends = new Map<number, { text: string; at: number; forget: Remover }>();
	private stop: Remover | undefined;

	constructor(
		private readonly input: () => Pick<
			ShellInput,
			"followPresses" | "onClosed" | "activeWindow" | "windowAtPointer"
		>,
	) {}

	/** Before a text is pasted: people press Return as soon as they see it. */
	follow(): void {
		this.stop ??= this.input().followPresses?.((kind) => this._notePress(kind));
	}
	/** The time, once all presses until now are noted: the system tells of them in order. */
	async now(): Promise<number> {
		if (this.stop)
			await this.input()
				.activeWindow()
				.catch(() => null);
		return performance.now();
	}
	/** A text has ended in this window, for which the last key was pressed `at` that time. */
	begin(window: number, text: string, at: number): void {
		this.ends.get(window)?.forget();
		this.follow();
		if (!this.stop) return; // where the system doesn't tell of presses, nobody knows
		const forget = () => {
			clearTimeout(limit);
			stopWaiting?.();
			this.ends.delete(window);
		};
		const expire = () => {
			forget();
			this.rest();
		};
		const stopWaiting = this.input().onClosed?.(window, expire);
		const limit = setTimeout(expire, SAME_PLACE_MS).unref();
		this.ends.set(window, { text, at, forget });
	}
	/** Nobody asks for presses any more, unless a text has ended somewhere. */
	rest(): void {
		if (this.ends.size > 0) return;
		this.stop?.();
		this.stop = undefined;
		this.presses = [];
	}
	private _notePress(kind: Press): void {
		const at = performance.now();
		const last = this.presses.at(-1);
		if (kind === "click" && last?.kind === kind && at - last.at < DOUBLE_CLICK_MS) {
			last.at = at;
			return;
		}
		const press: NotedPress = { kind, at, isHarmless: kind === "aside" };
		this.presses.push(press);
		const find = async () => {
			const input = this.input();
			// One that closes with the click leaves the keyboard to the text
			const clicked = kind === "click" ? await input.windowAtPointer?.() : null;
			if (kind === "click" && !clicked) await pause(FOCUS_MS, undefined, { ref: false });
			press.window = clicked ?? (await input.activeWindow())?.id;
		};
		if (!press.isHarmless) find().catch(() => {}); // then it counts everywhere
	}

	/** A dictation begins or ends: its key is the last one that was pressed. */
	excuseLastPress(): void {
		const last = this.presses.at(-1);
		if (last && performance.now() - last.at < OWN_PRESS_MS) last.isHarmless = true;
	}
	/** What stands right before the cursor; empty when that isn't known. */
	textBefore(window: number): string {
		const end = this.ends.get(window);
		if (!end) return "";
		const hasMoved = this.presses.some(
			(press) => press.at > end.at && !press.isHarmless && (press.window ?? window) === window,
		);
		return hasMoved ? "" : end.text;
	}
}
