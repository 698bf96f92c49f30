/*
 * Draws a window's toasts and lets the components inside show them. The provider owns one store
 * and hands it down by context; `useToast` takes its functions from there, and each new entry is
 * drawn at the end of the stack. How long a toast stays is counted in the store, which the pointer
 * and the focus only tell to pause or go on. Undoing reaches the store from a toast's button or
 * from the keyboard. The stack also remembers where the focus came from, so that a button that
 * vanishes with its toast can give it back.
 */
import "#renderer/ui/close.css";
import "#renderer/ui/monoBox.css";
import "./toasts.css";
import { Check, Copy, X } from "lucide-react";
import {
	type CSSProperties,
	createContext,
	type FocusEvent as ReactFocusEvent,
	type ReactNode,
	type RefObject,
	useContext,
	useEffect,
	useRef,
	useState,
} from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { getCachedPlatform } from "#renderer/app/platform.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { classes } from "#renderer/ui/classes.ts";
import { Fold } from "#renderer/ui/Fold.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import { formatHotkeyLabelForPlatform } from "#utils/hotkeys/hotkeyLabels.ts";
import { latinKey } from "#utils/hotkeys/latinKey.ts";
import { createToastStore, type ToastEntry, type ToastState, type ToastStore } from "./toastStore.ts";
import { useRoomForToasts, useToldPlace } from "./useRoomForToasts.ts";

/**
 * Null stands for a missing provider, which `useToast` turns into an error.
 */
const ToastContext = createContext<ToastStore | null>(null);

