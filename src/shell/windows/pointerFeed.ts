import type { Page } from "#shell/browser/page.ts";
import type { Desktop } from "#shell/desktop/desktop.ts";
import type { Point, Rect, Remover } from "#types/shell.ts";
import { pointerPauseMs } from "#utils/windows/overlayPointer.ts";

/** Tells a page where the pointer is while its window lets everything through and hears nothing by itself. */
export class PointerFeed {
	private stop: Remover | null = null;
	private pointer: Point = { x: 0, y: 0 };
	/** Null outside the window; undefined as long as the page may believe anything. */
	private last: Point | null | undefined;

	constructor(
		private readonly page: Page,
		private readonly follow: Desktop["followPointer"],
		private readonly bounds: () => Rect,
	) {}

	set isRunning(on: boolean) {
		if (on === (this.stop !== null)) return;
		this.stop?.();
		this.last = undefined;
		this.stop = on
			? this.follow((place) => {
					this.pointer = place;
					this._feed();
					return pointerPauseMs(place, this.bounds());
				})
			: null;
	}

	/** Perhaps under a resting pointer. */
	windowMoved(): void {
		if (this.stop) this._feed();
	}

	private _feed(): void {
		const { x, y, width, height } = this.bounds();
		const place = { x: this.pointer.x - x, y: this.pointer.y - y };
		const isInside = place.x >= 0 && place.y >= 0 && place.x < width && place.y < height;
		if (!isInside && this.last === null) return;
		if (isInside && this.last?.x === place.x && this.last.y === place.y) return;
		this.last = isInside ? place : null;
		// A place outside is how the page learns that the pointer has left.
		const { x: left, y: top } = this.last ?? { x: -1, y: -1 };
		void this.page.call("Input.dispatchMouseEvent", { type: "mouseMoved", x: left, y: top }).catch(() => {}); // the page has gone
	}
}
