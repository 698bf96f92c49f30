import { type RefObject, useEffect } from "react";

const CHANNEL = "over-desktop";
const GAP_PX = 6;
/** The main process moves these windows, and no page hears of it. */
const MOVED_MS = 1000;
interface Told {
	/** Each has one place. */
	from: string;
	/** On the screen. Null once there is nothing. */
	place: Pick<DOMRect, "left" | "top" | "right" | "bottom"> | null;
}

/**
 * What stands over the desktop lies above all windows, mostly in the corner where the control panel has its toasts: it
 * tells them its place.
 */
export function useToldPlace(box: RefObject<HTMLElement | null>, from: string, isWanted = true): void {
	useEffect(() => {
		const element = box.current;
		if (!element || !isWanted) return;
		const channel = new BroadcastChannel(CHANNEL);
		const tell = (place: Told["place"]) => channel.postMessage({ from, place } satisfies Told);
		let timer: ReturnType<typeof setTimeout> | undefined;
		const look = () => {
			clearTimeout(timer);
			const { left, top, right, bottom, height } = element.getBoundingClientRect();
			if (height === 0) return tell(null);
			const [x, y] = [screenX, screenY];
			tell({ left: left + x, top: top + y, right: right + x, bottom: bottom + y });
			timer = setTimeout(look, MOVED_MS);
		};
		const watch = new ResizeObserver(look);
		const leave = () => tell(null);
		watch.observe(element);
		addEventListener("pagehide", leave);
		return () => {
			removeEventListener("pagehide", leave);
			watch.disconnect();
			clearTimeout(timer);
			leave();
			channel.close();
		};
	}, [box, from, isWanted]);
}

/** The control panel's toasts stand above what lies over their corner. */
export function useRoomForToasts(stack: RefObject<HTMLElement | null>, isControlPanel: boolean): void {
	useEffect(() => {
		const toasts = stack.current;
		if (!toasts || !isControlPanel) return;
		const places = new Map<string, Told["place"]>();
		const channel = new BroadcastChannel(CHANNEL);
		channel.addEventListener("message", ({ data }: MessageEvent<Told>) => {
			places.set(data.from, data.place);
			const end = screenY + innerHeight;
			const taken = [...places.values()].map((place) => {
				const isInCorner =
					place !== null &&
					place.left < screenX + innerWidth &&
					place.right > screenX + innerWidth / 2 &&
					place.top < end &&
					place.bottom > end - innerHeight / 2;
				return isInCorner ? end - place.top + GAP_PX : 0;
			});
			toasts.style.setProperty("--taken", `${Math.max(...taken)}px`);
		});
		return () => channel.close();
	}, [stack, isControlPanel]);
}
