import { ChevronDown, ChevronRight } from "lucide-react";
import {
	type FocusEvent,
	type KeyboardEvent,
	type MouseEventHandler,
	type ReactNode,
	type RefObject,
	useEffect,
	useRef,
} from "react";
import { useTranslation } from "react-i18next";
import { Icon } from "./Icon.tsx";

const ROW = ":is(.item-cover, [data-row])";
const rowsOf = (list: HTMLElement | null) => [...(list?.querySelectorAll<HTMLElement>(ROW) ?? [])];

interface ListProps {
	label: string;
	/** Names the open row; whenever this changes, the row is brought into view as soon as it is there. */
	open?: string | number | null;
	ref?: RefObject<HTMLDivElement | null>;
	/** `ItemRow`s; in a tree with a `FoldMark` as `lead`. */
	children: ReactNode;
	className?: string;
	onContextMenu?: MouseEventHandler;
}
/** Arrows, Home and End walk through the rows, beside Tab. In a tree the right arrow unfolds a row and the left one folds it. */
export function List({ label, open = null, ref, children, ...rest }: ListProps) {
	const own = useRef<HTMLDivElement>(null);
	const box = ref ?? own;
	const shown = useRef<typeof open>(null);
	const openRow = useRef<HTMLElement>(null);
	useEffect(() => {
		if (open === null) shown.current = null;
		const list = box.current;
		const row = list?.querySelector<HTMLElement>(`${ROW}[aria-current]`);
		if (!list || !row || open === shown.current) return;
		shown.current = open;
		// Whoever has the keyboard on the open row goes on with what is open now, such as a note that was brought back
		if (document.activeElement === openRow.current) row.focus({ preventScroll: true });
		openRow.current = row;
		// `scrollIntoView` would move whatever the list stands in as well
		const [place, frame] = [row.getBoundingClientRect(), list.getBoundingClientRect()];
		list.scrollTop += Math.min(0, place.top - frame.top) || Math.max(0, place.bottom - frame.bottom);
	});
	const keepFocus = useKeptFocus(box);
	return (
		<div {...rest} ref={box} role="group" aria-label={label} onKeyDown={walk} {...keepFocus}>
			{children}
		</div>
	);
}

/** When the row that has the focus vanishes, also by its menu or a dialog, the one that takes its place gets it. */
export function useKeptFocus(box: RefObject<HTMLElement | null>) {
	const held = useRef<{ place: number; row: Element } | null>(null);
	useEffect(() => {
		// The menu of a row that has gone is about to close, and nothing may be drawn after that.
		const isInItsMenu = held.current?.row.isConnected === false && document.activeElement?.closest(".menu");
		// Nothing has the keyboard then, or the dialog in which the list stands.
		const isFree = isInItsMenu || document.activeElement?.contains(box.current);
		if (!held.current || held.current.row.isConnected || !isFree) return;
		const rows = rowsOf(box.current);
		(rows[held.current.place] ?? rows.at(-1))?.focus();
	});
	const isOutside = (target: Element) => !box.current?.contains(target); // React tells of a row's dialogs, too
	return {
		onFocus: ({ target }: FocusEvent) => {
			if (isOutside(target)) return;
			const rows = rowsOf(box.current);
			const place = rows.findIndex((one) => one.parentElement?.contains(target));
			// What stands beside the rows gives way to the one that was left for it, what stands in their place to the first
			held.current = { place: place < 0 ? (held.current?.place ?? 0) : place, row: rows[place] ?? target };
		},
		onBlur: ({ target, relatedTarget }: FocusEvent) => {
			const layer = relatedTarget?.closest(".menu, .layer-dialog");
			const isAbove = layer && !layer.contains(box.current);
			if (!isOutside(target) && !isAbove && (!relatedTarget || isOutside(relatedTarget))) held.current = null;
		},
	};
}

function walk(event: KeyboardEvent<HTMLElement>): void {
	const { key, target, currentTarget } = event;
	if (!(target as Element).matches(ROW) || event.ctrlKey || event.altKey || event.metaKey) return;
	const rows = rowsOf(currentTarget);
	const index = rows.indexOf(target as HTMLElement);
	const next = {
		ArrowDown: rows[index + 1],
		ArrowUp: rows[index - 1],
		Home: rows[0],
		End: rows.at(-1),
	}[key];
	next?.focus();
	const wanted = { ArrowRight: "false", ArrowLeft: "true" }[key];
	const branch = `[aria-expanded="${wanted}"]:not([aria-haspopup])`; // the row's menu is folded as well
	const mark = (target as Element).parentElement?.querySelector<HTMLElement>(branch);
	if (wanted) mark?.click();
	if (next || mark) event.preventDefault(); // the list would scroll as well
}

/** For the search field above a list: Down goes to its first row, Enter opens that. */
export function useListSearch() {
	const list = useRef<HTMLDivElement>(null);
	const onKeyDown = (event: KeyboardEvent) => {
		const [first] = rowsOf(list.current);
		if (!first || !["ArrowDown", "Enter"].includes(event.key) || event.nativeEvent.isComposing) return;
		event.preventDefault();
		if (event.key === "Enter") first.click();
		else first.focus();
	};
	return { list, onKeyDown };
}

/** Opens and closes a branch of a tree. */
export function FoldMark({ isFolded, onFold }: { isFolded: boolean; onFold: () => void }) {
	const { t } = useTranslation();
	return (
		<button
			type="button"
			className="relative cursor-pointer"
			tabIndex={-1} // the arrows do it from the row
			aria-expanded={!isFolded}
			aria-label={t(isFolded ? "notes.tree.expand" : "notes.tree.collapse")}
			onClick={onFold}
		>
			<Icon of={isFolded ? ChevronRight : ChevronDown} size="sm" />
		</button>
	);
}
