import type { Rect, Size } from "#types/shell.ts";

/** The title bar is the only handle to move the window by. */
const TITLE_GRAB_PX = 32;
const MIN_VISIBLE_PX = 120;
const EDGE_GAP_PX = 24;
/** From this width on, the chat shows the live transcript beside the conversation. */
const LIVE_SIDE_MIN_WIDTH = 680;
const LIVE_CALL_POPOUT_WIDTH = 760;

export interface StoredPopoutState extends Rect {
	pinned: boolean;
}
/** As read from the file: any value may be missing or of another kind. */
export type SavedPopoutState = Partial<Record<keyof StoredPopoutState, unknown>> | null;
export interface PopoutSize extends Size {
	minWidth: number;
	minHeight: number;
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** A place that no display shows any more is given up: a window without frame can't be dragged back. */
export function resolvePopoutBounds(saved: SavedPopoutState, workAreas: Rect[], size: PopoutSize): Rect {
	const primary = workAreas[0] ?? { x: 0, y: 0, width: size.width, height: size.height };
	const fitInto = (area: Rect, { width, height }: Size): Size => ({
		width: Math.round(Math.min(Math.max(width, size.minWidth), area.width)),
		height: Math.round(Math.min(Math.max(height, size.minHeight), area.height)),
	});
	const placeByDefault = (wanted: Size): Rect => {
		const [width, height] = [primary.width - EDGE_GAP_PX, primary.height - EDGE_GAP_PX];
		const fitting = fitInto({ ...primary, width, height }, wanted);
		const x = primary.x + primary.width - fitting.width - EDGE_GAP_PX;
		return { x: Math.round(x), y: Math.round(primary.y + EDGE_GAP_PX), ...fitting };
	};

	const { x, y, width, height } = saved ?? {};
	if (!isNumber(width) || !isNumber(height)) return placeByDefault(size);
	if (!isNumber(x) || !isNumber(y)) return placeByDefault({ width, height });
	const titleStrip = { x, y, width, height: TITLE_GRAB_PX };
	const home = workAreas.find((area) => {
		const visible = overlap(titleStrip, area);
		return visible.width >= Math.min(MIN_VISIBLE_PX, width) && visible.height >= TITLE_GRAB_PX;
	});
	if (!home) return placeByDefault({ width, height });
	return { x: Math.round(x), y: Math.round(y), ...fitInto(home, { width, height }) };
}

function overlap(one: Rect, other: Rect): Size {
	const right = Math.min(one.x + one.width, other.x + other.width);
	const bottom = Math.min(one.y + one.height, other.y + other.height);
	return {
		width: Math.max(0, right - Math.max(one.x, other.x)),
		height: Math.max(0, bottom - Math.max(one.y, other.y)),
	};
}

/** Room for the live transcript, gained to the left. Null: it has room already, or there is none to gain. */
export function widenForLiveCall(bounds: Rect, area: Rect): Rect | null {
	const room = area.width - 2 * EDGE_GAP_PX;
	if (bounds.width >= LIVE_SIDE_MIN_WIDTH || room < LIVE_SIDE_MIN_WIDTH) return null;
	const width = Math.min(LIVE_CALL_POPOUT_WIDTH, room);
	const right = Math.min(bounds.x + bounds.width, area.x + area.width - EDGE_GAP_PX);
	const x = Math.max(area.x + EDGE_GAP_PX, right - width);
	return { x: Math.round(x), y: Math.round(bounds.y), width, height: Math.round(bounds.height) };
}

export const toStoredPopoutState = (bounds: Rect, pinned: boolean): StoredPopoutState => ({
	x: Math.round(bounds.x),
	y: Math.round(bounds.y),
	width: Math.round(bounds.width),
	height: Math.round(bounds.height),
	pinned,
});
