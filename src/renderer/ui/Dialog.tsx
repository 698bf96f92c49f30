import "./dialog.css";
import * as RadixAlert from "@radix-ui/react-alert-dialog";
import * as RadixDialog from "@radix-ui/react-dialog";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "./Button.tsx";
import { classes } from "./classes.ts";
import type { AlertDialogState, ConfirmDialogState } from "./useDialogs.ts";

/** Both hear Escape before the dialog does: an open list, and a hotkey that is being recorded. */
const HAS_ESCAPE = '[role="dialog"] :is([aria-haspopup="listbox"][aria-expanded="true"], [data-capturing])';
const inner = {
	onEscapeKeyDown: (event: KeyboardEvent) => {
		if (document.querySelector(HAS_ESCAPE)) event.preventDefault();
	},
	/** A dialog with pages begins at the open one. */
	onOpenAutoFocus: (event: Event) => {
		const page = (event.target as Element).querySelector<HTMLElement>('button[aria-current="page"]');
		if (!page) return;
		event.preventDefault();
		page.focus();
	},
	/** A press on a toast is no press beside the dialog. */
	onInteractOutside: (event: Event) => {
		if ((event.target as Element).closest(".toasts")) event.preventDefault();
	},
};

interface DialogProps {
	isOpen: boolean;
	onClose: () => void;
	title: ReactNode;
	description?: ReactNode;
	children?: ReactNode;
	/** Buttons, the way out left of the answer. */
	footer?: ReactNode;
	className?: string;
}
export function Dialog({ title, description, children, footer, className, ...frame }: DialogProps) {
	return (
		<Modal {...frame} className={classes("dialog scroll", className)} isDescribed={Boolean(description)}>
			<header>
				<RadixDialog.Title>{title}</RadixDialog.Title>
				{description && <RadixDialog.Description>{description}</RadixDialog.Description>}
			</header>
			{children}
			{footer && <footer>{footer}</footer>}
		</Modal>
	);
}

type FrameDialogProps = Pick<DialogProps, "isOpen" | "onClose" | "children" | "className"> & {
	title: string;
};
/** A dialog that draws its whole frame itself, as the settings do. `title` is for screen readers. */
export function FrameDialog({ title, children, ...frame }: FrameDialogProps) {
	return (
		<Modal {...frame}>
			<RadixDialog.Title className="visually-hidden">{title}</RadixDialog.Title>
			{children}
		</Modal>
	);
}

type ModalProps = Pick<DialogProps, "isOpen" | "onClose" | "children" | "className"> & {
	isDescribed?: boolean;
};
function Modal({ isOpen, onClose, className, isDescribed, children }: ModalProps) {
	return (
		<RadixDialog.Root open={isOpen} onOpenChange={(open) => !open && onClose()}>
			<RadixDialog.Portal>
				<RadixDialog.Overlay className="scrim" />
				<RadixDialog.Content
					{...inner}
					className={classes("layer-dialog", className)}
					{...(isDescribed ? {} : { "aria-describedby": undefined })}
				>
					{children}
				</RadixDialog.Content>
			</RadixDialog.Portal>
		</RadixDialog.Root>
	);
}

interface Closable {
	onClose: () => void;
}
/** A question that must be answered; a press outside doesn't close it. */
export function ConfirmDialog(props: ConfirmDialogState & Closable) {
	const { t } = useTranslation();
	const { open, title, description, onConfirm, onClose, variant, confirmText, cancelText } = props;
	return (
		<Alert open={open} title={title} description={description} onClose={onClose}>
			<RadixAlert.Cancel asChild>
				<Button>{cancelText ?? t("common.cancel")}</Button>
			</RadixAlert.Cancel>
			<RadixAlert.Action asChild>
				<Button look={variant === "destructive" ? "danger" : "primary"} onClick={onConfirm}>
					{confirmText ?? t(variant === "destructive" ? "common.delete" : "common.done")}
				</Button>
			</RadixAlert.Action>
		</Alert>
	);
}

/** Something to know, with one way on. */
export function AlertDialog(props: AlertDialogState & Closable) {
	return (
		<Alert {...props}>
			<RadixAlert.Action asChild>
				<Button look="primary">OK</Button>
			</RadixAlert.Action>
		</Alert>
	);
}

function Alert(props: AlertDialogState & Closable & { children: ReactNode }) {
	const { open, title, description, onClose, children } = props;
	return (
		<RadixAlert.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
			<RadixAlert.Portal>
				<RadixAlert.Overlay className="scrim" />
				<RadixAlert.Content
					className="dialog scroll layer-dialog"
					{...(description ? {} : { "aria-describedby": undefined })}
				>
					<header>
						<RadixAlert.Title>{title}</RadixAlert.Title>
						{description && <RadixAlert.Description>{description}</RadixAlert.Description>}
					</header>
					<footer>{children}</footer>
				</RadixAlert.Content>
			</RadixAlert.Portal>
		</RadixAlert.Root>
	);
}
