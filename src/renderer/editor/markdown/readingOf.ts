import type { Mark, Node } from "@tiptap/pm/model";
import { isAddress, sameAddress } from "#utils/notes/markdown/findAddresses.ts";
import { freeText } from "./freeText.ts";

/** Of what a text says: its letters, its structure and its marks, but not how they are spelled. */
export const readingOf = (node: Node): string => JSON.stringify(outline(node));

function outline(node: Node): unknown {
	const { start, level, depth } = node.attrs;
	const isDeep = level === 3; // another level leaves it behind
	const attrs = { ...node.attrs, start: start ?? 1, depth: isDeep ? depth : null, marker: null, tight: null };
	const inside = node.isTextblock
		? node.type.spec.code
			? node.textContent
			: inlineOutline(node)
		: node.children.filter((child) => !isEmptyLine(child)).map(outline);
	return [node.type.name, attrs, inside];
}

/** Inside a quote or an item it can't be written. */
export const isEmptyLine = (node: Node): boolean =>
	node.type.name === "paragraph" && !node.textContent.trim();

/** Marks of blanks can't be seen, blanks at the ends of lines can't be written, and an address is a link by itself. */
function inlineOutline(block: Node): string {
	const lineBreak = block.type.name === "heading" ? " " : "\n";
	let words = "";
	let last = "";
	const free = freeText(block);
	let end = 0;
	for (const child of block.children) {
		const before = free.slice(0, end).slice(-1);
		end += child.nodeSize;
		const isBare = ({ type, attrs }: Mark) =>
			type.name === "link" &&
			!attrs.title &&
			isAddress(child.text ?? "", attrs.href, before, free.slice(end));
		const marks = child.marks
			.filter((mark) => !isBare(mark))
			.map(nameOf)
			.sort()
			.join();
		for (const letter of child.text ?? lineBreak) {
			if (letter.trim() && marks !== last) {
				words += `\u0001${marks}\u0002`;
				last = marks;
			}
			words += letter;
		}
	}
	return words.trim().replace(/[ \t]+\n/g, "\n");
}
const nameOf = ({ type, attrs }: Mark): string =>
	type.name === "link" ? `link ${sameAddress(attrs.href)} ${attrs.title ?? ""}` : type.name;
