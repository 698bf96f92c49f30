import { useEffect } from "react";

/** Stands behind a window's screen: once it is there, the screen hears what the main process sends. */
export function Listening() {
	useEffect(() => {
		document.documentElement.dataset.listens = "";
	}, []);
	return null;
}
