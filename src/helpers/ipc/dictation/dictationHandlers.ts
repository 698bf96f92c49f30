import type { dictation } from "#bridge/contract/dictation.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import { handFocusBack } from "#helpers/insertion/handFocusBack.ts";
import type { TextEditMonitor } from "#helpers/insertion/textEditMonitor.ts";
import type { HeldWindows } from "#helpers/windows/windowsContext.ts";
import type { ShellSystem } from "#types/shell.ts";

export interface DictationNeeds {
	clipboardManager: ClipboardManager;
	textEditMonitor: TextEditMonitor;
	windowManager: Pick<HeldWindows, "mainWindow">;
	system: Pick<ShellSystem, "trustedForAccessibility">;
	platform?: string;
}

/** The way of a finished text into other applications. What else stands in this table belongs to overlay and dictionary. */
export const dictationHandlers = (hub: DictationNeeds) => {
	const { clipboardManager, textEditMonitor, windowManager, platform = process.platform } = hub;
	return {
		pasteText: fromPage(async (page, text, options) => {
			await handFocusBack({ overlay: windowManager.mainWindow, textEditMonitor, platform });
			await clipboardManager.pasteText(text, { ...options, senderPage: page });
		}),
		checkPasteTools: () => clipboardManager.checkPasteTools(),
		readClipboard: () => clipboardManager.readClipboard(),
		writeClipboard: fromPage((page, text) => clipboardManager.writeClipboard(text, page)),
		checkAccessibilityPermission: (silent) => clipboardManager.checkAccessibilityPermissions(silent),
		promptAccessibilityPermission: () => platform !== "darwin" || hub.system.trustedForAccessibility(true),
	} satisfies Partial<HandlersOf<typeof dictation>>;
};
