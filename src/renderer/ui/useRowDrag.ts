import { type DragEvent, useLayoutEffect, useRef, useState } from "react";
import { shorten } from "#utils/lib/shorten.ts";

export interface RowDrag {
	isDragged: boolean;
	isDropTarget: boolean;
	events: {
		draggable: true;
		onDragStart: (event: DragEvent) => void;
		onDragEnd: () => void;
		onDragOver: (event: DragEvent) => void;
		onDragLeave: (event: DragEvent) => void;
		onDrop: (event: DragEvent) => void;
	};
}
interface RowDragRules<K> {
	/** What other programs are told that is dragged; its value is the row's key. */
	type: string;
	/** Goes along with the pointer. */
	nameOf: (row: K) => string;
	canDrop: (dragged: K, target: K) => boolean;
	onDrop: (dragged: K, target: K) => void;
}
/**
 * Rows that are dragged onto each other: gives each row, by its key, what `ItemRow` takes as `drag`. It is the same object
 * until the row looks different, so that rows may compare it.
 */
export function useRowDrag<K>(rules: RowDragRules<K>): (row: K) => RowDrag {
	const [looks, setLooks] = useState<{ dragged?: { row: K }; target?: { row: K } }>({});
	const current = useRef({ rules, looks });
	useLayoutEffect(() => {
		current.current = { rules, looks };
	});
	const [made] = useState(() => new Map<K, RowDrag>());

	const canDrop = (row: K) => {
		const { rules, looks } = current.current;
		return looks.dragged !== undefined && rules.canDrop(looks.dragged.row, row);
	};
	const eventsOf = (row: K): RowDrag["events"] => ({
		draggable: true,
		onDragStart: ({ dataTransfer }) => {
			const { type, nameOf } = current.current.rules;
			dataTransfer.effectAllowed = "move";
			dataTransfer.setData(type, String(row));
			showAtPointer(dataTransfer, nameOf(row));
			setLooks({ dragged: { row } });
		},
		onDragEnd: () => setLooks({}),
		onDragOver: (event) => {
			if (!canDrop(row)) return;
			event.preventDefault(); // says that it may be dropped here
			if (current.current.looks.target?.row !== row) setLooks((now) => ({ ...now, target: { row } }));
		},
		onDragLeave: (event) => {
			if (event.currentTarget.contains(event.relatedTarget as Node | null)) return;
			setLooks(({ dragged }) => (dragged ? { dragged } : {}));
		},
		onDrop: (event) => {
			event.preventDefault();
			const { rules, looks } = current.current;
			if (looks.dragged && canDrop(row)) rules.onDrop(looks.dragged.row, row);
			setLooks({});
		},
	});
	return (row) => {
		const isDragged = looks.dragged?.row === row;
		const isDropTarget = looks.target?.row === row;
		const before = made.get(row);
		if (before?.isDragged === isDragged && before.isDropTarget === isDropTarget) return before;
		const drag = { isDragged, isDropTarget, events: before?.events ?? eventsOf(row) };
		made.set(row, drag);
		return drag;
	};
}

const LONGEST_NAME = 24;

/** The browser takes its picture of the label at the end of this turn. */
function showAtPointer(transfer: DataTransfer, name: string): void {
	const label = document.createElement("div");
	label.className = "drag-label";
	label.textContent = shorten(name, LONGEST_NAME);
	document.body.append(label);
	transfer.setDragImage(label, 0, 0);
	requestAnimationFrame(() => label.remove());
}
