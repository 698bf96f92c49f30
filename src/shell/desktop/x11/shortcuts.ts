import { setTimeout as pause } from "node:timers/promises";
import type { Done, XError, XEvent } from "x11";
import type { ShellShortcuts } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import { type XConnection, XErrorCode } from "./connection.ts";
import { Modifier, parseXAccelerator, type XAccelerator } from "./xAccelerator.ts";

interface Shortcut extends XAccelerator {
	keycode: number;
	onPress: () => void;
}
const RELEASE_CHECK_MS = 20;
const CAPS_LOCK = 2;
const NUM_LOCK_KEY = 0xff7f;
/** The signs of an American keyboard from the key of Q on. A line end stands for a key in between. */
const PLACES = "qwertyuiop[]\n\nasdfghjkl;'`\n\\zxcvbnm,./";
const FIRST_PLACE = 24;
/** Keys that wait for a letter to stand on: their signs, and the symbols that they have in place of them. */
const DEAD_KEYS: Readonly<Record<string, number>> = {
	"`": 0xfe50,
	"´": 0xfe51,
	"^": 0xfe52,
	"~": 0xfe53,
	"¨": 0xfe57,
};
const OUR_MODIFIERS = Modifier.shift | Modifier.control | Modifier.alt | Modifier.super;

/** Keys that act wherever the focus is. The X server frees them when this process ends. */
export class X11Shortcuts implements ShellShortcuts {
	lastPressedAt = Number.NEGATIVE_INFINITY;
	private readonly shortcuts = new Set<Shortcut>();
	/** The keys that are held down now, and repeat what was heard already. */
	private readonly pressed = new Set<number>();
	/** One that was just plugged in repeats all keys, also the one by which that is noticed. */
	private isKeyboardNew = false;
	/** Symbols of each key, from the first key code on. */
	private keyboard: number[][] = [];
	/** Each state of Caps Lock and Num Lock is a combination of its own to the server. */
	private locks: number[] = [];

	constructor(
		private readonly connection: XConnection,
		private readonly log: Log,
	) {}

	async start(): Promise<void> {
		await this._readKeyboard();
		this.connection.onEvent((event) => this._onEvent(event));
	}

	async register(text: string, onPress: () => void): Promise<boolean> {
		const accelerator = parseXAccelerator(text);
		if (!accelerator) throw new Error(`"${text}" names no key`);
		const keycode = this._keycode(accelerator.keysyms);
		if (!keycode) throw new Error(`This keyboard has no key for "${text}"`);
		if (this.at(keycode, accelerator.modifiers)) return false;
		const shortcut = { ...accelerator, keycode, onPress };
		this.shortcuts.add(shortcut); // at once: a second request for the same key must not get through
		let isGranted = false;
		try {
			// Whoever has just chosen this key may still hold it.
			if (!this.pressed.has(keycode) && (await this._isDown(keycode))) this._hold(keycode);
			isGranted = await this._grab(shortcut);
		} finally {
			if (!isGranted) this.shortcuts.delete(shortcut);
		}
		return isGranted;
	}

	async unregister(text: string): Promise<void> {
		const shortcut = this._find(text);
		if (shortcut) await this._drop(shortcut);
	}

	async unregisterAll(): Promise<void> {
		await Promise.all([...this.shortcuts].map((shortcut) => this._drop(shortcut)));
	}

	isRegistered(text: string): boolean {
		return this._find(text) !== undefined;
	}

	/** No other program hears of a key that has one. */
	at(keycode: number, modifiers: number): Shortcut | undefined {
		return [...this.shortcuts].find((one) => one.keycode === keycode && one.modifiers === modifiers);
	}

	byPlace(text: string): string {
		const accelerator = parseXAccelerator(text);
		const sign = accelerator && PLACES[this._keycode(accelerator.keysyms) - FIRST_PLACE]?.trim();
		return sign ? text.replace(/[^+]+$/, sign.toUpperCase()) : text;
	}

	/** "Ctrl+R" and "Control+R" are the same. */
	private _find(text: string): Shortcut | undefined {
		const accelerator = parseXAccelerator(text);
		return [...this.shortcuts].find(
			({ keysyms, modifiers }) =>
				keysyms[0] === accelerator?.keysyms[0] && modifiers === accelerator?.modifiers,
		);
	}

	private async _drop(shortcut: Shortcut): Promise<void> {
		this.shortcuts.delete(shortcut);
		this._release(shortcut);
		await this._readKeys(); // an answer means that the server has freed the key
	}

	private async _readKeyboard(): Promise<void> {
		const { x, display } = this.connection;
		const { min_keycode: first, max_keycode: last } = display;
		const [keyboard, modifiers] = await Promise.all([
			this.connection.ask((done: Done<number[][]>) => x.GetKeyboardMapping(first, last - first + 1, done)),
			this.connection.ask((done: Done<number[][]>) => x.GetModifierMapping(done)),
		]);
		this.keyboard = keyboard;
		const numLockKey = this._keycode([NUM_LOCK_KEY]);
		const row = modifiers.findIndex((keys) => numLockKey !== 0 && keys.includes(numLockKey));
		const numLock = row < 0 ? 0 : 1 << row;
		this.locks = [...new Set([0, CAPS_LOCK, numLock, CAPS_LOCK | numLock])];
	}

