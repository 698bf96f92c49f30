import type { EditorProps } from "@tiptap/pm/view";

/** A press on a link sets the caret there; the window would open it. */
const keepLinkClosed = (_view: unknown, event: Event) => {
	if (event.target instanceof Element && event.target.closest("a")) event.preventDefault();
	return false;
};

/** Ctrl+E exports, and Ctrl+Alt+2 folds the list: the application menu hears of keys that nobody has taken. */
const isMenuKey = ({ ctrlKey, metaKey, altKey, shiftKey, key, code }: KeyboardEvent) =>
	(ctrlKey || metaKey) && !shiftKey && (altKey ? code === "Digit2" : key === "e");

export const leaveToOthers: EditorProps["handleDOMEvents"] = {
	click: keepLinkClosed,
	auxclick: keepLinkClosed,
	keydown: (_view, event) => isMenuKey(event),
};
