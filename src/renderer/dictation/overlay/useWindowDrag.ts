import { useCallback, useEffect, useRef, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { tell } from "#renderer/dictation/tell.ts";
import type { OverlayHitRect } from "#types/settings.ts";

/** The main process moves the window with the pointer, from a press to its release anywhere in the page. */
export function useWindowDrag() {
	const [isDragging, setIsDragging] = useState(false);
	const pressed = useRef<OverlayHitRect>(null);
	const startDrag = useCallback((place: OverlayHitRect) => {
		pressed.current = place;
		setIsDragging(true);
	}, []);
	useEffect(() => {
		if (!isDragging || !pressed.current) return;
		// By now the window is as small as what it shows, and gets as near to each edge.
		tell("The window could not be moved", bridge.startWindowDrag(pressed.current));
		const end = () => setIsDragging(false);
		window.addEventListener("mouseup", end);
		return () => {
			window.removeEventListener("mouseup", end);
			tell("The window is still being moved", bridge.stopWindowDrag());
		};
	}, [isDragging]);
	return { isDragging, startDrag };
}
