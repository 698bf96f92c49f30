import type { Extensions, XEvent } from "x11";
import type { ForeignWindow, Remover, ShellInput } from "#types/shell.ts";
import type { XConnection } from "./connection.ts";
import type { WindowManager } from "./windowManager.ts";

const ACTIVATE_LIMIT_MS = 500;
const MODIFIERS = [
	{ name: "Shift", mask: 1 },
	{ name: "Control", mask: 4 },
	{ name: "Alt", mask: 8 },
	{ name: "Super", mask: 64 },
	{ name: "AltGr", mask: 128 },
];

const ALL_DEVICES = 0;
const RAW_PRESSES = (1 << 13) | (1 << 15);
/** The keys of modifiers, by their places. */
const MODIFIER_KEYS = [37, 50, 62, 64, 66, 77, 92, 105, 108, 133, 134];
const LAST_BUTTON = 3;

/** The keyboard focus, as the window manager reports it. */
export class X11Input implements ShellInput {
	constructor(
		private readonly connection: XConnection,
		private readonly manager: WindowManager,
		/** Null where the server is too old for it. */
		private readonly devices: Extensions["xinput"] | null,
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
		const classNames = classes.toString("latin1").split("\0").filter(Boolean);
		return { id, pid: pid ?? null, classNames, title };
	}

	async activate(window: number): Promise<boolean> {
		const { connection } = this;
		const activeWindow = connection.atom("_NET_ACTIVE_WINDOW");
		let finish = (_isActive: boolean) => {};
		const changed = new Promise<boolean>((resolve) => {
			finish = resolve;
		});
		const check = async () => {
			if ((await this._activeId()) === window) finish(true);
		};
		const stopListening = connection.onEvent((event) => {
			if (event.name === "PropertyNotify" && event.wid === connection.root && event.atom === activeWindow)
				check().catch(() => finish(false));
		});
		const limit = setTimeout(() => finish(false), ACTIVATE_LIMIT_MS);
		try {
			await this.manager.activate(window);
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
		return MODIFIERS.filter(({ mask }) => (keyMask & mask) !== 0).map(({ name }) => name);
	}

	followPresses(onPress: () => void): Remover {
		const { connection, devices } = this;
		let latest = "";
		const hear = (event: XEvent) => {
			if (event.name !== "XIRawKeyPress" && event.name !== "XIRawButtonPress") return;
			const { name, detail, time } = event;
			const isMeant = name === "XIRawKeyPress" ? !MODIFIER_KEYS.includes(detail) : detail <= LAST_BUTTON;
			const press = `${name} ${detail} ${time}`; // each comes once for the device, and once for all of its kind
			if (isMeant && press !== latest) onPress();
			latest = press;
		};
		const stopListening = connection.onEvent(hear);
		const select = (mask: number) =>
			devices?.XISelectEvents(connection.root, { deviceId: ALL_DEVICES, mask });
		select(RAW_PRESSES);
		return () => {
			stopListening();
			if (connection.isOpen) select(0);
		};
	}

	private async _activeId(): Promise<number> {
		const [id = 0] = await this.connection.readNumbers(this.connection.root, "_NET_ACTIVE_WINDOW");
		return id;
	}
}
