/*
 * Turns what a user does with a recording into calls to the main process, and their results into
 * toasts and dialogs. Deleting and clearing first open a confirmation, and only its onConfirm
 * starts the work. The dialogs are returned along with the actions, because the caller has to
 * render them. Deletions don't touch the list here, as the store hears of them by events; only a
 * successful retry writes its row into the store directly.
 */
import { useTranslation } from "react-i18next";
import { transcriptionHistory } from "#renderer/activity/historyStore.ts";
import { bridge } from "#renderer/app/bridge.ts";
import { transcribeAgain } from "#renderer/dictation/routes/transcribeAgain.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { Outcome } from "#types/result.ts";
import { settle } from "#utils/lib/settle.ts";

/**
 * How long the toasts for copying, pasting and clearing stay when all went well. Failures set no
 * duration.
 */
const SHORT_MS = 2000;
/**
 * The longest wait for this window to lose the focus.
 */
const ASIDE_MS = 1000;

/** Pasted text goes to the window in front. After a click that is this one, so it makes way for the one before it. */
async function stepAside(): Promise<void> {
	// Another window is already in front, so there is nothing to minimize.
	if (!document.hasFocus()) return;
	// Listens before minimizing; a blur that came during the call would otherwise be missed.
	const isLeft = new Promise((resolve) => addEventListener("blur", resolve, { once: true }));
	await bridge.windowMinimize();
	// The timeout resolves rather than rejects. The check after it decides: if the focus is still
	// here, the error keeps the text from being pasted into this very window.
	await Promise.race([isLeft, new Promise((resolve) => setTimeout(resolve, ASIDE_MS))]);
	if (document.hasFocus()) throw new Error("No other window took the focus");
}

/** What can be done with recordings of the history. Each action tells how it went. */
export function useHistoryActions() {
	const { t } = useTranslation();
	const { toast } = useToast();
	const dialogs = useDialogs();

	// The outcome's name forms both translation keys: "copied" leads to copiedTitle and
	// copiedDescription.
	const tell = (answer: Outcome, done: "copied" | "pasted", failed: "couldNotCopy" | "couldNotPaste") => {
		const name = answer.success ? done : failed;
		toast({
			title: t(`controlPanel.history.${name}Title`),
			description: t(`controlPanel.history.${name}Description`),
			...(answer.success
				? { variant: "success" as const, duration: SHORT_MS }
				: { variant: "destructive" as const }),
		});
	};
	const deleteNow = async (id: number) => {
		const answer = await settle(bridge.deleteTranscription(id));
		if (answer.success) return;
		// An answer that carries an error gets the generic text, one that only lacks success the
		// specific one.
		const reason = "error" in answer ? "couldNotDeleteDescriptionGeneric" : "couldNotDeleteDescription";
		dialogs.showAlertDialog({
			title: t("controlPanel.history.couldNotDeleteTitle"),
			description: t(`controlPanel.history.${reason}`),
		});
	};
	const clearNow = async () => {
		const { success } = await settle(bridge.clearTranscriptions());
		if (success) {
			const title = t("controlPanel.history.clearAllSuccess");
			return void toast({ title, variant: "success", duration: SHORT_MS });
		}
		dialogs.showAlertDialog({
			title: t("controlPanel.history.clearAllErrorTitle"),
			description: t("controlPanel.history.clearAllErrorDescription"),
		});
	};

	return {
		dialogs,
		copyToClipboard: async (text: string) =>
			tell(await settle(bridge.writeClipboard(text)), "copied", "couldNotCopy"),
		pasteTranscription: async (text: string) => {
			// Perhaps the voice agent's: no row says so
			const paste = () => bridge.pasteText(text, { isAnswer: true });
			// A failure to step aside and a failure to paste both end as null.
			const outcome = await stepAside()
				.then(paste)
				.catch(() => null);
			// "copied" is reported as copied and "pasted" as pasted. Null makes done "pasted",
			// which null doesn't equal, so the failure is told.
			const done = outcome === "copied" ? outcome : "pasted";
			tell({ success: outcome === done }, done, "couldNotPaste");
		},
		deleteTranscription: (id: number) =>
			dialogs.showConfirmDialog({
				title: t("controlPanel.history.deleteTitle"),
				description: t("controlPanel.history.deleteDescription"),
				variant: "destructive",
				onConfirm: () => void deleteNow(id),
			}),
		clearAllTranscriptions: () =>
			dialogs.showConfirmDialog({
				title: t("controlPanel.history.clearAllTitle"),
				description: t("controlPanel.history.clearAllDescription"),
				variant: "destructive",
				confirmText: t("controlPanel.history.clearAll"),
				onConfirm: () => void clearNow(),
			}),
		onShowAudioInFolder: async (id: number) => {
			const { success } = await settle(bridge.showAudioInFolder(id));
			if (!success) toast({ title: t("controlPanel.history.audioNotFound"), variant: "destructive" });
		},
		onRetryTranscription: async (id: number) => {
			const answer = await settle(transcribeAgain(id, bridge));
			// Success alone isn't enough: without a row there is nothing to put in the list, and
			// the retry is reported as failed.
			if (answer.success && "transcription" in answer && answer.transcription) {
				transcriptionHistory.update(answer.transcription);
				return void toast({ title: t("controlPanel.history.retrySuccess"), variant: "success" });
			}
			const title = t("controlPanel.history.retryError");
			toast({ title, description: answer.error, variant: "destructive" });
		},
	};
}
