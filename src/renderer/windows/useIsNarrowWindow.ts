/*
 * Tells whether the window is too narrow for two columns: at once, as a hook, or as a promise that
 * waits for room, all from one media query.
 */
import { useSyncExternalStore } from "react";

/** From here on there is room for a list beside a note. */
export const WIDE_PX = 1024;

const narrow = matchMedia(`(width < ${WIDE_PX}px)`);
const listen = (changed: () => void) => {
	narrow.addEventListener("change", changed);
	return () => narrow.removeEventListener("change", changed);
};

export const isNarrowWindow = (): boolean => narrow.matches;
export const useIsNarrowWindow = (): boolean => useSyncExternalStore(listen, isNarrowWindow);
/**
 * While it is narrow, the next change can only be to wide.
 */
export const whenWide = (): Promise<unknown> =>
	new Promise<unknown>((next) => {
		if (narrow.matches) narrow.addEventListener("change", next, { once: true });
		else next(null);
	});
