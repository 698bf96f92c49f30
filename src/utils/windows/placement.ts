import type { PanelStartPosition } from "#types/settings.ts";
import type { Point, Rect, Size } from "#types/shell.ts";

const OVERLAY_MARGIN_PX = 4;
const NOTICE_MARGIN_PX = 16;

/** What is larger than the area keeps its left and top edge in it. */
export const keepInside = (rect: Rect, area: Rect): Rect => ({
	...rect,
	x: Math.max(area.x, Math.min(rect.x, area.x + area.width - rect.width)),
	y: Math.max(area.y, Math.min(rect.y, area.y + area.height - rect.height)),
});

/** On a small or much enlarged display a window's buttons would else lie outside. */
export const shrinkInto = (area: Size, { width, height }: Size): Size => ({
	width: Math.min(width, area.width),
	height: Math.min(height, area.height),
});

type Limits = Readonly<Record<keyof Size, readonly [lowest: number, highest: number]>>;
/** In whole pixels. Null when a page has measured something that is no size. */
export function clampSize({ width, height }: Size, limits: Limits): Size | null {
	if (!Number.isFinite(width) || !Number.isFinite(height)) return null;
	const clamp = (value: number, [lowest, highest]: readonly [number, number]) =>
		Math.min(Math.max(Math.round(value), lowest), highest);
	return { width: clamp(width, limits.width), height: clamp(height, limits.height) };
}

export const isSameRect = (one: Rect, other: Rect): boolean =>
	one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height;

export const centreOf = ({ x, y, width, height }: Rect) => ({ x: x + width / 2, y: y + height / 2 });

/** From a point to the nearest pixel of a rectangle; 0 inside it. */
export function distance({ x, y, width, height }: Rect, point: Point): number {
	const beside = Math.max(x - point.x, 0, point.x - (x + width - 1));
	const above = Math.max(y - point.y, 0, point.y - (y + height - 1));
	return Math.hypot(beside, above);
}

/** The overlay's place in a work area. */
export function getMainWindowPosition(area: Rect, size: Size, anchor: PanelStartPosition): Rect {
	const { width, height } = size;
	const x = {
		"bottom-left": area.x + OVERLAY_MARGIN_PX,
		center: Math.round(area.x + (area.width - width) / 2),
		"bottom-right": Math.max(area.x, area.x + area.width - width - OVERLAY_MARGIN_PX),
	}[anchor];
	const y = Math.max(area.y, area.y + area.height - height - OVERLAY_MARGIN_PX);
	return { x, y, width, height };
}

/** The overlay's content stands at its bottom edge and at the anchored side; those stay where they are. */
export function resizeAnchored(bounds: Rect, size: Size, anchor: PanelStartPosition): Rect {
	const grown = size.width - bounds.width;
	const left = anchor === "bottom-left" || grown === 0 ? 0 : anchor === "center" ? grown / 2 : grown;
	const { width, height } = size;
	return { x: Math.round(bounds.x - left), y: bounds.y + bounds.height - height, width, height };
}

/** The top right corner, where the system's own notifications appear. */
export const getNotificationPosition = (area: Rect, { width, height }: Size): Rect => ({
	x: Math.max(0, area.x + area.width - width - NOTICE_MARGIN_PX),
	y: Math.max(0, area.y + NOTICE_MARGIN_PX),
	width,
	height,
});

export const overlap = (one: Rect, other: Rect): boolean =>
	one.x < other.x + other.width &&
	other.x < one.x + one.width &&
	one.y < other.y + other.height &&
	other.y < one.y + one.height;

/** Where it stands, or lower: below all others. */
export function placeBelow(rect: Rect, others: readonly Rect[], gapPx: number, area: Rect): Rect {
	const ends = others.map(({ y, height }) => y + height + gapPx);
	return keepInside({ ...rect, y: Math.max(rect.y, ...ends) }, area);
}

/** Centred above the anchor, or overlapping it where the screen ends. */
export function placeAbove(anchor: Rect, { width, height }: Size, gapPx: number, area: Rect): Rect {
	const x = Math.round(anchor.x + (anchor.width - width) / 2);
	return keepInside({ x, y: anchor.y - height - gapPx, width, height }, area);
}

export function centreOver(below: Rect, { width, height }: Size, area: Rect): Rect {
	const x = Math.round(below.x + (below.width - width) / 2);
	const y = Math.round(below.y + (below.height - height) / 2);
	return keepInside({ x, y, width, height }, area);
}

/** The right third, so that the call stays in sight beside it. */
export function meetingModeBounds(area: Rect): Rect {
	const width = Math.round(area.width / 3);
	return { x: area.x + area.width - width, y: area.y, width, height: area.height };
}
