import x11, { type Done, type Extensions, type XClient, type XDisplay, type XError, type XEvent } from "x11";
import type { Remover } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";

const ATOMS = [
	"ATOM",
	"ATOM_PAIR",
	"CARDINAL",
	"CLIPBOARD",
	"CLIPBOARD_MANAGER",
	"CORVALEN_TRANSFER",
	"INCR",
	"INTEGER",
	"MULTIPLE",
	"PRIMARY",
	"RESOURCE_MANAGER",
	"SAVE_TARGETS",
	"STRING",
	"TARGETS",
	"TEXT",
	"TIMESTAMP",
	"UTF8_STRING",
	"WM_CHANGE_STATE",
	"WM_CLASS",
	"WM_DELETE_WINDOW",
	"WM_HINTS",
	"WM_NAME",
	"WM_NORMAL_HINTS",
	"WM_PROTOCOLS",
	"WM_SIZE_HINTS",
	"WM_TAKE_FOCUS",
	"WM_TRANSIENT_FOR",
	"_MOTIF_WM_HINTS",
	"_NET_ACTIVE_WINDOW",
	"_NET_CLIENT_LIST",
	"_NET_CURRENT_DESKTOP",
	"_NET_FRAME_EXTENTS",
	"_NET_REQUEST_FRAME_EXTENTS",
	"_NET_SUPPORTED",
	"_NET_SUPPORTING_WM_CHECK",
	"_NET_WM_CM_S0",
	"_NET_WM_ACTION_MINIMIZE",
	"_NET_WM_DESKTOP",
	"_NET_WM_ICON",
	"_NET_WM_NAME",
	"_NET_WM_PID",
	"_NET_WM_PING",
	"_NET_WM_STATE",
	"_NET_WM_STATE_ABOVE",
	"_NET_WM_STATE_FULLSCREEN",
	"_NET_WM_STATE_HIDDEN",
	"_NET_WM_STATE_MAXIMIZED_HORZ",
	"_NET_WM_STATE_MAXIMIZED_VERT",
	"_NET_WM_STATE_SKIP_PAGER",
	"_NET_WM_STATE_SKIP_TASKBAR",
	"_NET_WM_USER_TIME",
	"_NET_WM_WINDOW_TYPE",
	"_NET_WM_WINDOW_TYPE_DIALOG",
	"_NET_WM_WINDOW_TYPE_NORMAL",
	"_NET_WM_WINDOW_TYPE_TOOLBAR",
	"_NET_WM_WINDOW_TYPE_UTILITY",
	"_NET_WORKAREA",
	"_GTK_WORKAREAS_D0",
] as const;
export type AtomName = (typeof ATOMS)[number];

export const EventMask = {
	buttonPress: 1 << 2,
	buttonRelease: 1 << 3,
	enterWindow: 1 << 4,
	leaveWindow: 1 << 5,
	pointerMotion: 1 << 6,
	exposure: 1 << 15,
	structure: 1 << 17,
	substructure: 1 << 19,
	substructureRedirect: 1 << 20,
	focusChange: 1 << 21,
	propertyChange: 1 << 22,
};

export const XErrorCode = { badWindow: 3, badMatch: 8, badDrawable: 9, badAccess: 10 };
/** Windows of other programs, and the browser's, may go at any moment: requests that come too late are normal. */
const LATE: (number | undefined)[] = [XErrorCode.badWindow, XErrorCode.badMatch, XErrorCode.badDrawable];

/** Up to here, atoms have the same number everywhere. */
const LAST_FIXED_ATOM = 68;
const PROCESS_ID = 2;

/** The one connection to the X server. When the server goes, what waits for it rejects and later requests do nothing. */
export class XConnection {
	isOpen = true;
	readonly x: XClient;
	readonly root: number;
	private readonly listeners = new Set<(event: XEvent) => void>();
	private readonly waiting = new Set<(error: Error) => void>();
	private readonly masks = new Map<number, number>();
	private readonly atoms = new Map<AtomName, number>();

	static async open(options: { display?: string; log: Log; onLost: () => void }): Promise<XConnection> {
		const display = await new Promise<XDisplay>((resolve, reject) => {
			const refuse = (cause: Error) => {
				const place = options.display ?? process.env.DISPLAY;
				reject(new Error(`No X server answers on the display "${place}": ${cause.message}`, { cause }));
			};
			// Without shared memory the library uses an ordinary socket.
			const client = x11.createClient({ display: options.display, shm: false }, (error, opened) =>
				error ? refuse(error) : resolve(opened),
			);
			client.on("error", refuse);
		});
		const connection = new XConnection(display, options.log, options.onLost);
		await Promise.all(ATOMS.map(async (name) => connection.atoms.set(name, await connection.intern(name))));
		return connection;
	}