	/**
	 * Plain symbols count before shifted ones and those of a second layout. Where no key has a sign, as on a keyboard with
	 * Cyrillic letters alone, its place counts.
	 */
	private _keycode(keysyms: number[]): number {
		const sign = String.fromCharCode(keysyms[0] ?? 0);
		const dead = this.keyboard.findIndex(([plain]) => plain !== undefined && plain === DEAD_KEYS[sign]);
		if (dead >= 0) return dead + this.connection.display.min_keycode;
		for (const keysym of keysyms)
			for (let column = 0; column < (this.keyboard[0]?.length ?? 0); column++) {
				const index = this.keyboard.findIndex((symbols) => symbols[column] === keysym);
				if (index >= 0) return index + this.connection.display.min_keycode;
			}
		const place = PLACES.indexOf(sign);
		return place < 0 ? 0 : place + FIRST_PLACE;
	}

	private async _grab(shortcut: Shortcut): Promise<boolean> {
		const { connection } = this;
		const { keycode, modifiers } = shortcut;
		const grabs = this.locks.map((lock) =>
			connection.ask((done: Done<unknown>) =>
				connection.x.GrabKey(connection.root, 0, modifiers | lock, keycode, 1, 1, done),
			),
		);
		const refused = (await Promise.allSettled(grabs)).find((grab) => grab.status === "rejected");
		if (!refused) {
			this._stopRepeating(shortcut);
			return true;
		}
		this._release(shortcut);
		if ((refused.reason as XError).error === XErrorCode.badAccess) return false;
		throw refused.reason;
	}

	/** With its first repetition a held key would take the keyboard again, and all that is typed until it is let go. */
	private _stopRepeating({ keycode, modifiers }: Shortcut): void {
		if (modifiers === 0) this.connection.x.ChangeKeyboardControl({ key: keycode, autoRepeatMode: 0 });
	}
	private _release({ keycode, modifiers }: Shortcut, locks = this.locks): void {
		const { x, root } = this.connection;
		for (const lock of locks) x.UngrabKey(root, keycode, modifiers | lock);
		if (modifiers === 0) x.ChangeKeyboardControl({ key: keycode, autoRepeatMode: 2 });
	}

	private _onEvent(event: XEvent): void {
		if (event.name === "MappingNotify") {
			this.isKeyboardNew = true;
			this.connection.inBackground("Reading the keyboard", this._onKeyboardChange());
		} else if (event.name === "KeyPress") {
			if (this.pressed.has(event.keycode)) return; // repeated while it is held
			const modifiers = event.buttons & OUR_MODIFIERS;
			const shortcut = this.at(event.keycode, modifiers);
			if (!shortcut) return;
			// Who types on before a key like F8 is up means the window in front. That might act when Shift+Escape is let go.
			if (modifiers === 0) this.connection.x.UngrabKeyboard(0);
			if (modifiers !== 0 || this.isKeyboardNew) this._hold(event.keycode); // else it doesn't repeat
			this.isKeyboardNew = false;
			this.lastPressedAt = performance.now();
			shortcut.onPress();
		}
	}

	/** Its release may be reported to the window in front, so the key itself is asked. */
	private _hold(keycode: number): void {
		this.pressed.add(keycode);
		const waitForRelease = async () => {
			while (await this._isDown(keycode)) await pause(RELEASE_CHECK_MS);
			this.pressed.delete(keycode);
		};
		this.connection.inBackground("Waiting for a key", waitForRelease());
	}

	private async _isDown(keycode: number): Promise<boolean> {
		const keys = await this._readKeys();
		return ((keys[keycode >> 3] ?? 0) & (1 << (keycode & 7))) !== 0;
	}
	private _readKeys(): Promise<Buffer> {
		return this.connection.ask((done: Done<Buffer>) => this.connection.x.QueryKeymap(done));
	}

	/** Another layout may have moved our keys. Programs that type for others cause this too, and change none of them. */
	private async _onKeyboardChange(): Promise<void> {
		const { locks } = this;
		for (const shortcut of this.shortcuts) this._stopRepeating(shortcut);
		await this._readKeyboard();
		const haveLocksMoved = locks.join() !== this.locks.join();
		const find = ({ keysyms, keycode }: Shortcut) => this._keycode(keysyms) || keycode;
		const moved = [...this.shortcuts].filter(
			(shortcut) => haveLocksMoved || find(shortcut) !== shortcut.keycode,
		);
		for (const shortcut of moved) this._release(shortcut, locks); // first: one may get another's key
		const grab = async (shortcut: Shortcut) => {
			shortcut.keycode = find(shortcut);
			if (!(await this._grab(shortcut))) this.log.warn("A shortcut's key now belongs to another program");
		};
		await Promise.all(moved.map(grab));
	}
}
