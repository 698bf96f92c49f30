import type { Size } from "#types/shell.ts";

const MARGIN_PX = 16;
const NOTHING_TO_MEASURE: Size = { width: 144, height: 144 };

interface Box {
	left: number;
	top: number;
	right: number;
	bottom: number;
}
export interface OverlayParts {
	/** The page as it is now. */
	view: Size;
	/** The column of controls with the space around it. */
	content: Box | null;
	/** Tips beside the controls. */
	floating: Box[];
	toasts: Box | null;
	/** At least: room for tips, so that the window doesn't grow once more for each. */
	width: number;
}
const isEmpty = ({ left, top, right, bottom }: Box) => right <= left && bottom <= top;

/** Whole pixels on a display of 125 %, too: else what stands at the lower edge, or in the middle, hops with each change. */
const inFours = (value: number) => 4 * Math.ceil(value / 4);

/** The size that the overlay's window needs for all that it shows. */
export function measureOverlay(parts: OverlayParts): Size {
	const { view, content, floating, toasts } = parts;
	if (!content || isEmpty(content)) return NOTHING_TO_MEASURE;
	const boxes = [content, ...floating.filter(({ left, top, right, bottom }) => right > left && bottom > top)];
	const spanned = {
		width: Math.max(...boxes.map(({ right }) => right)) - Math.min(...boxes.map(({ left }) => left)),
		height: Math.max(...boxes.map(({ bottom }) => bottom)) - Math.min(...boxes.map(({ top }) => top)),
	};
	// Toasts keep their distance from the corner at the bottom right, wherever the controls stand.
	const toastSize = toasts
		? { width: view.width - toasts.left, height: view.height - toasts.top }
		: { width: 0, height: 0 };
	const width = inFours(Math.max(spanned.width, toastSize.width, parts.width - MARGIN_PX) + MARGIN_PX);
	const height = inFours(Math.max(spanned.height, toastSize.height) + MARGIN_PX);
	return { width, height };
}
