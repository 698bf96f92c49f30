/*
 * Gives the workspace dialogs their common frame: a form around the caller's fields, with cancel
 * and submit buttons in the footer. Submitting runs the caller's onSubmit, and its promise decides
 * whether the dialog closes or a toast gives the reason.
 */
import { type ReactNode, useId, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#renderer/ui/Button.tsx";
import { Dialog } from "#renderer/ui/Dialog.tsx";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";

interface WorkspaceDialogProps {
	open: boolean;
	onOpenChange: (isOpen: boolean) => void;
	title: string;
	description: string;
	submit: { label: string; busyLabel: string; errorTitle: string; isDisabled: boolean };
	/** The dialog closes when it has succeeded, and stays open with a notice when it fails. */
	onSubmit: () => Promise<void>;
	children: ReactNode;
}
/** Asks for something that the account's cloud then does. */
export function WorkspaceDialog(props: WorkspaceDialogProps) {
	const { open, onOpenChange, title, description, submit, onSubmit, children } = props;
	const { t } = useTranslation();
	const { toast } = useToast();
	// The submit button stands in the footer, outside the form element, and is tied to it by this
	// id.
	const form = useId();
	const [isSubmitting, setIsSubmitting] = useState(false);
	const send = async () => {
		// Keeps a second submit from sending the request twice while the first is under way.
		if (submit.isDisabled || isSubmitting) return;
		setIsSubmitting(true);
		try {
			await onSubmit();
			onOpenChange(false);
		} catch (error) {
			const reason = error instanceof Error ? error.message : t("common.unknownError");
			toast({ title: submit.errorTitle, description: reason, variant: "destructive" });
		} finally {
			// Runs after a failure too; without it the buttons would stay blocked and no new try
			// would be possible.
			setIsSubmitting(false);
		}
	};
	return (
		<Dialog
			isOpen={open}
			onClose={() => onOpenChange(false)}
			title={title}
			description={description}
			footer={
				<>
					<Button disabled={isSubmitting} onClick={() => onOpenChange(false)}>
						{t("common.cancel")}
					</Button>
					<Button type="submit" form={form} look="primary" isBusy={isSubmitting} disabled={submit.isDisabled}>
						{isSubmitting ? submit.busyLabel : submit.label}
					</Button>
				</>
			}
		>
			<form
				id={form}
				className="grid gap-4"
				onSubmit={(event) => {
					// Without this the browser would submit the form itself and load the page
					// anew.
					event.preventDefault();
					void send();
				}}
			>
				{children}
			</form>
		</Dialog>
	);
}
