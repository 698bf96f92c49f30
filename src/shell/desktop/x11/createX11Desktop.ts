import type { Desktop } from "#shell/desktop/desktop.ts";
import type { Log } from "#utils/lib/log.ts";
import { X11Clipboard } from "./clipboard.ts";
import { XConnection } from "./connection.ts";
import { X11Input } from "./input.ts";
import { X11Windows } from "./nativeWindows.ts";
import { PaintedWindows } from "./paintedWindows.ts";
import { Pointer } from "./pointer.ts";
import { X11Screen } from "./screen.ts";
import { ScreenLock } from "./screenLock.ts";
import { X11Shortcuts } from "./shortcuts.ts";
import { windowIcon } from "./windowIcon.ts";
import { WindowManager } from "./windowManager.ts";

export interface X11DesktopOptions {
	log: Log;
	/** As in the environment variable, ":0"; without it the variable counts. */
	display?: string;
	/** The factor that programs of this desktop enlarge themselves by, beside the screen's resolution. */
	toolkitScale?: number;
	/** The application's icon, a PNG. */
	readIcon?: () => Uint8Array | null;
	/** The X server has gone, and the browser's windows with it. From then on nothing here does anything. */
	onLost: () => void;
}

/** Rejects when there is no X server to talk to. */
export async function createX11Desktop(options: X11DesktopOptions): Promise<Desktop> {
	const connection = await XConnection.open(options);
	const [shape, fixes, randr, devices] = await Promise.all([
		connection.extension("shape"),
		connection.extension("fixes"),
		connection.extension("randr"),
		connection.extension("xinput").catch(() => null),
		connection.extension("res"), // or our own windows can't be told from others
	]);
	const manager = new WindowManager(connection);
	const pointer = new Pointer(connection);
	const screen = new X11Screen(
		connection,
		randr,
		pointer,
		Math.max(1, Math.trunc(options.toolkitScale ?? 1)),
	);
	const shortcuts = new X11Shortcuts(connection, options.log);
	const lock = new ScreenLock(connection);
	const painted = new PaintedWindows(connection, shape, lock);
	const clipboard = new X11Clipboard(connection);
	clipboard.start(fixes);
	await Promise.all([pointer.start(), screen.start(), shortcuts.start(), painted.start(fixes)]);
	let icon: Buffer | null | undefined;
	const readIcon = () => {
		if (icon !== undefined) return icon;
		const png = options.readIcon?.();
		icon = png ? windowIcon(png) : null;
		return icon;
	};
	return {
		screen,
		followPointer: (listener) => pointer.follow(listener),
		shortcuts,
		clipboard,
		input: new X11Input(connection, manager, devices, shortcuts, lock),
		nativeWindows: new X11Windows({ connection, manager, shape, pointer, readIcon }, painted),
		close: async () => {
			await clipboard.handOver();
			pointer.stop();
			connection.close();
		},
	};
}
