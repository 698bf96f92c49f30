import type { Point, Rect } from "#types/shell.ts";
import { isPointInRect, pointerPauseMs } from "#utils/windows/overlayPointer.ts";

/** A hand needs about as long to bring a resting pointer here. */
const STILL_PAUSE_MS = 500;
/** Wayland doesn't tell where the pointer is once it has moved onto another program's window. */
const LOST_MS = 3000;

/**
 * Tells when the pointer comes onto the pill and when it leaves. Pages can't tell it themselves: each change of the
 * window's size moves the page below a still pointer and looks to it like a leave.
 */
export class PointerWatch {
	private timer: NodeJS.Timeout | undefined;
	isInside = false;
	private last: Point | null = null;
	private stillMs = 0;

	constructor(
		private readonly cursor: () => Point,
		/** Where the pill is on the screen; null while there is none to be seen. */
		private readonly pill: () => Rect | null,
		private readonly onChange: (isInside: boolean) => void,
		/** Then one that hasn't moved for a while counts as gone. */
		private readonly canLosePointer = false,
	) {}

	/** Also looks at once when the pill has changed. */
	start(): void {
		clearTimeout(this.timer);
		this._look();
	}

	stop(): void {
		clearTimeout(this.timer);
		this.isInside = false;
	}

	private _look(): void {
		const [place, pill] = [this.cursor(), this.pill()];
		const isStill = place.x === this.last?.x && place.y === this.last.y;
		this.last = place;
		const pauseMs = isStill ? STILL_PAUSE_MS : pointerPauseMs(place, pill);
		this.timer = setTimeout(() => this._look(), pauseMs).unref();
		const isLost = this.canLosePointer && this.stillMs >= LOST_MS;
		this.stillMs = isStill ? this.stillMs + pauseMs : 0;
		const isInside = !isLost && isPointInRect(place, pill);
		if (isInside === this.isInside) return;
		this.isInside = isInside;
		this.onChange(isInside);
	}
}