	private constructor(
		readonly display: XDisplay,
		private readonly log: Log,
		private readonly onLost: () => void,
	) {
		this.x = display.client;
		this.root = display.screen[0]?.root ?? 0;
		// The library keeps the atoms of all connections in one table, but each server numbers its own.
		this.x.atoms = Object.fromEntries(
			Object.entries(this.x.atoms).filter(([, atom]) => atom <= LAST_FIXED_ATOM),
		);
		this.x.atom_names = Object.fromEntries(Object.entries(this.x.atoms).map(([name, atom]) => [atom, name]));
		this.x.on("event", (event) => {
			if (event.name === "DestroyNotify") this.masks.delete(event.wid);
			for (const listener of this.listeners) listener(event);
		});
		this.x.on("error", (error) => this._onError(error));
		this.x.on("end", () => this._end(true));
	}

	/** A request with an answer: `ask((done) => connection.x.QueryPointer(window, done))`. */
	ask<T>(request: (done: Done<T>) => void): Promise<T> {
		return new Promise<T>((resolve, reject) => {
			if (!this.isOpen) return reject(new Error("The connection to the X server has ended"));
			this.waiting.add(reject);
			request((error, value) => {
				this.waiting.delete(reject);
				if (error) reject(error);
				else resolve(value);
				return true;
			});
		});
	}

	/** Work that nobody waits for. What the end of the connection cuts short is no failure of its own. */
	inBackground(label: string, work: Promise<unknown>): void {
		const finished = work.catch((error: unknown) => {
			if (this.isOpen) throw error;
		});
		inBackground(this.log, label, finished);
	}

	extension<E extends keyof Extensions>(name: E): Promise<Extensions[E]> {
		return new Promise((resolve, reject) => {
			this.x.require(name, (error, extension) => (error ? reject(error) : resolve(extension)));
		});
	}

	/** Also of windows that don't say it themselves. */
	async processOf(window: number): Promise<number | undefined> {
		const resources = await this.extension("res");
		const [owner] = await this.ask<{ value: number[] }[]>((done) =>
			resources.QueryClientIds([{ client: window, mask: PROCESS_ID }], done),
		);
		return owner?.value[0];
	}

	onEvent(listener: (event: XEvent) => void): Remover {
		this.listeners.add(listener);
		return () => this.listeners.delete(listener);
	}

	/** Adds to the events that we hear of a window: a plain request would take back what another part asked for. */
	select(window: number, mask: number): void {
		const wanted = (this.masks.get(window) ?? 0) | mask;
		this.masks.set(window, wanted);
		this.x.ChangeWindowAttributes(window, { eventMask: wanted });
	}

	atom(name: AtomName): number {
		return this.atoms.get(name) ?? 0;
	}

	intern(name: string): Promise<number> {
		return this.ask<number>((done) => this.x.InternAtom(false, name, done));
	}

	/** Empty when the window or its property doesn't exist. */
	async read(window: number, property: AtomName): Promise<Buffer> {
		try {
			const read = (done: Done<{ data: Buffer }>) =>
				this.x.GetProperty(0, window, this.atom(property), 0, 0, 1 << 20, done);
			return (await this.ask(read)).data;
		} catch (error) {
			if (this.isOpen && (error as XError).error === XErrorCode.badWindow) return Buffer.alloc(0);
			throw error;
		}
	}

	async readNumbers(window: number, property: AtomName): Promise<number[]> {
		const data = await this.read(window, property);
		return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
	}

	async readTitle(window: number): Promise<string> {
		const title = await this.read(window, "_NET_WM_NAME");
		return title.length > 0 ? title.toString() : (await this.read(window, "WM_NAME")).toString("latin1");
	}

	setNumbers(window: number, property: AtomName, type: AtomName, values: number[]): void {
		this.x.ChangeProperty(0, window, this.atom(property), this.atom(type), 32, values);
	}

	/** The server's time, which comes with every change of a property: of a window of ours whose changes we hear. */
	async readClock(window: number): Promise<number> {
		const [property, type] = [this.atom("TIMESTAMP"), this.atom("INTEGER")];
		let clock = 0;
		const stopListening = this.onEvent((event) => {
			if (event.name === "PropertyNotify" && event.wid === window && event.atom === property)
				clock = event.time;
		});
		try {
			this.x.ChangeProperty(0, window, property, type, 32, []);
			await this.ask((done: Done<number>) => this.x.GetSelectionOwner(property, done));
			return clock; // the notice of the change came before this answer
		} finally {
			stopListening();
		}
	}

	/** A request to the window manager about a window. */
	tellManager(window: number, message: AtomName, values: number[]): void {
		this.x.SendClientMessage(this.root, window, this.atom(message), 32, values);
	}

	close(): void {
		if (this.isOpen) this._end(false);
	}

	private _onError(error: XError): void {
		if (!this.isOpen || LATE.includes(error.error)) return;
		if (error.error === undefined) this._end(true);
		else this.log.warn("The X server refused a request", { message: error.message });
	}

	private _end(isLost: boolean): void {
		if (!this.isOpen) return;
		this.isOpen = false;
		this.listeners.clear();
		for (const reject of this.waiting) reject(new Error("The connection to the X server has ended"));
		this.waiting.clear();
		this.x.terminate();
		if (isLost) {
			this.log.error("The X server is gone");
			this.onLost();
		}
	}
}
