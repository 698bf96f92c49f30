/** What most tips need. */
export const TIP_ROOM_PX = 340;

/**
 * From the far end of the controls towards the middle of the screen. Somebody may have dragged them to its other side: then
 * a window with room for tips would push them away from there.
 */
export function roomBeside(controls: HTMLElement): number {
	const { left, right } = controls.getBoundingClientRect();
	const { availLeft = 0, availWidth } = screen as Screen & { availLeft?: number };
	const toLeft = screenX + right - availLeft;
	const toRight = availLeft + availWidth - (screenX + left);
	const { anchor } = controls.dataset;
	if (anchor === "center") return 2 * Math.min(toLeft, toRight);
	return anchor === "bottom-left" ? toRight : toLeft;
}