interface ToastProviderProps {
	children: ReactNode;
	isControlPanel: boolean;
	recordError: (title: string, description: string) => void;
	/** In a window that screen readers leave out. */
	tell?: (title?: string, description?: string) => void;
}
export function ToastProvider({ children, isControlPanel, recordError, tell }: ToastProviderProps) {
	// Made once for the life of the provider: the `recordError` and `tell` of the first render
	// stay in use, and later ones are not taken up.
	const [store] = useState(() => createToastStore(recordError, tell));
	// Timers would otherwise go on changing the store after the provider has left the page.
	useEffect(() => () => store.getState().stopTimers(), [store]);
	useEffect(() => {
		const press = (event: KeyboardEvent) => {
			const isUndo =
				(event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey && latinKey(event) === "z";
			// `closest` also finds an editable parent, as the target may be an element somewhere
			// inside the edited text.
			const isForText =
				event.target instanceof Element && event.target.closest("input, textarea, [contenteditable]");
			if (!isUndo || isForText) return;
			event.preventDefault(); // the browser would undo what was typed last, wherever that stands
			// Without an id this takes the newest toast that can be undone. When there is none it
			// does nothing, though the key has been taken all the same.
			store.getState().undo();
		};
		addEventListener("keydown", press);
		return () => removeEventListener("keydown", press);
	}, [store]);
	const entries = useStore(store, (state) => state.entries);
	const stack = useRef<HTMLDivElement>(null);
	// Just one of these two hooks is active: the control panel makes room, any other window tells
	// where its toasts are.
	useRoomForToasts(stack, isControlPanel);
	useToldPlace(stack, "toasts", !isControlPanel);
	const focusedBefore = useRef<Element | null>(null);
	// The element that lost the focus last, anywhere on the page. It is kept in a ref, since
	// nothing drawn depends on it.
	const lastLeft = useRef<EventTarget | null>(null);
	useEffect(() => {
		const note = ({ target }: FocusEvent) => void (lastLeft.current = target);
		addEventListener("focusout", note);
		return () => removeEventListener("focusout", note);
	}, []);
	// Runs for focus on anything in the stack, as React's `onFocus` bubbles.
	const noteFocus = ({ currentTarget, target, relatedTarget }: ReactFocusEvent) => {
		// Moving from one toast button to another must not replace the place outside, or the focus
		// would be given back to a button that may be gone.
		if (currentTarget.contains(relatedTarget)) return;
		// Nothing is told of when the Tab key comes around the edge of the page
		const before = relatedTarget ?? (target.matches(":focus-visible") ? lastLeft.current : null);
		// With no related target, the element left last counts only if the focus is visible, as it
		// is after the Tab key. Otherwise there is nothing to return to.
		focusedBefore.current = before instanceof Element ? before : null;
	};
	return (
		<ToastContext value={store}>
			{children}
			{/* Also while it is empty: screen readers tell what is added to a place that they know. */}
			<div
				ref={stack}
				className={classes("toasts", !isControlPanel && "toasts-float")}
				role="status"
				onFocus={noteFocus}
			>
				{entries.map((entry) => (
					<Toast key={entry.id} entry={entry} actions={store.getState()} focusedBefore={focusedBefore} />
				))}
			</div>
		</ToastContext>
	);
}

/**
 * A component that uses this is drawn again when the number of toasts changes. Toasts that are
 * just leaving still count. `toast` and `dismiss` stay the same functions for the life of the
 * store, so they can be dependencies of an effect.
 */
export function useToast(): Pick<ToastState, "toast" | "dismiss"> & { toastCount: number } {
	const store = useContext(ToastContext);
	if (!store) throw new Error("useToast needs a ToastProvider around it");
	const toastCount = useStore(store, (state) => state.entries.length);
	const { toast, dismiss } = store.getState();
	return { toast, dismiss, toastCount };
}

const looks = { default: "", destructive: "toast-danger", success: "toast-success" };

interface ToastProps {
	entry: ToastEntry;
	actions: ToastState;
	/** Gets the focus back from a button that leaves with the toast. */
	focusedBefore: RefObject<Element | null>;
}
function Toast({ entry, actions, focusedBefore }: ToastProps) {
	const { t } = useTranslation();
	// Makes a click handler that first acts on this toast and then returns the focus, which would
	// be lost with the removed button. The page does not scroll to the element that gets it.
	const leave = (act: (id: string) => void) => () => {
		act(id);
		if (focusedBefore.current instanceof HTMLElement) focusedBefore.current.focus({ preventScroll: true });
	};
	const {
		id,
		title,
		description,
		detail,
		command,
		variant = "default",
		duration,
		readableMs,
		action,
		onUndo,
		isExiting,
	} = entry;
	const [isReadable, setIsReadable] = useState(true);
	// Counts from when the toast is first drawn and hides only the second line; title and buttons
	// stay. Pausing the toast does not stop this timer.
	useEffect(() => {
		if (readableMs === undefined) return;
		const timer = setTimeout(() => setIsReadable(false), readableMs);
		return () => clearTimeout(timer);
	}, [readableMs]);
	// Without a title the description is already the bold first line, so there is no second. A
	// command is cut out because it gets a box of its own: "Run npm install" with the command "npm
	// install" leaves "Run".
	const secondLine =
		isReadable && title && (command ? description?.replace(command, "").trim() : description);
	// Blur also comes when the focus moves between two buttons of the same toast: it resumes, and
	// the focus event right after pauses again. While the pointer is still over the toast, blur
	// does not resume it. `--time` hands the duration to the styles.
	return (
		<div
			className={classes(
				"toast",
				looks[variant],
				duration > 0 && !isExiting && "is-timed",
				isExiting && "is-leaving",
			)}
			style={{ "--time": `${duration}ms` } as CSSProperties}
			onPointerEnter={() => actions.pause(id)}
			onPointerLeave={() => actions.resume(id)}
			onFocus={() => actions.pause(id)}
			onBlur={({ currentTarget }) => currentTarget.matches(":hover") || actions.resume(id)}
		>
			<div className="grow">
				<b>{title || description}</b>
				{secondLine &&
					(variant === "destructive" && !detail && !command ? (
						<CopyableText text={secondLine} copyLabel={t("common.copyError")} />
					) : (
						<p>{secondLine}</p>
					))}
				{command && <CopyableText text={command} copyLabel={t("common.copy")} />}
				{detail && (
					<Fold className="text-sm" title={t("common.details")} titleClass="text-muted">
						<CopyableText text={detail} copyLabel={t("common.copyError")} />
					</Fold>
				)}
			</div>
			{typeof action === "function" ? action(() => actions.dismiss(id)) : action}
			{onUndo && (
				<span className="visually-hidden">
					{formatHotkeyLabelForPlatform("CommandOrControl+Z", getCachedPlatform())}
				</span>
			)}
			{onUndo && (
				<Button size="sm" onClick={leave(actions.undo)}>
					{t("app.toasts.undo")}
				</Button>
			)}
			<button
				type="button"
				className="corner-close close"
				aria-label={t("common.close")}
				onClick={leave(actions.dismiss)}
			>
				<Icon of={X} size="sm" />
			</button>
		</div>
	);
}

function CopyableText({ text, copyLabel }: { text: string; copyLabel: string }) {
	const [isCopied, setIsCopied] = useMomentary(false, 2000);
	// Handles a refused write as well, so the click handler can drop the promise without leaving a
	// rejection unhandled.
	const copy = () =>
		navigator.clipboard.writeText(text).then(
			() => setIsCopied(true),
			() => setIsCopied(false), // the text is there to be selected
		);
	return (
		<pre className="mono-box scroll">
			<span>{text}</span>
			<button type="button" className="chip-x" aria-label={copyLabel} onClick={() => void copy()}>
				<Icon of={isCopied ? Check : Copy} size="sm" />
			</button>
		</pre>
	);
}
