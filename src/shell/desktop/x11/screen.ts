/*
 * Keeps a list of the displays in memory and answers questions about it at once, without asking
 * the X server. `start` subscribes to changes and then reads for the first time; later events
 * cause a full read again. A read builds a new list from the RandR answers, the work areas and the
 * font resolution, and tells the listeners only if something differs. The lookups all go through
 * `_best`, so they need a `start` that has finished.
 */
import type { Done, Extensions } from "x11";
import type { Display, Point, Rect, Remover, ShellScreen } from "#types/shell.ts";
import { distance } from "#utils/windows/placement.ts";
import { EventMask, type XConnection } from "./connection.ts";
import { overlap, sharedArea } from "./geometry.ts";
import type { Pointer } from "./pointer.ts";

const SCREEN_CHANGE = 1;
/** Some window managers tell the work area of each display, all of them one around all displays. */
const WORK_AREAS = ["_GTK_WORKAREAS_D0", "_NET_WORKAREA"] as const;

/**
 * A remainder of fewer than four numbers is dropped: eight numbers give two rectangles, six give
 * one, none give none.
 */
function rectsOf(numbers: number[]): Rect[] {
	const rects: Rect[] = [];
	for (let at = 0; at + 4 <= numbers.length; at += 4) {
		const [x = 0, y = 0, width = 0, height = 0] = numbers.slice(at);
		rects.push({ x, y, width, height });
	}
	return rects;
}
/**
 * An area without width would share 0 of its 0 pixels and so pass as inside; the first test rules
 * that out.
 */
const isInside = (area: Rect, bounds: Rect): boolean =>
	area.width > 0 && sharedArea(area, bounds) === area.width * area.height;

/** The displays as the X server arranges them, in pixels; work areas leave out panels and docks. */
export class X11Screen implements ShellScreen {
	/**
	 * Replaced as a whole, not changed in place, so a list that `displays` has handed out stays as
	 * it was.
	 */
	private present: Display[] = [];
	private readonly listeners = new Set<() => void>();

	constructor(
		private readonly connection: XConnection,
		private readonly randr: Extensions["randr"],
		private readonly pointer: Pointer,
		/** What the variable GDK_SCALE says. */
		private readonly toolkitScale: number,
	) {}

	async start(): Promise<void> {
		const { connection } = this;
		// Subscribed before the first read, so that a change in the middle of it causes another
		// one.
		connection.select(connection.root, EventMask.propertyChange);
		this.randr.SelectInput(connection.root, SCREEN_CHANGE);
		connection.onEvent((event) => {
			const isWorkArea =
				event.name === "PropertyNotify" &&
				event.wid === connection.root &&
				WORK_AREAS.some((name) => event.atom === connection.atom(name));
			if (isWorkArea || event.name === "RRScreenChangeNotify")
				this.connection.inBackground("Reading the displays", this._read());
		});
		await this._read();
	}

	displays(): Display[] {
		return this.present;
	}

	primary(): Display {
		return this._best((display) => (display.isPrimary ? 1 : 0));
	}

	nearest(point: Point): Display {
		// Negated because `_best` takes the highest rating: a distance of 20 rates -20 and beats
		// one of 300.
		return this._best((display) => -distance(display.bounds, point));
	}

	matching(rect: Rect): Display {
		const best = this._best((display) => sharedArea(display.bounds, rect));
		const middle = { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 };
		// When nothing is shared all displays rate 0 and `_best` would return the first, however
		// far away it is.
		return sharedArea(best.bounds, rect) > 0 ? best : this.nearest(middle);
	}

	cursor(): Point {
		return this.pointer.read();
	}

	onChange(listener: () => void): Remover {
		this.listeners.add(listener);
		return () => void this.listeners.delete(listener);
	}

	/** The first of the best: displays keep the system's order. */
	private _best(rate: (display: Display) => number): Display {
		// Without a start value `reduce` throws on an empty list; `_read` therefore leaves at
		// least one display in it.
		return this.present.reduce((best, display) => (rate(display) > rate(best) ? display : best));
	}

	private async _read(): Promise<void> {
		const { connection, randr } = this;
		const { root } = connection;
		const [{ crtcs }, primaryOutput, resources, ...workAreas] = await Promise.all([
			connection.ask((done: Done<{ crtcs: number[] }>) => randr.GetScreenResourcesCurrent(root, done)),
			connection.ask((done: Done<number>) => randr.GetOutputPrimary(root, done)),
			connection.read(root, "RESOURCE_MANAGER"),
			...WORK_AREAS.map((name) => connection.readNumbers(root, name)),
		]);
		const found = await Promise.all(
			crtcs.map(async (id) => {
				const crtc = await connection.ask((done: Done<Rect & { output: number[] }>) =>
					randr.GetCrtcInfo(id, 0, done),
				);
				return { id, ...crtc };
			}),
		);
		// In the order of `WORK_AREAS`. Of `_NET_WORKAREA`, which has a rectangle for each virtual
		// desktop, only the first is used.
		const [ofDisplays = [], [ofAll] = []] = workAreas.map(rectsOf);
		// As the browser works it out.
		const dpi = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources.toString("latin1"))?.[1] ?? 96);
		const displays = found
			.filter((crtc) => crtc.width > 0 && crtc.output.length > 0)
			.map((crtc): Display => {
				const bounds = { x: crtc.x, y: crtc.y, width: crtc.width, height: crtc.height };
				const isPrimary = crtc.output.includes(primaryOutput);
				// The work area is the display's own if one lies wholly within its bounds, else
				// its part of the common one, else all of it. An Xft.dpi of 144 with a toolkit
				// scale of 1 gives a factor of 1.5.
				return {
					id: crtc.id,
					bounds,
					isPrimary,
					workArea:
						ofDisplays.find((area) => isInside(area, bounds)) ?? (ofAll && overlap(bounds, ofAll)) ?? bounds,
					scaleFactor: (dpi / 96) * this.toolkitScale,
				};
			});
		// Compared by content, since each read makes new objects even when nothing has changed.
		const before = JSON.stringify(this.present);
		// For a moment, while displays are being rearranged, there may be none: the last ones stay.
		if (displays.length > 0) this.present = displays;
		else if (this.present.length === 0) this.present = [this._wholeScreen()];
		// With no primary output set, the first display gets the flag, which is also the one
		// `primary` would pick.
		if (!this.present.some(({ isPrimary }) => isPrimary))
			this.present = this.present.map((display, index) => ({ ...display, isPrimary: index === 0 }));
		if (JSON.stringify(this.present) !== before) for (const listener of this.listeners) listener();
	}

	private _wholeScreen(): Display {
		const screen = this.connection.display.screen[0];
		const size = { width: screen?.pixel_width ?? 0, height: screen?.pixel_height ?? 0 };
		const bounds = { x: 0, y: 0, ...size };
		return { id: 0, bounds, workArea: bounds, scaleFactor: 1, isPrimary: true };
	}
}
