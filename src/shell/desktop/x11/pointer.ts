import type { Extensions } from "x11";
import type { Point, Remover } from "#types/shell.ts";
import type { XConnection } from "./connection.ts";

const DRAG_MS = 8;
const LEFT_BUTTON = 1 << 8;
/** Nobody follows the pointer: this is still fresh enough to know the display under it. */
const IDLE_MS = 250;
/** From then on a pointer that hasn't moved says itself when it does. */
const STILL_MS = 300;
/** But not when a program puts it elsewhere: whoever reads it then sees that after a second. */
const REST_MS = 1000;
/** Whoever reads more often drags something. */
const DRAG_READ_MS = 100;
const ALL_POINTERS = 1;
const RAW_MOTION = 1 << 17;

/** The pointer's place, read at once. The X server is asked for it no more often than it matters to somebody. */
export class Pointer {
	private place: Point = { x: 0, y: 0 };
	private movedAt = 0;
	private readAt = 0;
	private askedAt = 0;
	private isAsking = false;
	private isResting = false;
	private pauseMs = IDLE_MS;
	private timer: NodeJS.Timeout | undefined;
	/** Null where the server doesn't tell of movements. */
	private movements: Extensions["xinput"] | null = null;
	private readonly followers = new Set<(place: Point) => number>();

	constructor(private readonly connection: XConnection) {}

	async start(): Promise<void> {
		const { connection } = this;
		connection.onEvent((event) => {
			// The press of a hotkey tells the place, too, just when it decides where our windows appear.
			if (event.name === "KeyPress") this._moveTo({ x: event.rootx, y: event.rooty });
			else if (event.name === "XIRawMotion") this._wake();
		});
		const movements = await connection.extension("xinput").catch(() => null);
		if (movements) await connection.ask((done) => movements.XIQueryVersion(2, 2, done));
		this.movements = movements;
		await this._ask();
		this._refresh();
	}

	read(): Point {
		const now = performance.now();
		const isFresh = this.isResting && now - this.askedAt < REST_MS && now - this.readAt > DRAG_READ_MS;
		if (!isFresh) this._refresh();
		this.readAt = now;
		return { ...this.place };
	}

	/** The listener answers for how many milliseconds it can do without the next place. */
	follow(listener: (place: Point) => number): Remover {
		this.followers.add(listener);
		this._tell();
		return () => void this.followers.delete(listener);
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
		const timer = setInterval(() => void step().catch(stop), DRAG_MS);
		return stop;
	}

	stop(): void {
		clearTimeout(this.timer);
	}

	private _refresh(): void {
		this._lookLater();
		if (this.isAsking) return;
		this.isAsking = true;
		this.askedAt = performance.now();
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
		this._moveTo({ x: pointer.rootX, y: pointer.rootY });
		return (pointer.keyMask & LEFT_BUTTON) !== 0;
	}

	private _moveTo(place: Point): void {
		if (place.x === this.place.x && place.y === this.place.y) return;
		this.place = place;
		this._tell();
		this._wake();
	}

	private _tell(): void {
		const pauses = [...this.followers].map((follower) => follower({ ...this.place }));
		this.pauseMs = Math.min(IDLE_MS, ...pauses);
	}

	private _wake(): void {
		this.movedAt = performance.now();
		if (!this.isResting) return;
		this.isResting = false;
		this._selectMovements();
		this._refresh();
	}

	private _lookLater(): void {
		const isStill = performance.now() - this.movedAt > STILL_MS;
		if (isStill && !this.isResting && this.movements) {
			this.isResting = true;
			this._selectMovements();
		}
		const pauseMs = this.isResting ? 2 * REST_MS : isStill ? IDLE_MS : this.pauseMs;
		clearTimeout(this.timer);
		this.timer = setTimeout(() => this._refresh(), pauseMs).unref();
	}

	/** There are up to a thousand a second: only the first one after a rest is of use. */
	private _selectMovements(): void {
		const mask = this.isResting ? RAW_MOTION : 0;
		this.movements?.XISelectEvents(this.connection.root, { deviceId: ALL_POINTERS, mask });
	}
}
