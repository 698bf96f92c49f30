import type {
	NativeWindow,
	NativeWindowOptions,
	NativeWindows,
	PaintedWindow,
} from "#shell/desktop/desktop.ts";
import type { Rect } from "#types/shell.ts";
import { EventMask } from "./connection.ts";
import { type NativeWindowTools, X11Window } from "./nativeWindow.ts";

const MAP_LIMIT_MS = 300;
const MOST_TRIES = 5;

interface ParkedWindow {
	/** The browser has finished it, and the window manager has let go of it. */
	isReady: boolean;
	onMapped: () => void;
}

/** Catches the browser's new windows before anybody sees them, and hands them out by their first title. */
export class X11Windows implements NativeWindows {
	private browserPid: number | null = null;
	/** Never mapped, so nothing inside it is seen. */
	private readonly parkingLot: number;
	private readonly parked = new Map<number, ParkedWindow>();
	private readonly awaited = new Map<string, (window: number) => void>();

	constructor(
		private readonly tools: NativeWindowTools,
		private readonly painted: {
			create(bounds: Rect): Promise<PaintedWindow>;
			hasCompositor(): boolean;
		},
	) {
		const { connection } = tools;
		this.parkingLot = connection.x.AllocID();
		connection.x.CreateWindow(this.parkingLot, connection.root, 0, 0, 10, 10, 0, 0, 0, 0, {
			overrideRedirect: 1,
		});
		connection.select(connection.root, EventMask.substructure | EventMask.propertyChange);
		connection.onEvent((event) => {
			if (event.name === "CreateNotify" && event.parent === connection.root) {
				// Menus and hints place themselves. The browser gives its windows their size later.
				if (event.overrideRedirect) return;
				this._inBackground(this._catch(event.wid));
			} else if (event.name === "MapNotify" && event.event === event.wid) {
				this.parked.get(event.wid)?.onMapped();
				if (this.parked.has(event.wid)) this._inBackground(this._releaseDialog(event.wid));
			}
			if (event.name === "DestroyNotify") this.parked.delete(event.wid);
			else if (event.name === "PropertyNotify" && this.awaited.size > 0) this._onProperty(event);
		});
	}

	watchBrowser(pid: number): void {
		this.browserPid = pid;
	}

	async adopt(title: string, options: NativeWindowOptions, givenUp: AbortSignal): Promise<NativeWindow> {
		const window = await new Promise<number>((resolve, reject) => {
			const stop = () => {
				this.awaited.delete(title);
				reject(new Error(`The browser opened no window "${title}"`, { cause: givenUp.reason }));
			};
			if (givenUp.aborted) return stop();
			givenUp.addEventListener("abort", stop, { once: true });
			this.awaited.set(title, (found) => {
				givenUp.removeEventListener("abort", stop);
				resolve(found);
			});
			for (const parked of this.parked.keys()) this._inBackground(this._offer(parked));
			this._inBackground(this._offerManaged());
		});
		const isParked = this.parked.has(window);
		return new X11Window(this.tools, window, options, isParked ? () => this.parked.delete(window) : null);
	}

	createPainted(bounds: Rect): Promise<PaintedWindow> {
		return this.painted.create(bounds);
	}

	hasCompositor(): boolean {
		return this.painted.hasCompositor();
	}

	private async _catch(window: number): Promise<void> {
		if (this.browserPid === null) return;
		const { connection } = this.tools;
		const parked: ParkedWindow = { isReady: false, onMapped: () => {} };
		this.parked.set(window, parked);
		const process = await connection.processOf(window).catch(() => null); // gone again
		if (process !== this.browserPid) return void this.parked.delete(window);
		// The browser shows a window when it has written its own hints, which would replace ours.
		const mapped = new Promise<void>((resolve) => {
			const limit = setTimeout(resolve, MAP_LIMIT_MS);
			parked.onMapped = () => {
				clearTimeout(limit);
				resolve();
			};
		});
		connection.select(window, EventMask.structure | EventMask.propertyChange);
		await this._park(window);
		await mapped;
		parked.isReady = true;
		await this._offer(window);
	}

	/** A window manager that had already been asked to show the window takes it out again: it is caught anew. */
	private async _park(window: number): Promise<void> {
		const { connection, manager } = this.tools;
		for (let tries = 0; tries < MOST_TRIES && this.parked.has(window); tries++) {
			connection.x.ReparentWindow(window, this.parkingLot, 0, 0);
			await manager.catchUp();
			const inside = await connection.ask<{ children: number[] }>((done) =>
				connection.x.QueryTree(this.parkingLot, done),
			);
			if (inside.children.includes(window)) return;
		}
	}

	/** A file chooser or a question of the browser's own must be seen. */
	private async _releaseDialog(window: number): Promise<void> {
		const { connection } = this.tools;
		const [type] = await connection.readNumbers(window, "_NET_WM_WINDOW_TYPE");
		const [owner = 0] = await connection.readNumbers(window, "WM_TRANSIENT_FOR");
		if (type !== connection.atom("_NET_WM_WINDOW_TYPE_DIALOG") && owner === 0) return;
		if (this.parked.delete(window)) connection.x.ReparentWindow(window, connection.root, 0, 0);
	}

	private _onProperty({ wid, atom }: { wid: number; atom: number }): void {
		const { connection } = this.tools;
		const isTitle = atom === connection.atom("_NET_WM_NAME") || atom === connection.atom("WM_NAME");
		if (isTitle && this.parked.has(wid)) this._inBackground(this._offer(wid));
		if (wid === connection.root && atom === connection.atom("_NET_CLIENT_LIST"))
			this._inBackground(this._offerManaged());
	}

	/** Windows that were mapped before we could catch them, or whose process we could not tell. */
	private async _offerManaged(): Promise<void> {
		const { connection } = this.tools;
		const managed = await connection.readNumbers(connection.root, "_NET_CLIENT_LIST");
		await Promise.all(managed.map((window) => this._offer(window)));
	}

	private async _offer(window: number): Promise<void> {
		if (this.awaited.size === 0 || this.parked.get(window)?.isReady === false) return;
		const title = await this.tools.connection.readTitle(window);
		const take = this.awaited.get(title);
		this.awaited.delete(title);
		take?.(window);
	}

	private _inBackground(work: Promise<void>): void {
		this.tools.connection.inBackground("Watching for new windows", work);
	}
}
