/*
 * Watches and steers where the user's input goes: which window is active or under the pointer,
 * which keys are held, and when something is pressed. Questions go to the X server as requests,
 * while changes are heard through listeners on the shared connection, which are removed again when
 * a wait ends or the caller says so. Waits for other programs have a time limit, because those may
 * never answer.
 */
import { readFile } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { Extensions, PointerState, XEvent } from "x11";
import type { ForeignWindow, Press, Remover, ShellInput } from "#types/shell.ts";
import { EventMask, type XConnection } from "./connection.ts";
import type { ScreenLock } from "./screenLock.ts";
import type { X11Shortcuts } from "./shortcuts.ts";
import type { WindowManager } from "./windowManager.ts";
import { Modifier } from "./xAccelerator.ts";

const ACTIVATE_LIMIT_MS = 500;
const AWAKE_POLL_MS = 100;
const MODIFIERS = [
	{ name: "Shift", mask: 1 },
	{ name: "Control", mask: 4 },
	{ name: "Alt", mask: 8 },
	{ name: "Super", mask: 64 },
	{ name: "AltGr", mask: 128 },
];

const ALL_DEVICES = 0;
/**
 * The bits are the numbers of the XInput 2 events: raw key press 13, raw key release 14, raw
 * button press 15.
 */
const RAW_PRESSES = (1 << 13) | (1 << 14) | (1 << 15);
/** By their places. Some only lock, or lead to more letters. */
const MODIFIER_KEYS: Record<number, number> = {
	37: Modifier.control,
	50: Modifier.shift,
	62: Modifier.shift,
	64: Modifier.alt,
	66: 0,
	77: 0,
	92: 0,
	105: Modifier.control,
	108: 0,
	133: Modifier.super,
	134: Modifier.super,
};
const S_KEY = 39;
/**
 * Higher button numbers are how X reports the scroll wheel, which counts as no click.
 */
const LAST_BUTTON = 3;

/** The keyboard focus, as the window manager reports it. */
export class X11Input implements ShellInput {
	/**
	 * Numbers each ping, so that a late answer to an earlier one isn't taken for the current one.
	 */
	private pings = 0;

	constructor(
		private readonly connection: XConnection,
		private readonly manager: WindowManager,
		/** Null where the server is too old for it. */
		private readonly devices: Extensions["xinput"] | null,
		private readonly shortcuts: Pick<X11Shortcuts, "at">,
		private readonly lock: Pick<ScreenLock, "gone">,
	) {}

	isAvailable(): boolean {
		return this.connection.isOpen;
	}

	async activeWindow(): Promise<ForeignWindow | null> {
		const { connection } = this;
		const id = await this._activeId();
		if (id === 0) return null;
		const [[pid], classes, title] = await Promise.all([
			connection.readNumbers(id, "_NET_WM_PID"),
			connection.read(id, "WM_CLASS"),
			connection.readTitle(id),
		]);
		// The property holds strings that each end in a zero byte: "editor\0Editor\0" gives two
		// names, and the empty rest is filtered out.
		const classNames = classes.toString("latin1").split("\0").filter(Boolean);
		return { id, pid: pid ?? null, classNames, title };
	}

	/**
	 * Resolves to true once the window is the active one, or to false when the limit passes first.
	 * The listener is in place before the request, so a quick change isn't missed.
	 */
	async activate(window: number): Promise<boolean> {
		const { connection } = this;
		const activeWindow = connection.atom("_NET_ACTIVE_WINDOW");
		let finish = (_isActive: boolean) => {};
		const changed = new Promise<boolean>((resolve) => {
			finish = resolve;
		});
		const check = async () => {
			// Another active window settles nothing yet; the wanted one may still follow.
			if ((await this._activeId()) === window) finish(true);
		};
		const stopListening = connection.onEvent((event) => {
			if (event.name === "PropertyNotify" && event.wid === connection.root && event.atom === activeWindow)
				check().catch(() => finish(false));
		});
		const limit = setTimeout(() => finish(false), ACTIVATE_LIMIT_MS);
		try {
			await this.manager.activate(window);
			// A window that was active already may cause no change notice, so the state is looked
			// at once without one.
			await check();
			return await changed;
		} finally {
			clearTimeout(limit);
			stopListening();
		}
	}

	async heldModifiers(): Promise<string[]> {
		const { connection } = this;
		const { keyMask } = await connection.ask<{ keyMask: number }>((done) =>
			connection.x.QueryPointer(connection.root, done),
		);
		// A mask of 5, for example, is 1 + 4 and gives Shift and Control.
		return MODIFIERS.filter(({ mask }) => (keyMask & mask) !== 0).map(({ name }) => name);
	}

