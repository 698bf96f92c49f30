import type { Node } from "@tiptap/pm/model";

/** The same places as in the block, with blanks for words that are code or a link to somewhere else. */
export function freeText(block: Node): string {
	const isFree = (child: Node) => !child.marks.some(({ type }) => /^(?:code|link)$/.test(type.name));
	return block.children
		.map((child) => (child.text && isFree(child) ? child.text : " ".repeat(child.nodeSize)))
		.join("");
}
