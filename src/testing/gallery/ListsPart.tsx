/*
 * Shows a searchable tree of four notes with folding, dragging and a context menu. The fixed array
 * supplies ids, titles and starting parents, while a map in state holds the current parents, so a
 * drop changes the map and not the array. Each render filters the array by query and fold state,
 * then draws depth and lead icon from the map.
 */
import { CornerDownRight, Trash2 } from "lucide-react";
import { useState } from "react";
import { SearchField } from "#renderer/ui/Field.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { FoldMark, List, useListSearch } from "#renderer/ui/List.tsx";
import { ContextMenu, MenuItem } from "#renderer/ui/Menu.tsx";
import { ItemRow } from "#renderer/ui/Rows.tsx";
import { useRowDrag } from "#renderer/ui/useRowDrag.ts";
import { Group } from "./Group.tsx";

/**
 * Parent 0 means top level, so no row may use 0 as its id.
 */
const tree = [
	{ id: 1, title: "Kitchen refit", parent: 0 },
	{ id: 2, title: "Questions for the plasterer", parent: 1 },
	{ id: 3, title: "Window sizes", parent: 1 },
	{ id: 4, title: "Choir: autumn programme", parent: 0 },
];

export function ListsPart() {
	const [open, setOpen] = useState(3);
	const [isFolded, setIsFolded] = useState(false);
	const [query, setQuery] = useState("");
	// Copied from the tree once, on the first render; from then on this map decides who is whose
	// parent.
	const [parents, setParents] = useState(new Map(tree.map(({ id, parent }) => [id, parent])));
	const { list, onKeyDown } = useListSearch();
	const dragOf = useRowDrag<number>({
		type: "application/x-row",
		// The lookup must succeed, which holds because dragOf gets only ids taken from the tree.
		nameOf: (row) => tree.find(({ id }) => id === row)!.title,
		// Row 1 is the only target, and it can't be dropped on itself. That keeps the tree one
		// level deep.
		canDrop: (dragged, target) => dragged !== target && target === 1,
		// Builds a new map, since changing the old one in place would not trigger a render.
		// Dropping 4 on 1 gives 4 the parent 1, so it is indented and folds away with 2 and 3.
		onDrop: (dragged, target) => setParents(new Map(parents).set(dragged, target)),
	});
	// Both conditions must hold: with the query "win", row 3 matches, yet it stays hidden while
	// the tree is folded.
	const rows = tree.filter(
		({ id, title }) =>
			title.toLowerCase().includes(query.toLowerCase()) && !(isFolded && parents.get(id) !== 0),
	);
	return (
		<Group title="List and tree: arrows, drag, right click">
			<SearchField value={query} onChange={setQuery} onKeyDown={onKeyDown} placeholder="Search the tree" />
			<List label="Notes" open={open} ref={list} className="grid gap-0.5">
				{rows.map(({ id, title }) => (
					<ContextMenu
						key={id}
						label={title}
						entries={
							<MenuItem icon={Trash2} isDanger onSelect={() => {}}>
								Delete
							</MenuItem>
						}
					>
						<ItemRow
							title={title}
							age="2d"
							current={open === id}
							onOpen={() => setOpen(id)}
							depth={parents.get(id) ? 1 : 0}
							drag={dragOf(id)}
							lead={
								id === 1 ? (
									<FoldMark isFolded={isFolded} onFold={() => setIsFolded(!isFolded)} />
								) : (
									parents.get(id) !== 0 && <Icon of={CornerDownRight} size="sm" />
								)
							}
						/>
					</ContextMenu>
				))}
			</List>
		</Group>
	);
}
