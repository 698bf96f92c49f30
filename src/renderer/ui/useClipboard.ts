/*
 * Offers two ways to paste, both handing trimmed text to a callback. One reads through the bridge
 * alone and passes a failure on to its caller; the other then tries the page's own clipboard and,
 * if that fails too, tells the user instead of throwing.
 */
import { useCallback } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { AlertDialogState } from "./useDialogs.ts";

type TakeText = (text: string) => void;

/** Hands over the trimmed text; blank text counts as none. */
async function take(read: () => Promise<string>, setText: TakeText): Promise<void> {
	const text = (await read()).trim();
	// Blank text is made a failure so that the next source gets its turn.
	if (!text) throw new Error("Empty clipboard");
	setText(text);
}
const readMain = async () => await bridge.readClipboard();
const readPage = () => navigator.clipboard.readText();

async function pasteFromClipboard(setText: TakeText): Promise<void> {
	try {
		await take(readMain, setText);
	} catch (error) {
		logger.error("Clipboard read failed:", error);
		throw error;
	}
}

export function useClipboard(showAlertDialog?: (message: Omit<AlertDialogState, "open">) => void) {
	const { t } = useTranslation();
	const pasteFromClipboardWithFallback = useCallback(
		async (setText: TakeText): Promise<void> => {
			for (const [name, read] of [
				["main", readMain],
				["page", readPage],
			] as const) {
				try {
					// Without `await` a rejection would leave the function past this `catch`, and
					// the second source would not be tried.
					return await take(read, setText);
				} catch (error) {
					logger.warn(`Nothing to paste from the clipboard of ${name}`, error);
				}
			}
			const description = t("hooks.clipboard.pasteFailed.description");
			if (showAlertDialog) showAlertDialog({ title: t("hooks.clipboard.pasteFailed.title"), description });
			else window.alert(description);
		},
		[t, showAlertDialog],
	);
	return { pasteFromClipboard, pasteFromClipboardWithFallback };
}
