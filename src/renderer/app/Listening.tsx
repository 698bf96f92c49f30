import { useEffect } from "react";
import { bridge } from "./bridge.ts";

/** Stands behind a window's screen: while it is there, the screen hears what the main process sends. */
export function Listening() {
	useEffect(() => bridge.listens(), []);
	return null;
}
