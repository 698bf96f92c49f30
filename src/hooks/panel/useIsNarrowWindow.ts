import { useSyncExternalStore } from "react";

const narrow = matchMedia("(width < 1024px)");
const listen = (changed: () => void) => {
	narrow.addEventListener("change", changed);
	return () => narrow.removeEventListener("change", changed);
};

/** No room for a list beside a note. */
export const useIsNarrowWindow = (): boolean => useSyncExternalStore(listen, () => narrow.matches);
