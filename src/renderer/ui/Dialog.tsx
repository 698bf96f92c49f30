import "./dialog.css";
import { AlertDialog as BaseAlert } from "@base-ui/react/alert-dialog";
import { Dialog as Base } from "@base-ui/react/dialog";
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { announce } from "./announce.ts";
import { Button } from "./Button.tsx";
import { classes } from "./classes.ts";
import type { AlertDialogState, ConfirmDialogState } from "./useDialogs.ts";
import { useFirstMoment } from "./useFirstMoment.ts";
import { useTextBehind } from "./writtenText.ts";

/** A hotkey that is being recorded hears Escape before the dialog does. */
const HAS_ESCAPE = '[role="dialog"] [data-capturing]';
/** A dialog with pages begins at the open one, one that only asks for a yes at its answer. */
const FIRST = 'button[aria-current="page"], [data-first-focus]';
const isOurs = ({ reason, event }: Base.Root.ChangeEventDetails): boolean => {
	if (reason === "escape-key") return document.querySelector(HAS_ESCAPE) === null;
	// A press on a toast is no press beside the dialog.
	return reason !== "outside-press" || !(event.target as Element).closest(".toasts");
};

let openDialogs = 0;
/**
 * The library hides the window from screen readers. Its controls would come back in surroundings that these don't know, and
 * stay silent for good; those that can't be used meanwhile come back as new ones. Answers the dialog's `onFocus`: whatever
 * loses the focus before isn't given it back.
 */
function useWindowBehind(isOpen: boolean): () => void {
	const [hasFocus, setHasFocus] = useState(false);
	useLayoutEffect(() => {
		if (!isOpen || !hasFocus) return;
		const count = (change: number) => {
			openDialogs += change;
			document.querySelector("#root")?.toggleAttribute("data-behind-dialog", openDialogs > 0);
		};
		count(1);
		return () => count(-1);
	}, [isOpen, hasFocus]);
	return () => setHasFocus(true);
}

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
		<Modal {...frame} className={classes("dialog scroll", className)}>
			<header>
				<Base.Title>{title}</Base.Title>
				{description && <Base.Description>{description}</Base.Description>}
			</header>
			{children}
			{footer && <footer>{footer}</footer>}
		</Modal>
	);
}

type FrameDialogProps = ModalProps & { title: string };
/** A dialog that draws its whole frame itself, as the settings do. `title` is for screen readers. */
export function FrameDialog({ title, children, ...frame }: FrameDialogProps) {
	return (
		<Modal {...frame}>
			<Base.Title className="visually-hidden">{title}</Base.Title>
			{children}
		</Modal>
	);
}

type ModalProps = Pick<DialogProps, "isOpen" | "onClose" | "children" | "className">;
function Modal({ isOpen, onClose, ...box }: ModalProps) {
	return (
		<Base.Root
			open={isOpen}
			onOpenChange={(_open, details) => (isOurs(details) ? onClose() : details.cancel())}
		>
			<Base.Portal>
				<Base.Backdrop className="scrim" />
				<Box isOpen={isOpen} {...box} />
			</Base.Portal>
		</Base.Root>
	);
}
function Box({ isOpen, className, children }: Omit<ModalProps, "onClose">) {
	const box = useRef<HTMLDivElement>(null);
	useEffect(() => {
		// A screen reader knows nothing any more of what had the keyboard, and takes the new place in silence.
		if (isOpen) announce(box.current?.querySelector("h2")?.innerText ?? "");
	}, [isOpen]);
	return (
		<Base.Popup
			ref={box}
			className={classes("layer-dialog", className)}
			initialFocus={() => box.current?.querySelector<HTMLElement>(FIRST) ?? true}
			finalFocus={useTextBehind(isOpen)}
			onFocus={useWindowBehind(isOpen)}
		>
			{children}
		</Base.Popup>
	);
}

interface Closable {
	onClose: () => void;
}
/** A question that must be answered; a press outside doesn't close it. Enter never destroys anything unasked. */
export function ConfirmDialog(props: ConfirmDialogState & Closable) {
	const { t } = useTranslation();
	const { onConfirm, onClose, variant, confirmText, cancelText, ...question } = props;
	const answer = useRef<HTMLButtonElement>(null);
	const isDestructive = variant === "destructive";
	return (
		<Alert {...question} onClose={onClose} first={isDestructive ? undefined : answer}>
			<BaseAlert.Close render={<Button />}>{cancelText ?? t("common.cancel")}</BaseAlert.Close>
			<BaseAlert.Close
				ref={answer}
				render={<Button look={isDestructive ? "danger" : "primary"} />}
				onClick={onConfirm}
			>
				{confirmText ?? t(isDestructive ? "common.delete" : "common.done")}
			</BaseAlert.Close>
		</Alert>
	);
}

/** Something to know, with one way on. */
export function AlertDialog(props: AlertDialogState & Closable) {
	return (
		<Alert {...props}>
			<BaseAlert.Close render={<Button look="primary" />}>OK</BaseAlert.Close>
		</Alert>
	);
}

/** The second half of a double click on what has opened the question doesn't answer it. */
function Answers({ children }: { children: ReactNode }) {
	return <footer {...useFirstMoment()}>{children}</footer>;
}

interface AlertProps extends AlertDialogState, Closable {
	/** Gets the focus; else the first button does. */
	first?: RefObject<HTMLElement | null>;
	children: ReactNode;
}
function Alert({ onClose, ...question }: AlertProps) {
	return (
		<BaseAlert.Root open={question.open} onOpenChange={onClose}>
			<BaseAlert.Portal>
				{/* A press beside the question leaves the keyboard at its answer. */}
				<BaseAlert.Backdrop className="scrim" onMouseDown={(press) => press.preventDefault()} />
				<Question {...question} />
			</BaseAlert.Portal>
		</BaseAlert.Root>
	);
}
function Question({ open, title, description, first, children }: Omit<AlertProps, "onClose">) {
	return (
		<BaseAlert.Popup
			className="dialog scroll layer-dialog"
			initialFocus={first}
			finalFocus={useTextBehind(open)}
			onFocus={useWindowBehind(open)}
		>
			<header>
				<BaseAlert.Title>{title}</BaseAlert.Title>
				{description && <BaseAlert.Description>{description}</BaseAlert.Description>}
			</header>
			<Answers>{children}</Answers>
		</BaseAlert.Popup>
	);
}
