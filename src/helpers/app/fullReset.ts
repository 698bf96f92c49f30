import { rmSync } from "node:fs";
import { join } from "node:path";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import { copyOf, WHOLE_STORAGE } from "#shell/browser/keptStorage.ts";
import type { ShellApp, ShellSession } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { debugLogger } from "./debugLogger.ts";
import type { Running } from "./running.ts";

/** The window that asked says for a moment that it worked. */
const GOODBYE_MS = 900;

export interface ResetNeeds {
	app: Pick<ShellApp, "dataPath" | "opensAtLogin" | "setLogin">;
	running: Pick<Running, "wipeSteps">;
	session: Pick<ShellSession, "clearCookies">;
	windowManager: Pick<HeldWindows, "mainWindow">;
	startAgain(): void;
}

/** Everything that this application has kept of its user goes; then it starts as for the first time. */
export async function resetEverything({
	app,
	running,
	session,
	windowManager,
	startAgain,
}: ResetNeeds): Promise<{ success: boolean; message: string; errors: string[] }> {
	const steps: ReturnType<Running["wipeSteps"]> = [
		...running.wipeSteps(),
		["Cookies", () => session.clearCookies()],
		[
			"localStorage",
			() => windowManager.mainWindow?.page.run(`localStorage.clear(); localStorage.${WHOLE_STORAGE} = true`),
		],
		["Start at login", () => app.opensAtLogin() && app.setLogin({ open: false, hidden: true })],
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
	else
		setTimeout(() => {
			process.once("exit", () => wipeAgain(app, running));
			startAgain();
		}, GOODBYE_MS);
	return { success, message: "Cleanup completed", errors };
}

/** Until their end, recordings, transcripts and windows have written on what they still knew. */
function wipeAgain({ dataPath }: ResetNeeds["app"], running: ResetNeeds["running"]): void {
	const profile = join(dataPath, "browser");
	const steps = [
		...running.wipeSteps().map(([, run]) => run),
		() => rmSync(copyOf(profile), { force: true }), // first: a profile that resists must not get its settings back
		() => rmSync(profile, { recursive: true, force: true }),
	];
	for (const run of steps) {
		try {
			void run();
		} catch {
			// gone already
		}
	}
}
