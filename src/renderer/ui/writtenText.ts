import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { focusBeforeKeys } from "./keptKeys.ts";

// Who writes has the keyboard in the text, whatever they press beside it. Nothing that floats needs a rule of its own.

/** Fields of a form are filled in and left; here people go on. */
const TEXT = '[contenteditable]:not([contenteditable="false"]), [data-chat-input]';
/** Arrows go on from a pressed row, and whoever records or summarizes a note turns to what comes of it. */
const WAYS_ON = ".item-cover, [data-row], .capture";
const LAYERS = ".layer, .layer-dialog";

const focusedText = (): HTMLElement | null => {
	const { activeElement } = document;
	return activeElement instanceof HTMLElement && activeElement.matches(TEXT) ? activeElement : null;
};

/**
 * A button that is pressed by pointer takes no keyboard from a text: the next blank would press it again. Neither does one
 * above a note while nothing has the keyboard: the tab that shows the text again.
 */
export function keepKeyboardInText(): void {
	const press = (event: MouseEvent) => {
		const button = event.target instanceof Element && event.target.closest("button");
		if (!button || button.closest(WAYS_ON)) return;
		const isFree = document.activeElement === document.body && button.closest(".page-head");
		if (isFree || focusedText()) event.preventDefault();
	};
	addEventListener("mousedown", press, true);
}

/**
 * For whatever floats: the text that had the keyboard when it opened has it again as soon as it closes, a frame before the
 * library would give it to the button. Answers the library's `finalFocus`.
 */
export function useTextBehind(isOpen: boolean): false | undefined {
	const [text] = useState(() => (isOpen ? (focusBeforeKeys() ?? focusedText()) : null));
	const isWaiting = useRef(false);
	const giveBack = useCallback(() => {
		const focused = document.activeElement as HTMLElement | null;
		const isFree = !focused || focused.tabIndex < 0 || focused.closest(LAYERS); // else people have gone on elsewhere
		if (isWaiting.current && isFree) text?.focus({ preventScroll: true });
		isWaiting.current = false;
	}, [text]);
	// Only once React has changed the page: until then it hears of no focus, and gives it back to what had it
	useLayoutEffect(() => {
		if (isOpen) isWaiting.current = true;
		else giveBack();
	}, [isOpen, giveBack]);
	useEffect(() => giveBack, [giveBack]); // it may leave at once
	return text ? false : undefined;
}
