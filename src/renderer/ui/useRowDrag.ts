import { type DragEvent, useState } from "react";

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
/** Rows that are dragged onto each other: gives each row, by its key, what `ItemRow` takes as `drag`. */
export function useRowDrag<K>({ type, nameOf, canDrop, onDrop }: RowDragRules<K>): (row: K) => RowDrag {
	const [dragged, setDragged] = useState<{ row: K } | null>(null);
	const [target, setTarget] = useState<{ row: K } | null>(null);
	const end = () => {
		setDragged(null);
		setTarget(null);
	};
	return (row) => ({
		isDragged: dragged?.row === row,
		isDropTarget: target?.row === row,
		events: {
			draggable: true,
			onDragStart: (event) => {
				event.dataTransfer.effectAllowed = "move";
				event.dataTransfer.setData(type, String(row));
				showAtPointer(event.dataTransfer, nameOf(row));
				setDragged({ row });
			},
			onDragEnd: end,
			onDragOver: (event) => {
				if (!dragged || !canDrop(dragged.row, row)) return;
				event.preventDefault(); // says that it may be dropped here
				if (target?.row !== row) setTarget({ row });
			},
			onDragLeave: (event) => {
				if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setTarget(null);
			},
			onDrop: (event) => {
				event.preventDefault();
				if (dragged && canDrop(dragged.row, row)) onDrop(dragged.row, row);
				end();
			},
		},
	});
}

const LONGEST_NAME = 24;

/** The browser takes its picture of the label at the end of this turn. */
function showAtPointer(transfer: DataTransfer, name: string): void {
	const label = document.createElement("div");
	label.className = "drag-label";
	label.textContent = name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}…` : name;
	document.body.append(label);
	transfer.setDragImage(label, 0, 0);
	requestAnimationFrame(() => label.remove());
}
