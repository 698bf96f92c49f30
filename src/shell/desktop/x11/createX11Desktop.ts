import type { Desktop } from "#shell/desktop/desktop.ts";
import { createNoDesktop } from "#shell/desktop/none.ts";
import type { Log } from "#utils/lib/log.ts";
import { XConnection } from "./connection.ts";
import { X11Windows } from "./nativeWindows.ts";
import { Pointer } from "./pointer.ts";

export interface X11DesktopOptions {
	log: Log;
	/** As in the environment variable, ":0"; without it the variable counts. */
	display?: string;
	/** The application's icon for task bars, a PNG. */
	icon?: Uint8Array;
	/** The X server has gone, and the browser's windows with it. From then on nothing here does anything. */
	onLost: () => void;
}

/** Rejects when there is no X server to talk to. */
export async function createX11Desktop(options: X11DesktopOptions): Promise<Desktop> {
	const { log } = options;
	const connection = await XConnection.open(options);
	const [shape, resources] = await Promise.all([connection.extension("shape"), connection.extension("res")]);
	const pointer = new Pointer(connection);
	await pointer.start();
	const painted = {
		create: () => Promise.reject(new Error("Painted windows are not built yet")),
		hasCompositor: () => false,
	};
	return {
		...createNoDesktop(),
		nativeWindows: new X11Windows({ connection, shape, pointer, log, icon: [] }, resources, painted),
		close: async () => {
			pointer.stop();
			connection.close();
		},
	};
}
