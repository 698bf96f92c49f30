import type { NativeWindowOptions } from "#shell/desktop/desktop.ts";
import type { Size } from "#types/shell.ts";
import type { AtomName, XConnection } from "./connection.ts";

const TYPES = {
	normal: "_NET_WM_WINDOW_TYPE_NORMAL",
	toolbar: "_NET_WM_WINDOW_TYPE_TOOLBAR",
	panel: "_NET_WM_WINDOW_TYPE_UTILITY",
} as const;
const [MAY_RESIZE, MAY_MOVE, MAY_MINIMIZE, MAY_MAXIMIZE, MAY_CLOSE] = [2, 4, 8, 16, 32] as const;
const ALL_WORKSPACES = 0xffffffff;

/** Sizes of nothing are a protocol error. */
export const fitSize = (wanted: Size, { minimumSize }: Pick<NativeWindowOptions, "minimumSize">): Size => ({
	width: Math.max(Math.round(wanted.width), minimumSize.width, 1),
	height: Math.max(Math.round(wanted.height), minimumSize.height, 1),
});

export function stateAtoms(wanted: {
	alwaysOnTop: boolean;
	skipTaskbar: boolean;
	isMaximized: boolean;
	isFullscreen: boolean;
}): { isOn: boolean; atoms: AtomName[] }[] {
	return [
		{ isOn: wanted.alwaysOnTop, atoms: ["_NET_WM_STATE_ABOVE"] },
		{ isOn: wanted.skipTaskbar, atoms: ["_NET_WM_STATE_SKIP_TASKBAR", "_NET_WM_STATE_SKIP_PAGER"] },
		{
			isOn: wanted.isMaximized,
			atoms: ["_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ"],
		},
		{ isOn: wanted.isFullscreen, atoms: ["_NET_WM_STATE_FULLSCREEN"] },
	];
}

/** Everything that a window manager reads when a window is shown. */
export function writeHints(connection: XConnection, window: number, options: NativeWindowOptions): void {
	const { bounds, minimumSize } = options;
	const smallest = options.resizable ? fitSize(minimumSize, options) : bounds;
	const largest = options.resizable ? { width: 0, height: 0 } : bounds;
	// Flags: place and size are ours (1, 2), smallest size (16), largest size (32).
	const flags = 1 | 2 | 16 | (options.resizable ? 0 : 32);
	const place = [bounds.x, bounds.y, bounds.width, bounds.height];
	const limits = [smallest.width, smallest.height, largest.width, largest.height];
	const unused = Array.from({ length: 9 }, () => 0);
	connection.setNumbers(window, "WM_NORMAL_HINTS", "WM_SIZE_HINTS", [flags, ...place, ...limits, ...unused]);
	// Flags: takes the keyboard or not (1), starts as an ordinary window (2).
	const input = [1 | 2, options.focusable ? 1 : 0, 1];
	connection.setNumbers(window, "WM_HINTS", "WM_HINTS", [...input, ...unused.slice(3)]);
	// Flags: what the user may do (1) and how it is framed (2). No title bar, no border: the pages draw their own.
	const may = MAY_MOVE | MAY_CLOSE | (options.resizable ? MAY_RESIZE : 0);
	const mayAlso = (options.minimizable ? MAY_MINIMIZE : 0) | (options.maximizable ? MAY_MAXIMIZE : 0);
	connection.setNumbers(window, "_MOTIF_WM_HINTS", "_MOTIF_WM_HINTS", [1 | 2, may | mayAlso, 0, 0, 0]);
	connection.setNumbers(window, "_NET_WM_WINDOW_TYPE", "ATOM", [connection.atom(TYPES[options.type])]);
	if (options.allWorkspaces) connection.setNumbers(window, "_NET_WM_DESKTOP", "CARDINAL", [ALL_WORKSPACES]);
	const className = Buffer.from(`${options.className}\0${options.className}\0`, "latin1");
	connection.x.ChangeProperty(
		0,
		window,
		connection.atom("WM_CLASS"),
		connection.atom("STRING"),
		8,
		className,
	);
}
