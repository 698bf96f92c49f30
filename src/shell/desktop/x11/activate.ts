import type { XConnection } from "./connection.ts";

/** Brings a window to the front with the keyboard focus. Gone windows are skipped. */
export async function activate(connection: XConnection, window: number): Promise<void> {
	// Source 2: a request of the user's own making, which no protection against stolen focus turns down.
	connection.tellManager(window, "_NET_ACTIVE_WINDOW", [2, 0, 0]);
	const manager = await connection.readNumbers(connection.root, "_NET_SUPPORTING_WM_CHECK");
	if (manager.length > 0) return;
	connection.x.RaiseWindow(window);
	connection.x.SetInputFocus(window, 1);
}
