import { type RefObject, useEffect } from "react";

const GAP_PX = 6;
/** On the screen. Null once there are none. */
type Place = Pick<DOMRect, "left" | "top" | "right" | "bottom"> | null;

/** Toasts over the desktop lie above all windows, mostly in the corner where the panel has its own: those make room. */
export function useRoomForToasts(stack: RefObject<HTMLElement | null>, isControlPanel: boolean): void {
	useEffect(() => {
		const toasts = stack.current;
		if (!toasts) return;
		const channel = new BroadcastChannel("toasts-over-desktop");
		const tell = () => {
			const { left, top, right, bottom, height } = toasts.getBoundingClientRect();
			const place = {
				left: left + screenX,
				top: top + screenY,
				right: right + screenX,
				bottom: bottom + screenY,
			};
			channel.postMessage((height > 0 ? place : null) satisfies Place);
		};
		const makeRoom = ({ data }: MessageEvent<Place>) => {
			const end = screenY + innerHeight;
			const isInCorner =
				data !== null &&
				data.left < screenX + innerWidth &&
				data.right > screenX + innerWidth / 2 &&
				data.top < end &&
				data.bottom > end - innerHeight / 2;
			toasts.style.setProperty("--taken", isInCorner ? `${end - data.top + GAP_PX}px` : "0px");
		};
		const watch = new ResizeObserver(tell);
		if (isControlPanel) channel.addEventListener("message", makeRoom);
		else watch.observe(toasts);
		return () => {
			watch.disconnect();
			channel.close();
		};
	}, [stack, isControlPanel]);
}
