import { useCallback, useEffect, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { tell } from "#renderer/dictation/tell.ts";
import type { OverlayHitRect } from "#types/settings.ts";

/** The main process moves the window with the pointer, from a press to its release anywhere in the page. */
export function useWindowDrag() {
	const [isDragging, setIsDragging] = useState(false);
	const startDrag = useCallback((pressed: OverlayHitRect) => {
		setIsDragging(true);
		tell("The window could not be moved", bridge.startWindowDrag(pressed));
	}, []);
	useEffect(() => {
		if (!isDragging) return;
		const end = () => setIsDragging(false);
		window.addEventListener("mouseup", end);
		return () => {
			window.removeEventListener("mouseup", end);
			tell("The window is still being moved", bridge.stopWindowDrag());
		};
	}, [isDragging]);
	return { isDragging, startDrag };
}
