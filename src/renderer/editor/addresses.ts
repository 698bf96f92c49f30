import { type Command, Extension } from "@tiptap/core";
import type { Node } from "@tiptap/pm/model";
import { type EditorState, Plugin, PluginKey, Selection } from "@tiptap/pm/state";
import { Decoration, DecorationSet } from "@tiptap/pm/view";
import { findAddresses } from "#utils/notes/markdown/findAddresses.ts";
import { freeText } from "./markdown/freeText.ts";

export const LINK_ATTRIBUTES = { rel: "noopener noreferrer nofollow", target: "_blank" };

const key = new PluginKey<DecorationSet>("addresses");

/** The address that all of the selection, or the caret, belongs to. */
export function selectedAddress(state: EditorState): { from: number; to: number; href: string } | undefined {
	const { from, to } = state.selection;
	const [found] = key.getState(state)?.find(from, to, ({ href }) => href) ?? [];
	if (!found || found.from > from || found.to < to) return undefined;
	return { from: found.from, to: found.to, href: found.spec.href };
}

/** Who types on would write over the linked words. */
export const goBehind: Command = ({ tr }) => {
	tr.setSelection(Selection.near(tr.selection.$to, -1));
	return true;
};

/** A picture that stands in the text as letters. Its thousands of lines would be laid out for each letter that is typed. */
const DATA = /(?<![\w+/=])[\w+/=]{1000,}/g;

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
					const overlap = Math.max(0, from - Math.min(end.a, end.b)); // of a paragraph below its double
					const [start, stop] = wordsAround(doc, from, end.b + overlap);
					return mapped.remove(mapped.find(start, stop)).add(doc, linksIn(doc, start, stop));
				},
			},
			props: {
				decorations: (state) => key.getState(state),
				/** An address pasted over words becomes their link; over another address it takes its place. */
				handlePaste({ state }, _event, { content }) {
					const text = content.textBetween(0, content.size, "\n", "\n").trim();
					const [address] = findAddresses(text);
					const { empty, from, to } = state.selection;
					if (empty || address?.to !== text.length || address.from > 0) return false;
					const [old, ...more] = key.getState(state)?.find(from + 1, to - 1, ({ href }) => href) ?? [];
					if (!old) {
						const isLink = editor.commands.setLink({ href: address.href }); // code has none
						return isLink && editor.commands.command(goBehind);
					}
					const isAlone =
						state.doc.textBetween(old.from, old.to) === state.doc.textBetween(from, to, " ").trim();
					if (isAlone && more.length === 0) editor.commands.setTextSelection({ from: old.from, to: old.to });
					return false;
				},
			},
		});
		return [plugin];
	},
});

/** Up to the next blanks, since an address has none. Looked for only where a word begins: a picture in a text is a very long one. */
function wordsAround(doc: Node, from: number, to: number): [number, number] {
	const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
	const before = freeText($from.parent).slice(0, $from.parentOffset);
	const after = freeText($to.parent).slice($to.parentOffset);
	return [from - (/(?<!\S)\S*$/.exec(before)?.[0].length ?? 0), to + (/^\S*/.exec(after)?.[0].length ?? 0)];
}

function linksIn(doc: Node, from: number, to: number): Decoration[] {
	const links: Decoration[] = [];
	doc.nodesBetween(from, to, (block, pos) => {
		if (!block.isTextblock || block.type.spec.code) return !block.isTextblock;
		const start = Math.max(pos + 1, from);
		const text = freeText(block).slice(start - pos - 1, to - pos - 1);
		for (const { 0: data, index } of text.matchAll(DATA))
			links.push(Decoration.inline(start + index, start + index + data.length, { class: "data" }));
		for (const address of findAddresses(text)) {
			const { href } = address;
			const attributes = { nodeName: "a", href, ...LINK_ATTRIBUTES };
			links.push(Decoration.inline(start + address.from, start + address.to, attributes, { href }));
		}
		return false;
	});
	return links;
}
