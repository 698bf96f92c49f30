import type { XEvent } from "x11";
import type { PaintedPointerEvent } from "#shell/desktop/desktop.ts";
import type { Point } from "#types/shell.ts";

/** One notch of the wheel, in the browser's own measure for X11. */
const WHEEL_STEP = 53;
const WHEEL: Record<number, { deltaX: number; deltaY: number }> = {
	4: { deltaX: 0, deltaY: -WHEEL_STEP },
	5: { deltaX: 0, deltaY: WHEEL_STEP },
	6: { deltaX: -WHEEL_STEP, deltaY: 0 },
	7: { deltaX: WHEEL_STEP, deltaY: 0 },
};
/** X's button numbers, its bit for the button that is down, and the browser's. */
const BUTTONS = [
	{ number: 1, name: "left", mask: 1 << 8, bit: 1 },
	{ number: 2, name: "middle", mask: 1 << 9, bit: 4 },
	{ number: 3, name: "right", mask: 1 << 10, bit: 2 },
] as const;
const TYPES = {
	ButtonPress: "down",
	ButtonRelease: "up",
	MotionNotify: "move",
	EnterNotify: "enter",
	LeaveNotify: "leave",
} as const;

/**
 * What a page hears of the pointer; null for what no page hears. `origin` is where its window stands now, which may
 * have changed since the event.
 */
export function pointerEvent(event: XEvent, origin: Point): PaintedPointerEvent | null {
	if (!(event.name in TYPES) || !("buttons" in event)) return null;
	if ("mode" in event && event.mode !== 0) return null; // a grab came or went, the pointer stayed
	const type = TYPES[event.name as keyof typeof TYPES];
	const { time, rootx, rooty, buttons: state } = event;
	const pressed = BUTTONS.filter(({ mask }) => (state & mask) !== 0).reduce((sum, { bit }) => sum | bit, 0);
	const common = {
		time,
		x: rootx - origin.x,
		y: rooty - origin.y,
		deltaX: 0,
		deltaY: 0,
		modifiers: {
			shift: (state & 1) !== 0,
			control: (state & 4) !== 0,
			alt: (state & 8) !== 0,
			meta: (state & 64) !== 0,
		},
	};
	if (type !== "down" && type !== "up") return { ...common, type, button: "none", buttons: pressed };
	const number = "keycode" in event ? event.keycode : 0;
	const wheel = WHEEL[number];
	if (wheel)
		return type === "down" ? { ...common, ...wheel, type: "wheel", button: "none", buttons: pressed } : null;
	const button = BUTTONS.find((candidate) => candidate.number === number);
	if (!button) return null;
	const buttons = type === "down" ? pressed | button.bit : pressed & ~button.bit;
	return { ...common, type, button: button.name, buttons };
}
