/*
 * Reads and sets whether the application opens at login. Neither member lets an error from the
 * system escape to the window.
 */
import type { hotkeys } from "#bridge/contract/hotkeys.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { ShellApp } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";

/** Start at login, which stands beside the hotkeys in the contract. */
export const autoStartHandlers = ({ app }: { app: Pick<ShellApp, "opensAtLogin" | "setLogin"> }) =>
	({
		getAutoStartEnabled: () => {
			try {
				return app.opensAtLogin();
			} catch (error) {
				debugLogger.error("Error getting auto-start status:", error);
				// A state that cannot be read counts as switched off, as the return type has no
				// room for an error.
				return false;
			}
		},
		setAutoStartEnabled: (enabled) =>
			attempt(debugLogger, "Error setting auto-start", () => {
				// A start at login is always registered as hidden.
				app.setLogin({ open: enabled, hidden: true });
				debugLogger.debug("Auto-start setting updated", { enabled });
				return { success: true as const };
			}),
	}) satisfies Partial<HandlersOf<typeof hotkeys>>;
