import { EventMask, type XConnection } from "./connection.ts";

/** For a window manager that doesn't know the question. */
const ANSWER_LIMIT_MS = 200;

/** What we ask of the window manager, whichever runs, and if any does. */
export class WindowManager {
	/** Never shown: only for our questions. */
	private readonly window: number;
	private readonly questions: (() => void)[] = [];

	constructor(private readonly connection: XConnection) {
		this.window = connection.x.AllocID();
		connection.x.CreateWindow(this.window, connection.root, -10, -10, 1, 1, 0, 0, 0, 0, {});
		connection.select(this.window, EventMask.propertyChange);
		const answer = connection.atom("_NET_FRAME_EXTENTS");
		connection.onEvent((event) => {
			if (event.name === "PropertyNotify" && event.wid === this.window && event.atom === answer)
				this.questions.shift()?.();
		});
	}

	/**
	 * Resolves once it has dealt with all that happened before. It works through a queue of its own, so a window
	 * that we have just hidden may still be shown by it, or lose what we have written for the next time.
	 */
	async catchUp(): Promise<void> {
		if (!(await this._isRunning())) return;
		await new Promise<void>((resolve) => {
			const finish = () => {
				clearTimeout(limit);
				resolve();
			};
			const limit = setTimeout(() => {
				this.questions.splice(this.questions.indexOf(finish), 1);
				resolve();
			}, ANSWER_LIMIT_MS);
			this.questions.push(finish);
			this.connection.tellManager(this.window, "_NET_REQUEST_FRAME_EXTENTS", []);
		});
	}

	/** False for one that has no minimised windows, as tiling ones, or that doesn't say so. */
	async minimizes(): Promise<boolean> {
		const { connection } = this;
		const known = await connection.readNumbers(connection.root, "_NET_SUPPORTED");
		return known.includes(connection.atom("_NET_WM_ACTION_MINIMIZE"));
	}

	/** Brings a window to the front with the keyboard focus. Gone windows are skipped. */
	async activate(window: number): Promise<void> {
		const { connection } = this;
		// Source 2: a request of the user's own making, which no protection against stolen focus turns down. Without the
		// time some take it for a program's own, and leave the keyboard where the mouse is.
		const time = await connection.readClock(this.window);
		connection.tellManager(window, "_NET_ACTIVE_WINDOW", [2, time, 0]);
		if (await this._isRunning()) return;
		connection.x.RaiseWindow(window);
		connection.x.SetInputFocus(window, 1);
	}

	private async _isRunning(): Promise<boolean> {
		const { connection } = this;
		return (await connection.readNumbers(connection.root, "_NET_SUPPORTING_WM_CHECK")).length > 0;
	}
}
