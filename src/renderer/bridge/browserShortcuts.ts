type Press = Pick<KeyboardEvent, "key" | "ctrlKey" | "altKey" | "shiftKey" | "metaKey">;

/** What a text field does by itself with Control or Command held. */
const EDITING = new Set([
	"a",
	"c",
	"v",
	"x",
	"y",
	"z",
	"arrowleft",
	"arrowright",
	"arrowup",
	"arrowdown",
	"home",
	"end",
	"backspace",
	"delete",
	"enter",
	"insert",
]);

/**
 * Keys with which a browser would open tabs, print or leave the page. New ones keep coming,
 * so that everything counts which is no editing.
 */
export function isBrowserShortcut({ key, ctrlKey, altKey, shiftKey, metaKey }: Press): boolean {
	if (key === "F10" && shiftKey) return false; // the menu of what has the focus
	if (/^F\d+$/.test(key)) return true;
	if (altKey && !ctrlKey) return /^(Arrow|Home$|F\d)/.test(key) || /^[a-z]$/i.test(key);
	if (!ctrlKey && !metaKey) return false;
	if (altKey && key.length === 1) return false; // the right Alt key types letters this way
	const isClearing = shiftKey && key === "Delete"; // "clear browsing data"
	return isClearing || !EDITING.has(key.toLowerCase());
}
