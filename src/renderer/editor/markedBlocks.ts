import { type Fragment, type Node, type ResolvedPos, Slice } from "@tiptap/pm/model";

/** "4. Mai" stays the fourth without the days before it. Steps, which begin with 1, begin anew where they are pasted. */
export const withDays = ({ content, openStart, openEnd }: Slice, from: ResolvedPos): Slice =>
	new Slice(withNumbers(content, from, 2), openStart, openEnd);

/** What is marked, as other programs get it in letters: with the numbers on the screen, and without chips, which open nothing there. */
export const markedBlocks = ({ content }: Slice, from: ResolvedPos): Node[] =>
	withoutOuterItems(withNumbers(content, from, 0).content).filter(({ type }) => type.name !== "brewChip");

/** Of lists that begin with this number or a later one. */
function withNumbers(content: Fragment, from: ResolvedPos, least: number, depth = 1): Fragment {
	const first = content.firstChild;
	if (!first || depth > from.depth) return content;
	const { start } = from.node(depth).attrs;
	const attrs = start >= least ? { ...first.attrs, start: start + from.index(depth) } : first.attrs;
	const inside = withNumbers(first.content, from, least, depth + 1);
	return content.replaceChild(0, first.type.create(attrs, inside, first.marks));
}

/** An item whose own words aren't marked leaves only what stands in it. */
function withoutOuterItems(blocks: readonly Node[]): readonly Node[] {
	const [list, ...others] = blocks;
	const item = list?.firstChild;
	if (!list || !item?.type.name.endsWith("Item") || item.firstChild?.type.name === "paragraph") return blocks;
	const more = list.type.create(
		{ ...list.attrs, start: list.attrs.start + 1 },
		list.content.cut(item.nodeSize),
	);
	return [...withoutOuterItems(item.children), ...(more.childCount > 0 ? [more] : []), ...others];
}
