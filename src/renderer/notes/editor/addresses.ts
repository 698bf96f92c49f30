import { Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { type EditorState, Plugin, PluginKey } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { findAddresses } from "./markdown/findAddresses.ts";

export const LINK_ATTRIBUTES = { rel: "noopener noreferrer nofollow", target: "_blank" };

const key = new PluginKey<DecorationSet>("addresses");

/** The address that all of the selection, or the caret, belongs to. */
export function selectedAddress(state: EditorState): { from: number; to: number; href: string } | undefined {
	const { from, to } = state.selection;
	const [found] = key.getState(state)?.find(from, to) ?? [];
	if (!found || found.from > from || found.to < to) return undefined;
	return { from: found.from, to: found.to, href: found.spec.href };
}

/** Web addresses in the text look like links, also while they are being typed. */
export const Addresses = Extension.create({
	name: "addresses",
	addProseMirrorPlugins() {
		const { editor } = this;
		const plugin: Plugin<DecorationSet> = new Plugin({
			key,
			state: {
				init: (_config, { doc }) => DecorationSet.create(doc, linksIn(doc, 0, doc.content.size)),
				apply(tr, links, { doc: before }, { doc }) {
					if (!tr.docChanged) return links;
					const mapped = links.map(tr.mapping, doc);
					const from = before.content.findDiffStart(doc.content);
					const end = before.content.findDiffEnd(doc.content);
					if (from === null || !end) return mapped;
					const [start, stop] = wordsAround(doc, from, Math.max(from, end.b));
					return mapped.remove(mapped.find(start, stop)).add(doc, linksIn(doc, start, stop));
				},
			},
			props: {
				decorations: (state) => key.getState(state),
				/** An address pasted over words becomes their link; over another address it takes its place. */
				handlePaste({ state }, _event, { content }) {
					const text = content.textBetween(0, content.size, "\n").trim();
					const [address] = findAddresses(text);
					if (state.selection.empty || address?.to !== text.length || address.from > 0) return false;
					return !selectedAddress(state) && editor.commands.setLink({ href: address.href });
				},
			},
		});
		return [plugin];
	},
});

/** Up to the next blanks, since an address has none. */
function wordsAround(doc: Node, from: number, to: number): [number, number] {
	const $from = doc.resolve(from);
	const $to = doc.resolve(to);
	const textOf = ({ parent }: typeof $from, start: number, end: number) =>
		parent.isTextblock ? parent.textBetween(start, end, "\n", "\n") : "";
	const before = textOf($from, 0, $from.parentOffset);
	const after = textOf($to, $to.parentOffset, $to.parent.content.size);
	return [from - (/\S*$/.exec(before)?.[0].length ?? 0), to + (/^\S*/.exec(after)?.[0].length ?? 0)];
}

function linksIn(doc: Node, from: number, to: number): Decoration[] {
	const { link, code } = doc.type.schema.marks;
	const links: Decoration[] = [];
	doc.nodesBetween(from, to, (block, pos) => {
		if (!block.isTextblock) return true;
		if (block.type.spec.code) return false;
		const start = Math.max(0, from - pos - 1);
		const text = block.textBetween(start, Math.min(block.content.size, to - pos - 1), "\n", "\n");
		for (const address of findAddresses(text)) {
			const [first, last] = [start + address.from, start + address.to];
			if ([link, code].some((mark) => mark && block.rangeHasMark(first, last, mark))) continue;
			const { href } = address;
			const attributes = { nodeName: "a", href, ...LINK_ATTRIBUTES };
			links.push(Decoration.inline(pos + 1 + first, pos + 1 + last, attributes, { href }));
		}
		return false;
	});
	return links;
}
