import { Selection } from "@tiptap/pm/state";
import type { EditorProps, EditorView } from "@tiptap/pm/view";

/** What the kit knows of a press, until the button is up. */
interface KitInput {
	mouseDown: { mightDrag: unknown } | null;
	/** Null unless it marks at this moment. */
	mouseSelecting: unknown;
}
const inputOf = (view: EditorView) => (view as EditorView & { input: KitInput }).input;

/** Nobody sees a caret that was left behind: with Shift, all from there on would be marked, and gone with the next letter. */
function setCaretFirst(view: EditorView, { shiftKey, clientX, clientY }: MouseEvent): void {
	const place = shiftKey && !view.hasFocus() && view.posAtCoords({ left: clientX, top: clientY });
	if (place) view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(place.pos))));
}

function findScroller(box: HTMLElement | null): HTMLElement | null {
	const isIt =
		!box || (box.scrollHeight > box.clientHeight && /auto|scroll/.test(getComputedStyle(box).overflowY));
	return isIt ? box : findScroller(box.parentElement);
}

const FRAME_MS = 16;
/** No hand keeps still while it clicks, and the next letter would replace the one that it has marked. */
const CLICK_PX = 2;
/** By then the browser drags, if it ever does. */
const DRAG_REPORTS = 5;
/** Until the button is up. Past an edge the text scrolls, also under a hand that rests. */
function followPointer(view: EditorView, press: MouseEvent): void {
	if (press.button !== 0) return;
	const scroller = findScroller(view.dom);
	let pointer = press;
	let hasMoved = false;
	let reports = 0;
	const isDragging = () => Boolean(inputOf(view).mouseDown?.mightDrag);
	const over = new AbortController();
	const timer = setInterval(() => {
		if (!scroller || isDragging()) return;
		const { top, bottom } = scroller.getBoundingClientRect();
		const beyond = Math.min(pointer.clientY - top, 0) || Math.max(pointer.clientY - bottom, 0);
		if (beyond === 0) return;
		scroller.scrollBy(0, Math.sign(beyond) * Math.min(2 + Math.abs(beyond) / 2, 24));
		view.root.dispatchEvent(new MouseEvent("mousemove", pointer)); // another place is under it
	}, FRAME_MS);
	over.signal.addEventListener("abort", () => clearInterval(timer));
	const move = (event: MouseEvent) => {
		pointer = event;
		hasMoved ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > CLICK_PX;
		if (event.buttons === 0) over.abort();
		// A quick hand is far away before the browser drags what it holds: the kit would mark other words
		else if (!hasMoved || (isDragging() && reports++ < DRAG_REPORTS)) event.stopPropagation();
	};
	addEventListener("mousemove", move, { capture: true, signal: over.signal });
	for (const end of ["mouseup", "dragstart", "blur"])
		addEventListener(end, () => over.abort(), { signal: over.signal });
}

export const pointer = {
	/** A press shows its place already. A text that moves under the pointer would mean another one. */
	handleScrollToSelection: (view) => inputOf(view).mouseSelecting !== null,
	/** Taken out and put in again, marked words that are dropped onto themselves would join what is left around them. */
	handleDrop(view, { clientX, clientY }, _words, isMove) {
		const place = view.posAtCoords({ left: clientX, top: clientY });
		const { from, to } = view.state.selection;
		return isMove && place !== null && from <= place.pos && place.pos <= to;
	},
	handleDOMEvents: {
		mousedown(view, event) {
			setCaretFirst(view, event);
			followPointer(view, event);
		},
	},
} satisfies EditorProps;
