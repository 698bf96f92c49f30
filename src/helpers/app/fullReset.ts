import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { ShellSession } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { debugLogger } from "./debugLogger.ts";
import type { Running } from "./running.ts";

export interface ResetNeeds {
	running: Pick<Running, "wipeSteps">;
	session: Pick<ShellSession, "clearCookies">;
	windowManager: Pick<HeldWindows, "mainWindow">;
}

/** Everything that this application has kept of its user goes; then it is as after its first start. */
export async function resetEverything({
	running,
	session,
	windowManager,
}: ResetNeeds): Promise<{ success: boolean; message: string; errors: string[] }> {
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
	if (errors.length > 0) debugLogger.warn("Cleanup completed with errors", errors, "cleanup");
	return { success: errors.length === 0, message: "Cleanup completed", errors };
}
