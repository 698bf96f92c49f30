import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { ShellPage, ShellSession, ShellWindows } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { debugLogger } from "./debugLogger.ts";
import type { Running } from "./running.ts";

export interface ResetNeeds {
	running: Pick<Running, "wipeSteps">;
	session: Pick<ShellSession, "clearCookies">;
	windows: Pick<ShellWindows, "all">;
	windowManager: Pick<HeldWindows, "mainWindow">;
}

/**
 * Everything that this application has kept of its user goes; then it is as after its first start.
 *
 * @param asking the window that tells how it went, and starts anew by itself
 */
export async function resetEverything(
	{ running, session, windows, windowManager }: ResetNeeds,
	asking: ShellPage,
): Promise<{ success: boolean; message: string; errors: string[] }> {
	const steps: ReturnType<Running["wipeSteps"]> = [
		...running.wipeSteps(),
		["Cookies", () => session.clearCookies()],
		["localStorage", () => windowManager.mainWindow?.page.run("localStorage.clear()")],
	];
	const errors: string[] = [];
	for (const [label, run] of steps) {
		try {
			await run();
		} catch (error) {
			errors.push(`${label}: ${errorMessage(error)}`); // one failure doesn't keep the rest
		}
	}
	const success = errors.length === 0;
	if (!success) debugLogger.warn("Cleanup completed with errors", errors, "cleanup");
	// They still know the old settings and keys, and would write them back.
	else for (const { page } of windows.all()) if (page.id !== asking.id) page.reload();
	return { success, message: "Cleanup completed", errors };
}
