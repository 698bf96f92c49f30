import type { EditorProps, EditorView } from "@tiptap/pm/view";
import { latinKey } from "#utils/hotkeys/latinKey.ts";

/** A press on a link sets the caret there; the window would open it. */
const keepLinkClosed = (_view: unknown, event: Event) => {
	if (event.target instanceof Element && event.target.closest("a")) event.preventDefault();
	return false;
};

/** Ctrl+E exports, and Ctrl+Alt+2 folds the list: the application menu hears of keys that nobody has taken. */
const isMenuKey = (event: KeyboardEvent) =>
	(event.ctrlKey || event.metaKey) &&
	!event.shiftKey &&
	(event.altKey ? event.code === "Digit2" : latinKey(event) === "e");

/** Tab indents a list; after Escape it goes on to what comes next, such as the bar beside a marked passage. */
let isLeaving = false;
const isWayOut = ({ key }: KeyboardEvent) => {
	const leaves = isLeaving && key === "Tab";
	if (key !== "Shift") isLeaving = key === "Escape";
	return leaves;
};

/** The box of a task stands in the text, whose caret is elsewhere. What undoes its tick is for the text all the same. */
const isForControl = ({ dom }: EditorView, { target, ctrlKey, metaKey }: KeyboardEvent) =>
	target !== dom && !ctrlKey && !metaKey;

/** Whoever ticks a task by key goes on from its box; the kit gives the keyboard to the text in the next frame. */
const stayAtBox = (_view: EditorView, { target }: Event) => {
	if (target instanceof HTMLElement && target === document.activeElement)
		requestAnimationFrame(() => target.focus({ preventScroll: true }));
	return false;
};

/**
 * A browser undoes what was typed last, wherever in the window: Ctrl+Z in a title or a search would take words of the text.
 * And a letter pressed at a task's box would be written over the marked words.
 */
const keepFromOtherFields = ({ dom }: EditorView, event: InputEvent) => {
	const isInside = dom.contains(document.activeElement);
	const isAtControl = isInside && document.activeElement !== dom;
	const isMeant = event.inputType.startsWith("history") ? isInside : !isAtControl;
	if (!isMeant) event.preventDefault();
	return !isMeant;
};

export const leaveToOthers: EditorProps["handleDOMEvents"] = {
	click: keepLinkClosed,
	auxclick: keepLinkClosed,
	keydown: (view, event) => isForControl(view, event) || isWayOut(event) || isMenuKey(event),
	keypress: isForControl,
	change: stayAtBox,
	beforeinput: keepFromOtherFields,
};
