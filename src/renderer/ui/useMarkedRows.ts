import { type ClipboardEvent, type RefObject, useEffect, useEffectEvent, useState } from "react";
import { flushSync } from "react-dom";
import { latinKey } from "#utils/hotkeys/latinKey.ts";

const NO_ROWS: readonly number[] = [];
const rowOf = (node: Node | null | undefined) =>
	(node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>("[data-index]") ?? null;

/** Of a key press. Left to the browser, it marks the whole window. */
export const marksAll = (
	event: Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey" | "shiftKey" | "altKey">,
): boolean => (event.ctrlKey || event.metaKey) && !event.shiftKey && !event.altKey && latinKey(event) === "a";

/** The marked part of an element's words. */
function markedWords(marked: Range, words: Element | null | undefined): string {
	if (!words || !marked.intersectsNode(words)) return "";
	const part = document.createRange();
	part.selectNodeContents(words);
	if (marked.compareBoundaryPoints(Range.START_TO_START, part) > 0)
		part.setStart(marked.startContainer, marked.startOffset);
	if (marked.compareBoundaryPoints(Range.END_TO_END, part) < 0)
		part.setEnd(marked.endContainer, marked.endOffset);
	return part.toString();
}

/**
 * Marks and copies rows of which only those in sight are drawn. The two in which the marking begins and ends have to stay:
 * `kept`. Of the others `textOf` knows the words; a row draws them in an element with `data-words`.
 */
export function useMarkedRows<T>(
	list: RefObject<HTMLElement | null>,
	items: readonly T[],
	textOf?: (item: T) => string,
) {
	const [kept, setKept] = useState(NO_ROWS);
	const canCopy = Boolean(textOf);
	const lastIndex = items.length - 1;
	/** Else the browser marks the whole window, also behind a dialog. */
	const markAll = useEffectEvent((event: KeyboardEvent) => {
		if (!marksAll(event) || (event.target as Element).matches("input, textarea, [contenteditable]")) return;
		event.preventDefault();
		flushSync(() => setKept([0, lastIndex]));
		const [first, last] = [0, lastIndex].map((index) =>
			list.current?.querySelector(`[data-index="${index}"]`),
		);
		if (first && last) getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length);
	});
	useEffect(() => {
		const box = list.current;
		if (!box || !canCopy) return;
		const follow = () => {
			const selection = getSelection();
			const rows = [selection?.anchorNode, selection?.focusNode]
				.map(rowOf)
				.flatMap((row) => (row && box.contains(row) ? Number(row.dataset.index) : []));
			setKept((before) => (before.join() === rows.join() ? before : rows));
		};
		/** Beside a dialog the browser scrolls on, but marks nothing more. */
		let pointer: MouseEvent | null = null;
		const point = (event: MouseEvent) => {
			pointer = event.buttons === 1 && (pointer || box.contains(event.target as Node)) ? event : null;
		};
		const markOn = () => {
			const { top, bottom } = box.getBoundingClientRect();
			if (!pointer || (pointer.clientY > top && pointer.clientY < bottom)) return;
			const rows = Array.from(box.querySelectorAll("[data-index]")).filter((row) => {
				const place = row.getBoundingClientRect();
				return place.bottom > top && place.top < bottom;
			});
			const isBelow = pointer.clientY >= bottom;
			const row = rows.at(isBelow ? -1 : 0);
			if (row) getSelection()?.extend(row, isBelow ? row.childNodes.length : 0);
		};
		const frame = box.closest<HTMLElement>('[role="dialog"]') ?? box;
		const over = new AbortController();
		const { signal } = over;
		document.addEventListener("selectionchange", follow, { signal });
		for (const type of ["mousedown", "mousemove", "mouseup"] as const)
			addEventListener(type, point, { signal });
		box.addEventListener("scroll", () => requestAnimationFrame(markOn), { signal }); // once the rows are drawn
		frame.addEventListener("keydown", (event) => markAll(event), { signal });
		return () => over.abort();
	}, [list, canCopy]);

	const copy = (event: ClipboardEvent) => {
		const selection = getSelection();
		const marked = selection?.rangeCount ? selection.getRangeAt(0) : null;
		if (!textOf || !marked || marked.collapsed) return;
		const [first, last] = [marked.startContainer, marked.endContainer].map(rowOf);
		const from = Number(first?.dataset.index ?? 0);
		const to = Number(last?.dataset.index ?? lastIndex);
		const wordsOf = (row: HTMLElement | null | undefined) =>
			markedWords(marked, row?.querySelector("[data-words]"));
		const others = items.slice(from + 1, to).map(textOf);
		const lines = from === to ? [wordsOf(first)] : [wordsOf(first), ...others, wordsOf(last)];
		const text = lines.filter(Boolean).join("\n");
		if (!text) return; // the browser copies a name or a time
		event.clipboardData.setData("text/plain", text);
		event.preventDefault();
	};
	return { kept, copy };
}
