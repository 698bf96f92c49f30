import type { Point, Remover } from "#types/shell.ts";
import type { XConnection } from "./connection.ts";

const FOLLOW_MS = 8;
/** Nobody asked for a while: this is still fresh enough to know the display under the pointer. */
const IDLE_MS = 250;
const LEFT_BUTTON = 1 << 8;

/** The pointer's place, read at once. Each reading asks for a newer one, so that the load follows the demand. */
export class Pointer {
	private place: Point = { x: 0, y: 0 };
	private isAsking = false;
	private readonly idle = setInterval(() => this._refresh(), IDLE_MS).unref();

	constructor(private readonly connection: XConnection) {}

	async start(): Promise<void> {
		await this._ask();
	}

	read(): Point {
		this._refresh();
		return { ...this.place };
	}

	/** Reports each new place until the left button is released. */
	followDrag(onMove: (place: Point) => void): Remover {
		const stop = () => clearInterval(timer);
		const step = async () => {
			const { place } = this;
			const isDown = await this._ask();
			if (!isDown) return stop();
			if (place.x !== this.place.x || place.y !== this.place.y) onMove({ ...this.place });
		};
		const timer = setInterval(() => void step().catch(stop), FOLLOW_MS);
		return stop;
	}

	stop(): void {
		clearInterval(this.idle);
	}

	private _refresh(): void {
		if (this.isAsking) return;
		this.isAsking = true;
		this._ask()
			.catch(() => this.stop()) // the connection has ended, which is reported once for all
			.finally(() => {
				this.isAsking = false;
			});
	}

	private async _ask(): Promise<boolean> {
		const { connection } = this;
		const pointer = await connection.ask<{ rootX: number; rootY: number; keyMask: number }>((done) =>
			connection.x.QueryPointer(connection.root, done),
		);
		this.place = { x: pointer.rootX, y: pointer.rootY };
		return (pointer.keyMask & LEFT_BUTTON) !== 0;
	}
}
