import { useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, useEffect, useRef } from "react";
import { classes } from "./classes.ts";

interface WindowedListProps<T> {
	label: string;
	items: readonly T[];
	keyOf: (item: T) => string | number;
	/** About how high a row is, in pixels; each is measured once it is drawn. */
	rowHeight: number;
	/** Brought into view whenever it changes: the sentence that is being played, the one that was found. */
	current?: number;
	children: (item: T, index: number) => ReactNode;
	className?: string;
}
/** Scrolls through any number of rows, and draws only those in sight. It needs a height of its own. */
export function WindowedList<T>(props: WindowedListProps<T>) {
	const { label, items, keyOf, rowHeight, current, children, className } = props;
	const box = useRef<HTMLDivElement>(null);
	// oxlint-disable-next-line react/incompatible-library -- no compiler memoizes our components
	const rows = useVirtualizer({
		count: items.length,
		getScrollElement: () => box.current,
		estimateSize: () => rowHeight,
		getItemKey: (index) => keyOf(items[index]!),
		overscan: 8,
	});
	useEffect(() => {
		if (current !== undefined && current >= 0) rows.scrollToIndex(current, { align: "auto" });
	}, [current, rows]);
	const drawn = rows.getVirtualItems();
	return (
		// biome-ignore lint/a11y/noNoninteractiveTabindex: who has no pointer scrolls it with the keys
		<div ref={box} className={classes("scroll", className)} role="region" aria-label={label} tabIndex={0}>
			<ol className="relative" style={{ height: rows.getTotalSize() }}>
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
						{children(items[index]!, index)}
					</li>
				))}
			</ol>
		</div>
	);
}
