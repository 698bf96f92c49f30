import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { classes } from "./classes.ts";
import { useMarkedRows } from "./useMarkedRows.ts";

const NEAR_END_PX = 80;

interface WindowedListProps<T> {
	label: string;
	items: readonly T[];
	keyOf: (item: T) => string | number;
	/** About how high a row is, in pixels; each is measured once it is drawn. */
	rowHeight: number;
	/** Brought into view whenever it changes: the sentence that is being played, the one that was found. */
	current?: number;
	/** It then stands so far below the top, in pixels, wherever it was. */
	currentTop?: number;
	/** Whoever is near the end sees the rows that join it. */
	followsEnd?: boolean;
	/** How near that is, in pixels. */
	nearEnd?: number;
	startsAtEnd?: boolean;
	/** The row that is a stop at first, where the first one has no buttons. */
	firstStop?: number;
	/**
	 * One row is a stop for the Tab key, the one that had the focus last: the buttons of all others need the tab index -1.
	 * The arrow keys go from row to row.
	 */
	children: (item: T, index: number, isStop: boolean) => ReactNode;
	/** Scrolls along, below the last row. */
	end?: ReactNode;
	/** What is copied of a marked row; it draws these words in an element with `data-words`. */
	textOf?: (item: T) => string;
	className?: string;
}
/** Scrolls through any number of rows, and draws only those in sight. It needs a height of its own. */
export function WindowedList<T>(props: WindowedListProps<T>) {
	const { label, items, keyOf, rowHeight, current, currentTop, children, end, className } = props;
	const { followsEnd, nearEnd = NEAR_END_PX, startsAtEnd } = props;
	const box = useRef<HTMLDivElement>(null);
	const [lastStop, setStop] = useState(props.firstStop ?? 0);
	const stop = Math.min(lastStop, items.length - 1);
	const marked = useMarkedRows(box, items, props.textOf);
	// oxlint-disable-next-line react/incompatible-library -- no compiler memoizes our components
	const rows = useVirtualizer({
		count: items.length,
		getScrollElement: () => box.current,
		estimateSize: () => rowHeight,
		getItemKey: (index) => keyOf(items[index]!),
		overscan: 8,
		anchorTo: followsEnd ? "end" : "start",
		followOnAppend: followsEnd,
		scrollEndThreshold: nearEnd,
		scrollPaddingStart: currentTop,
		// Out of sight some are still there: the focus may be in it, or the end of what is marked.
		rangeExtractor: (range) => {
			const kept = [stop, ...marked.kept].filter((index) => index >= 0 && index < items.length);
			return [...new Set([...defaultRangeExtractor(range), ...kept])].sort((a, b) => a - b);
		},
	});
	const align = currentTop === undefined ? "auto" : "start";
	useEffect(() => {
		if (startsAtEnd) rows.scrollToIndex(rows.options.count - 1, { align: "end" });
	}, [startsAtEnd, rows]);
	useEffect(() => {
		if (current !== undefined && current >= 0) rows.scrollToIndex(current, { align });
	}, [current, align, rows]);
	useEffect(
		() => (followsEnd && box.current ? keepEnd(box.current, nearEnd) : undefined),
		[followsEnd, nearEnd],
	);
	const drawn = rows.getVirtualItems();
	const goByArrow = (event: KeyboardEvent<HTMLOListElement>) => {
		const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
		const row = rowOf(event);
		if (!step || !row) return;
		event.preventDefault();
		const next = event.currentTarget.querySelector(`[data-index="${Number(row.dataset.index) + step}"]`);
		const place = buttonsOf(row).indexOf(event.target as HTMLElement);
		const buttons = buttonsOf(next);
		(buttons[place] ?? buttons.at(-1))?.focus();
	};
	return (
		// biome-ignore lint/a11y/noNoninteractiveTabindex: who has no pointer scrolls it with the keys
		<div ref={box} className={classes("scroll", className)} role="region" aria-label={label} tabIndex={0}>
			<ol
				className="relative"
				style={{ height: rows.getTotalSize() }}
				onFocus={(event) => setStop(Number(rowOf(event)?.dataset.index ?? lastStop))}
				onKeyDown={goByArrow}
				onCopy={marked.copy}
			>
				{drawn.map(({ key, index, start }) => (
					<li
						key={key}
						ref={rows.measureElement}
						data-index={index}
						aria-setsize={items.length}
						aria-posinset={index + 1}
						className="absolute inset-x-0 top-0"
						style={{ translate: `0 ${start}px` }}
					>
						{children(items[index]!, index, index === stop)}
					</li>
				))}
			</ol>
			{end}
		</div>
	);
}

/** Whoever has seen the last rows still sees them when the list gets lower. */
function keepEnd(list: HTMLElement, nearEnd: number): () => void {
	let height = list.clientHeight;
	const observer = new ResizeObserver(() => {
		const endBefore = list.scrollTop + height;
		const isLower = list.clientHeight < height;
		height = list.clientHeight;
		if (!isLower || list.scrollHeight - endBefore > nearEnd) return;
		list.scrollTop = list.scrollHeight;
		list.dispatchEvent(new Event("scroll")); // the browser's own comes a frame later: a row may join before
	});
	observer.observe(list);
	return () => observer.disconnect();
}

/** None for what floats above the list, though its events come here as well. */
const rowOf = ({ target, currentTarget }: { target: EventTarget; currentTarget: Element }) =>
	currentTarget.contains(target as Node) ? (target as Element).closest<HTMLElement>("li") : null;
const buttonsOf = (row: Element | null) => [...(row?.querySelectorAll<HTMLElement>("button") ?? [])];
