import type { NestRefusalReason, NoteItem } from "#types/store.ts";

/** Root, child and grandchild. */
const MAX_NOTE_DEPTH = 3;
const DEEPEST = MAX_NOTE_DEPTH - 1;
/** Ends every walk along parent links, so that damaged rows can't make one loop. */
const MAX_STEPS = MAX_NOTE_DEPTH + 2;

export type TreeNote = Pick<NoteItem, "id" | "parent_note_id" | "folder_id">;
export type NestVerdict = { ok: true } | { ok: false; reason: NestRefusalReason };
export interface TreeNode<T extends TreeNote = TreeNote> {
	note: T;
	children: TreeNode<T>[];
}
export interface FlatTreeRow<T extends TreeNote = TreeNote> {
	note: T;
	depth: number;
	/** Shown or not. */
	childCount: number;
}

type Index<T> = ReadonlyMap<number, T>;
type AnyId = number | string | null | undefined;

/** Ids of windows may arrive as text. */
const toId = (value: AnyId): number | null => {
	const id = Number(value);
	return Number.isInteger(id) && id > 0 ? id : null;
};
const at = <T>(index: Index<T>, id: AnyId): T | undefined => index.get(toId(id) ?? 0);
const refuse = (reason: NestRefusalReason): NestVerdict => ({ ok: false, reason });

function indexNotes<T extends TreeNote>(notes: readonly T[]): Index<T> {
	const index = new Map<number, T>();
	for (const note of notes) {
		const id = toId(note.id);
		if (id) index.set(id, note);
	}
	return index;
}

function childrenOf<T extends TreeNote>(index: Index<T>): Index<T[]> {
	const children = new Map<number, T[]>();
	for (const note of index.values()) {
		const parent = toId(note.parent_note_id);
		const siblings = children.get(parent ?? 0);
		if (siblings) siblings.push(note);
		else if (parent) children.set(parent, [note]);
	}
	return children;
}

/** 0 for a root; a chain that doesn't end counts as far as the walk goes. */
function depthOf<T extends TreeNote>(index: Index<T>, id: AnyId): number {
	let depth = 0;
	let note = at(index, id);
	while (note && depth < MAX_STEPS) {
		note = at(index, note.parent_note_id);
		if (note) depth++;
	}
	return depth;
}

function below<T extends TreeNote>(
	children: Index<T[]>,
	id: number,
	taken: Set<number>,
): { note: T; depth: number }[] {
	return (children.get(id) ?? []).flatMap((note) => {
		if (taken.has(note.id)) return [];
		taken.add(note.id);
		const deeper = below(children, note.id, taken).map((row) => ({ ...row, depth: row.depth + 1 }));
		return [{ note, depth: 1 }, ...deeper];
	});
}

/** Whether a note may be placed under another. Doubtful input is refused: a bad link would lose the note its parent. */
export function canNest(notes: readonly TreeNote[], noteId: AnyId, parentId: AnyId): NestVerdict {
	const index = indexNotes(notes);
	const note = at(index, noteId);
	const parent = at(index, parentId);
	if (!note || !parent) return refuse("generic");
	if (note === parent) return refuse("self");
	if (
		ancestorsOf(notes, parent.id)
			.slice(1 - MAX_STEPS)
			.includes(note)
	)
		return refuse("cycle");
	if (toId(note.folder_id) !== toId(parent.folder_id)) return refuse("workspace");
	const height = Math.max(
		0,
		...below(childrenOf(index), note.id, new Set([note.id])).map(({ depth }) => depth),
	);
	return depthOf(index, parent.id) + 1 + height > DEEPEST ? refuse("depth") : { ok: true };
}

/** Whether a new note may be created under this one. */
export function canCreateChild(notes: readonly TreeNote[], parentId: AnyId): NestVerdict {
	const index = indexNotes(notes);
	if (!at(index, parentId)) return refuse("generic");
	return depthOf(index, parentId) + 1 > DEEPEST ? refuse("depth") : { ok: true };
}

/** Hides no note: whatever has no usable parent in the list becomes a root. */
export function buildNoteTree<T extends TreeNote>(notes: readonly T[]) {
	const byId = indexNotes(notes);
	const nodes = new Map([...byId].map(([id, note]): [number, TreeNode<T>] => [id, { note, children: [] }]));
	const roots: TreeNode<T>[] = [];
	let orphanCount = 0;
	for (const [id, node] of nodes) {
		const parentId = toId(node.note.parent_note_id);
		const parent = nodes.get(parentId ?? 0);
		if (parentId && !parent) orphanCount++;
		const isRoot = !parent || parent === node || depthOf(byId, id) >= MAX_STEPS;
		(isRoot ? roots : parent.children).push(node);
	}
	return { roots, byId, orphanCount };
}

export const flattenVisible = <T extends TreeNote>(
	nodes: readonly TreeNode<T>[],
	isCollapsed: (id: number) => boolean = () => false,
	depth = 0,
): FlatTreeRow<T>[] =>
	nodes.flatMap(({ note, children }) => [
		{ note, depth, childCount: children.length },
		...(isCollapsed(note.id) ? [] : flattenVisible(children, isCollapsed, depth + 1)),
	]);

/** From the farthest one to the parent. */
export function ancestorsOf<T extends TreeNote>(notes: readonly T[], id: AnyId): T[] {
	const index = indexNotes(notes);
	const ancestors: T[] = [];
	let note = at(index, id);
	while (note && ancestors.length < MAX_STEPS) {
		note = at(index, note.parent_note_id);
		if (!note || ancestors.includes(note)) break;
		ancestors.unshift(note);
	}
	return ancestors;
}

/** Depth first, each note once. */
export const descendantsOf = <T extends TreeNote>(notes: readonly T[], id: AnyId): T[] =>
	below(childrenOf(indexNotes(notes)), toId(id) ?? 0, new Set()).map(({ note }) => note);

/** Under which notes of the list this one may be placed, in the order of the tree. */
export const findNestTargets = <T extends TreeNote>(notes: readonly T[], note: T): FlatTreeRow<T>[] =>
	flattenVisible(buildNoteTree(notes).roots).filter(
		({ note: { id } }) => id !== toId(note.parent_note_id) && canNest(notes, note.id, id).ok,
	);
