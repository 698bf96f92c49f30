import type { Page } from "#shell/browser/page.ts";
import type { Point, Rect, ShellScreen } from "#types/shell.ts";

const FEED_MS = 40;

/** Tells a page where the pointer is while its window lets everything through and hears nothing by itself. */
export class PointerFeed {
	private timer: NodeJS.Timeout | null = null;
	/** Null outside the window; undefined as long as the page may believe anything. */
	private last: Point | null | undefined;

	constructor(
		private readonly page: Page,
		private readonly screen: () => ShellScreen,
		private readonly bounds: () => Rect,
	) {}

	set isRunning(on: boolean) {
		if (on === (this.timer !== null)) return;
		if (this.timer) clearInterval(this.timer);
		this.timer = on ? setInterval(() => this.feed(), FEED_MS).unref() : null;
		this.last = undefined;
	}

	private feed(): void {
		const cursor = this.screen().cursor();
		const { x, y, width, height } = this.bounds();
		const place = { x: cursor.x - x, y: cursor.y - y };
		const isInside = place.x >= 0 && place.y >= 0 && place.x < width && place.y < height;
		if (!isInside && this.last === null) return;
		if (isInside && this.last?.x === place.x && this.last.y === place.y) return;
		this.last = isInside ? place : null;
		// A place outside is how the page learns that the pointer has left.
		const { x: left, y: top } = this.last ?? { x: -1, y: -1 };
		void this.page.call("Input.dispatchMouseEvent", { type: "mouseMoved", x: left, y: top }).catch(() => {}); // the page has gone
	}
}
