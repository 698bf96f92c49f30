import { debugLogger } from "#helpers/app/debugLogger.ts";
import { sendWhileTrue } from "#helpers/windows/sendEvent.ts";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { ShellSystem } from "#types/shell.ts";

/** macOS hides keys from programs that it doesn't trust; the control panel then explains what to allow. */
export function checkAccessibility(
	system: Pick<ShellSystem, "trustedForAccessibility">,
	windows: Pick<HeldWindows, "controlPanelWindow">,
): boolean {
	const isMissing = () => !system.trustedForAccessibility(false);
	if (!isMissing()) return true;
	debugLogger.warn("Accessibility permission is missing", undefined, "hotkey");
	sendWhileTrue(windows.controlPanelWindow?.page, "accessibility-missing", isMissing);
	return false;
}
