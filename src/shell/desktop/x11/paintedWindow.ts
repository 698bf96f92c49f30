import type { XEvent } from "x11";
import type { PaintedPointerEvent, PaintedWindow } from "#shell/desktop/desktop.ts";
import { decodePng, type Picture } from "#shell/pictures/decodePng.ts";
import type { Point, Rect, Remover } from "#types/shell.ts";
import { EventMask, type XConnection } from "./connection.ts";
import { opaqueShape } from "./opaqueShape.ts";
import { pointerEvent } from "./pointerEvent.ts";
import type { ScreenLock } from "./screenLock.ts";
import { type ShapeExtension, setInputRegion, setShape } from "./shape.ts";

export interface PaintedWindowTools {
	connection: XConnection;
	shape: ShapeExtension;
	/** A true-colour visual of 32 bits, and the colour map that a window of it needs. */
	visual: number;
	colormap: number;
	hasCompositor(): boolean;
	lock: Pick<ScreenLock, "find">;
}
const POINTER_EVENTS =
	EventMask.buttonPress |
	EventMask.buttonRelease |
	EventMask.pointerMotion |
	EventMask.enterWindow |
	EventMask.leaveWindow;
/** On a change of size, what is painted keeps its place on the screen. */
const STATIC_GRAVITY = 10;
const [ABOVE, BELOW] = [0, 1];
/** One request carries at most 256 KB. */
const STRIP_BYTES = 250_000;
/** Denser than any shadow: a click beside a button is meant for the program below. */
const SHADOW = 128;

export class X11PaintedWindow implements PaintedWindow {
	readonly id: number;
	isVisible = false;
	private readonly gc: number;
	private picture: (Picture & { pixmap: number }) | null = null;
	private opaque: Rect[] | null = null;
	private isClickThrough = false;
	/** The edges that stayed where they were at the last change of size: frames of another size are laid against them. */
	private anchor = { isRight: false, isBottom: false };
	private readonly listeners = new Set<(event: PaintedPointerEvent) => void>();
	private readonly stopListening: Remover;

	constructor(
		private readonly tools: PaintedWindowTools,
		public bounds: Rect,
		private readonly onDestroy: () => void,
	) {
		const { connection, visual, colormap } = tools;
		const { x } = connection;
		this.id = x.AllocID();
		x.CreateWindow(
			this.id,
			connection.root,
			bounds.x,
			bounds.y,
			bounds.width,
			bounds.height,
			0,
			32,
			1,
			visual,
			{
				backgroundPixel: 0,
				borderPixel: 0,
				bitGravity: STATIC_GRAVITY,
				overrideRedirect: 1,
				colormap,
			},
		);
		x.ConfigureWindow(this.id, { stackMode: BELOW }); // until `raise`: new windows are the topmost, above a lock, too
		connection.select(this.id, POINTER_EVENTS | EventMask.exposure);
		this.gc = x.AllocID();
		x.CreateGC(this.gc, this.id, { graphicsExposures: 0 });
		this.stopListening = connection.onEvent((event) => this._onEvent(event));
	}

	paint(png: Uint8Array): void {
		const { x } = this.tools.connection;
		const picture = decodePng(png);
		const { width, height, pixels } = picture;
		let pixmap = this.picture?.pixmap;
		if (!pixmap || this.picture?.width !== width || this.picture.height !== height) {
			if (pixmap) this._free(pixmap);
			pixmap = x.AllocID();
			x.CreatePixmap(pixmap, this.id, 32, width, height);
		}
		const rows = Math.max(1, Math.floor(STRIP_BYTES / (width * 4)));
		for (let y = 0; y < height; y += rows) {
			const strip = pixels.subarray(y * width * 4, (y + rows) * width * 4);
			x.PutImage(2, pixmap, this.gc, width, Math.min(rows, height - y), 0, y, 0, 32, strip);
		}
		this.picture = { ...picture, pixmap };
		this.opaque = null;
		this.cut();
		this._copy();
	}

	setBounds(bounds: Rect): void {
		const before = this.bounds;
		this.bounds = { ...bounds, width: Math.max(1, bounds.width), height: Math.max(1, bounds.height) };
		const isResized = before.width !== bounds.width || before.height !== bounds.height;
		if (isResized)
			this.anchor = {
				isRight: before.x !== bounds.x && before.x + before.width === bounds.x + bounds.width,
				isBottom: before.y !== bounds.y && before.y + before.height === bounds.y + bounds.height,
			};
		this.tools.connection.x.ConfigureWindow(this.id, this.bounds);
		if (isResized) this.cut();
	}

	show(): void {
		this.isVisible = true;
		this.tools.connection.x.MapWindow(this.id);
		this.raise();
	}

	hide(): void {
		this.isVisible = false;
		this.tools.connection.x.UnmapWindow(this.id);
	}

	/** Above all but a locked screen. */
	raise(): void {
		const { connection, lock } = this.tools;
		const raising = lock.find().then((sibling) => {
			const place = sibling ? { sibling, stackMode: BELOW } : { stackMode: ABOVE };
			connection.x.ConfigureWindow(this.id, place);
		});
		connection.inBackground("Bringing a window to the front", raising);
	}

	setClickThrough(on: boolean): void {
		this.isClickThrough = on;
		this._takeMouse();
	}

	/** Where nothing is to be seen, a click is meant for the program below. */
	private _takeMouse(): void {
		const taken = this.picture && opaqueShape(this.picture, SHADOW);
		setInputRegion(this.tools.shape, this.id, this.isClickThrough ? [] : taken, this._origin());
	}

	shape(): Rect[] {
		if (!this.picture) return [];
		this.opaque ??= opaqueShape(this.picture);
		return this.opaque;
	}

	/** Without a compositor everything that is not opaque would be black: it is cut off. */
	cut(): void {
		const { shape, hasCompositor } = this.tools;
		setShape(shape, this.id, hasCompositor() ? null : this.shape(), this._origin());
		if (!this.isClickThrough) this._takeMouse();
	}

	onPointer(listener: (event: PaintedPointerEvent) => void): Remover {
		this.listeners.add(listener);
		return () => this.listeners.delete(listener);
	}

	destroy(): void {
		const { x } = this.tools.connection;
		this.isVisible = false;
		this.stopListening();
		this.listeners.clear();
		if (this.picture) this._free(this.picture.pixmap);
		this.picture = null;
		x.FreeGC(this.gc);
		x.DestroyWindow(this.id);
		this.onDestroy();
	}

	private _free(pixmap: number): void {
		const { x } = this.tools.connection;
		x.FreePixmap(pixmap);
		x.ReleaseID(pixmap); // a pill that grows needs a new one for each frame, and there are only two million
	}

	private _origin(): Point {
		const { width, height } = this.picture ?? this.bounds;
		return {
			x: this.anchor.isRight ? this.bounds.width - width : 0,
			y: this.anchor.isBottom ? this.bounds.height - height : 0,
		};
	}

	/** In one step, so that no half-drawn frame is seen. */
	private _copy(): void {
		if (!this.picture) return;
		const { pixmap, width, height } = this.picture;
		const { x, y } = this._origin();
		this.tools.connection.x.CopyArea(pixmap, this.id, this.gc, 0, 0, x, y, width, height);
	}

	private _onEvent(event: XEvent): void {
		if (!("wid" in event) || event.wid !== this.id) return;
		if (event.name === "Expose") return this._copy();
		const pointer = pointerEvent(event, this.bounds);
		if (pointer) for (const listener of this.listeners) listener(pointer);
	}
}