	/**
	 * Reports a press as "click", as "key", or as "aside" for keys that belong to modifiers,
	 * saving or shortcuts. Without the input extension nothing is selected.
	 */
	followPresses(onPress: (press: Press) => void): Remover {
		const { connection, devices } = this;
		let latest = "";
		const held = new Set<number>();
		// The pressed key is already in the held set here. Control (37) followed by S (39) gives
		// the control mask and counts as saving. Keys listed with 0 add nothing to the mask, but
		// being listed is enough to make them aside.
		const isAside = (key: number) => {
			const modifiers = [...held].reduce((mask, one) => mask | (MODIFIER_KEYS[one] ?? 0), 0);
			const isForDesktop = (modifiers & (Modifier.alt | Modifier.super)) !== 0;
			const isSaving = key === S_KEY && (modifiers & Modifier.control) !== 0;
			return (
				key in MODIFIER_KEYS || isForDesktop || isSaving || this.shortcuts.at(key, modifiers) !== undefined
			);
		};
		const follow = (event: XEvent) => {
			// Releases must be noted before the next line drops them, or a modifier would count as
			// held for good.
			if (event.name === "XIRawKeyRelease") held.delete(event.detail);
			if (event.name !== "XIRawKeyPress" && event.name !== "XIRawButtonPress") return;
			const { name, detail, time } = event;
			if (name === "XIRawKeyPress") held.add(detail);
			if (name === "XIRawButtonPress" && detail > LAST_BUTTON) return;
			const press = `${name} ${detail} ${time}`; // each comes once for the device, and once for all of its kind
			if (press !== latest)
				onPress(name === "XIRawButtonPress" ? "click" : isAside(detail) ? "aside" : "key");
			latest = press;
		};
		const stopListening = connection.onEvent(follow);
		const select = (mask: number) =>
			devices?.XISelectEvents(connection.root, { deviceId: ALL_DEVICES, mask });
		select(RAW_PRESSES);
		return () => {
			stopListening();
			if (connection.isOpen) select(0);
		};
	}

	async windowAtPointer(): Promise<number | null> {
		const { connection } = this;
		// Sent before the list of windows is asked for, so the answer tells where the pointer was
		// at the time of the call.
		const pointer = connection.ask<PointerState>((done) => connection.x.QueryPointer(connection.root, done));
		const programs = new Set(await connection.readNumbers(connection.root, "_NET_CLIENT_LIST"));
		const childrenOf = async (window: number) =>
			(await connection.ask<{ children: number[] }>((done) => connection.x.QueryTree(window, done))).children;
		// The window manager puts it into one or two frames
		for (let layer = [(await pointer).child], depth = 0; depth < 3 && layer[0]; depth++) {
			// The search starts with the root's child under the pointer and goes at most two
			// layers deeper. Over the bare root the child is 0, and the loop ends at once with
			// null.
			const found = layer.find((window) => programs.has(window));
			if (found) return found;
			layer = (await Promise.all(layer.map(childrenOf))).flat();
		}
		return null;
	}

	onClosed(window: number, run: () => void): Remover {
		this.connection.select(window, EventMask.structure);
		return this.connection.onEvent((event) => {
			if (event.name === "DestroyNotify" && event.wid === window) run();
		});
	}

	whenUnlocked(): Promise<void> {
		return this.lock.gone();
	}

	/**
	 * Resolves when the window's program answers a ping, or when the time is up; the caller can't
	 * tell which.
	 */
	async caughtUp(window: number, timeoutMs: number): Promise<void> {
		const { connection } = this;
		const [protocols, ping] = [connection.atom("WM_PROTOCOLS"), connection.atom("_NET_WM_PING")];
		if (!(await connection.readNumbers(window, "WM_PROTOCOLS")).includes(ping))
			return this._whenAwake(window, timeoutMs);
		await new Promise<void>((resolve) => {
			const finish = () => {
				clearTimeout(limit);
				stopListening();
				resolve();
			};
			const limit = setTimeout(finish, timeoutMs);
			// Window managers ask the same. The answer goes to the root window, with what was asked.
			const stopListening = connection.onEvent((event) => {
				if (event.name !== "ClientMessage" || event.message_type !== protocols) return;
				// All three values must match, since answers to other pings pass through the same
				// root window.
				if (event.data[0] === ping && event.data[1] === number && event.data[2] === window) finish();
			});
			const number = ++this.pings;
			connection.x.SendClientMessage(window, window, protocols, 32, [ping, number, window], 0);
		});
	}

	/** A program that answers no ping is at least known to wait for something, as it does between two keys, or not to. */
	private async _whenAwake(window: number, timeoutMs: number): Promise<void> {
		const pid = await this.connection.processOf(window);
		// Looks before each pause: with a limit of 250 it checks at about 0, 100 and 200 ms.
		for (let waited = 0; waited < timeoutMs; waited += AWAKE_POLL_MS) {
			const about = await readFile(`/proc/${pid}/stat`, "utf8").catch(() => "");
			// The program's name stands in brackets and may contain some itself, hence the last
			// one: "42 (my (app)) R 1" gives "R". An unreadable file counts as "S", so a process
			// that is gone or unknown ends the wait.
			const state = about.slice(about.lastIndexOf(")") + 2)[0] ?? "S";
			if (state === "S") return;
			await sleep(AWAKE_POLL_MS);
		}
	}

	private async _activeId(): Promise<number> {
		// A missing property reads as an empty list and becomes 0, the same as no active window.
		const [id = 0] = await this.connection.readNumbers(this.connection.root, "_NET_ACTIVE_WINDOW");
		return id;
	}
}
