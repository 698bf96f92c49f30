import { setTimeout as sleep } from "node:timers/promises";
import type { ShellWindow } from "#types/shell.ts";
import type { Wait } from "./paste/pastePlatform.ts";
import type { TextEditMonitor } from "./textEditMonitor.ts";

const MAC_DELAY_MS = 120;
const DELAY_MS = 80;

interface HandOff {
	overlay: ShellWindow | null;
	textEditMonitor: Pick<TextEditMonitor, "activateTargetPid">;
	platform: string;
	wait?: Wait;
}

/** The overlay may have taken the keyboard from the application that the text is meant for. */
export async function handFocusBack({
	overlay,
	textEditMonitor,
	platform,
	wait = sleep,
}: HandOff): Promise<void> {
	if (platform === "darwin" && (await textEditMonitor.activateTargetPid())) return;
	if (!overlay || overlay.isDestroyed) return;
	if (platform === "darwin") {
		if (!overlay.isFocused && !overlay.isVisible) return;
		overlay.hide();
		await wait(MAC_DELAY_MS);
		overlay.showWithoutFocus();
	} else if (overlay.isFocused) {
		// Only then: it would bring forward the window that had the focus before it, however long ago.
		overlay.blur();
		await wait(DELAY_MS);
	}
}
