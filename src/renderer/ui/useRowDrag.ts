import { type DragEvent, useState } from "react";

export interface RowDrag {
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
	canDrop: (dragged: K, target: K) => boolean;
	onDrop: (dragged: K, target: K) => void;
}
/** Rows that are dragged onto each other: gives each row, by its key, what `ItemRow` takes as `drag`. */
export function useRowDrag<K>({ canDrop, onDrop }: RowDragRules<K>): (row: K) => RowDrag {
	const [dragged, setDragged] = useState<{ row: K } | null>(null);
	const [target, setTarget] = useState<{ row: K } | null>(null);
	const end = () => {
		setDragged(null);
		setTarget(null);
	};
	return (row) => ({
		isDropTarget: target?.row === row,
		events: {
			draggable: true,
			onDragStart: (event) => {
				event.dataTransfer.effectAllowed = "move";
				event.dataTransfer.setData("application/x-row", ""); // some desktops drag nothing that is empty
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
