import { useCallback, useState } from "react";

export interface AlertDialogState {
	open: boolean;
	title: string;
	description?: string;
}
export interface ConfirmDialogState extends AlertDialogState {
	onConfirm: () => void;
	variant?: "default" | "destructive";
	/** The answer as a verb. */
	confirmText?: string;
	cancelText?: string;
}
const noQuestion: ConfirmDialogState = { open: false, title: "", onConfirm: () => {} };
const noMessage: AlertDialogState = { open: false, title: "" };

/** The state of a screen's question and message; `ConfirmDialog` and `AlertDialog` take it as it is. */
export function useDialogs() {
	const [confirmDialog, setConfirmDialog] = useState(noQuestion);
	const [alertDialog, setAlertDialog] = useState(noMessage);
	return {
		confirmDialog,
		alertDialog,
		setAlertDialog,
		showConfirmDialog: useCallback(
			(question: Omit<ConfirmDialogState, "open">) => setConfirmDialog({ ...question, open: true }),
			[],
		),
		showAlertDialog: useCallback(
			(message: Omit<AlertDialogState, "open">) => setAlertDialog({ ...message, open: true }),
			[],
		),
		// They keep their words while they fade.
		hideConfirmDialog: useCallback(() => setConfirmDialog((last) => ({ ...last, open: false })), []),
		hideAlertDialog: useCallback(() => setAlertDialog((last) => ({ ...last, open: false })), []),
	};
}
