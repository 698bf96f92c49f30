import type { ForeignWindow, ShellInput } from "#types/shell.ts";
import type { XConnection } from "./connection.ts";
import type { WindowManager } from "./windowManager.ts";

const ACTIVATE_LIMIT_MS = 500;
const MODIFIERS = [
	{ name: "Shift", mask: 1 },
	{ name: "Control", mask: 4 },
	{ name: "Alt", mask: 8 },
	{ name: "Super", mask: 64 },
];

/** The keyboard focus, as the window manager reports it. */
export class X11Input implements ShellInput {
	constructor(
		private readonly connection: XConnection,
		private readonly manager: WindowManager,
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

	private async _activeId(): Promise<number> {
		const [id = 0] = await this.connection.readNumbers(this.connection.root, "_NET_ACTIVE_WINDOW");
		return id;
	}
}
