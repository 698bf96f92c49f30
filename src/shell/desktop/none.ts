import type { Display } from "#types/shell.ts";
import type { Desktop } from "./desktop.ts";

const unavailable = () => Promise.reject(new Error("This system's desktop services are not available here"));
/** Where the system can't be asked, windows are placed as on one ordinary screen. */
const screenSize = { x: 0, y: 0, width: 1920, height: 1080 };
const display: Display = {
	id: 0,
	bounds: screenSize,
	workArea: screenSize,
	scaleFactor: 1,
	isPrimary: true,
};

/** The desktop of systems whose services we can't reach: plain browser windows, and every question answered "no". */
export function createNoDesktop(): Desktop {
	return {
		screen: {
			displays: () => [display],
			primary: () => display,
			nearest: () => display,
			matching: () => display,
			cursor: () => ({ x: 0, y: 0 }),
			onChange: () => () => {},
		},
		followPointer: () => () => {},
		input: {
			isAvailable: () => false,
			activeWindow: async () => null,
			activate: async () => false,
			heldModifiers: async () => [],
		},
		shortcuts: {
			register: async () => false,
			unregister: async () => {},
			unregisterAll: async () => {},
			isRegistered: () => false,
		},
		clipboard: {
			isAvailable: () => false,
			read: unavailable,
			write: unavailable,
			readText: unavailable,
			writeText: unavailable,
		},
		nativeWindows: null,
		close: async () => {},
	};
}
