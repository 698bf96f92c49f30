import type { OverlayHitRect, PanelStartPosition } from "#types/settings.ts";
import type { Point, Rect } from "#types/shell.ts";
import { distance } from "./placement.ts";

/** Between two looks at a pointer that is near, and at one that is far or stands still. */
const [SOON_MS, LATE_MS] = [40, 250];
/** As fast as a hand throws it. */
const MOST_PX_PER_MS = 5;

/** The gap between two buttons of the pill must not read as outside. */
const HIT_SLOP_PX = 4;

/**
 * Where the pill is on the screen. The page keeps it at the bottom and at the anchored side,
 * so that the answer stays right when the window has changed its size since the report.
 * Null for a report that is of no use; it comes from a page as it is.
 */
export function hitRectOnScreen(
	bounds: Rect,
	report: OverlayHitRect | null,
	anchor: PanelStartPosition,
): Rect | null {
	if (!report) return null;
	const { x, y, width, height, viewWidth, viewHeight } = report;
	if (![x, y, width, height, viewWidth, viewHeight].every(Number.isFinite)) return null;
	if (width <= 0 || height <= 0) return null;
	const grown = bounds.width - viewWidth;
	const left = anchor === "bottom-left" ? 0 : anchor === "center" ? grown / 2 : grown;
	return { x: bounds.x + left + x, y: bounds.y + bounds.height - viewHeight + y, width, height };
}

export function isPointInRect(point: Point, rect: Rect | null, slopPx = HIT_SLOP_PX): boolean {
	if (!rect) return false;
	const { x, y } = point;
	return (
		x >= rect.x - slopPx &&
		x <= rect.x + rect.width + slopPx &&
		y >= rect.y - slopPx &&
		y <= rect.y + rect.height + slopPx
	);
}

/** For how long nobody has to look again: until the moving pointer can have reached the place. */
export const pointerPauseMs = (point: Point, target: Rect | null): number =>
	target ? Math.min(Math.max(distance(target, point) / MOST_PX_PER_MS, SOON_MS), LATE_MS) : LATE_MS;
