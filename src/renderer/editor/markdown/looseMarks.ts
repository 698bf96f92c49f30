import { Fragment, Mark, type Node } from "@tiptap/pm/model";
import { findAddresses } from "#utils/notes/markdown/findAddresses.ts";
import { freeText } from "./freeText.ts";

/** The same letters with fewer marks. */
export function withoutMarks(node: Node, names: RegExp): Node {
	if (node.isInline) return node.mark(node.marks.filter(({ type }) => !names.test(type.name)));
	return node.copy(Fragment.from(node.children.map((child) => withoutMarks(child, names))));
}

interface Letter {
	/** Null for a line break. */
	letter: string | null;
	/** Its place in the block. */
	at: number;
	node: Node;
	marks: readonly Mark[];
}
/** The same letters, with the marks that `change` gives them in each block. */
function changeMarks(node: Node, change: (letters: Letter[], block: Node) => void): Node {
	if (!node.isTextblock)
		return node.copy(Fragment.from(node.children.map((child) => changeMarks(child, change))));
	if (node.type.spec.code) return node;
	let end = 0;
	const letters = node.children.flatMap((child): Letter[] =>
		(child.isText ? Array.from(child.text ?? "") : [null]).map((letter) => {
			const at = end;
			end += letter?.length ?? 1;
			return { letter, at, node: child, marks: child.marks };
		}),
	);
	change(letters, node);
	const { schema } = node.type;
	return node.copy(
		Fragment.from(
			letters.map(({ letter, node: child, marks }) => {
				if (letter === null) return child.mark(marks);
				return (
					(letter === "\n" && schema.nodes.hardBreak?.create(null, null, marks)) || schema.text(letter, marks)
				);
			}),
		),
	);
}

/**
 * Signs inside an address would change it: it has a mark as a whole or not at all. And what was code may still have its line
 * ends among the letters.
 */
export function withWholeWords(node: Node): Node {
	if (!node.textContent.includes("\n") && findAddresses(node.textContent).length === 0) return node;
	return changeMarks(node, (letters, block) => {
		for (const { from, to } of findAddresses(freeText(block))) {
			const address = letters.filter(({ at }) => at >= from && at < to);
			keepShared(address);
		}
	});
}
/** Leaves the marks that all of these letters have, and those that `isKept` names. */
function keepShared(letters: Letter[], isKept = /^$/): void {
	const shared = letters[0]?.marks.filter((mark) => letters.every((one) => mark.isInSet(one.marks))) ?? [];
	for (const one of letters)
		one.marks = one.marks.filter((mark) => mark.isInSet(shared) || isKept.test(mark.type.name));
}

const isWord = (letter: string | null | undefined) => /[\p{L}\p{M}\p{N}]/u.test(letter ?? "");
const hasCode = ({ marks }: Letter) => marks.some(({ type }) => type.name === "code");
/** Code has its ticks around it. */
const isSign = (one: Letter) => /[\p{P}\p{S}]/u.test(one.letter ?? "") || hasCode(one);
const isBlank = (letter: string | null) => !letter?.trim();

/** Before a word, Markdown's emphasis ends with one as well, and only one at a time. */
const isBesideWord = (edge: Letter, outside: Letter | undefined) =>
	isWord(outside?.letter) &&
	(isSign(edge) ||
		edge.marks.filter(
			(mark) =>
				/^(?:bold|italic|strike|highlight)$/.test(mark.type.name) && !mark.isInSet(outside?.marks ?? []),
		).length > 1);
/** At the ends of which marks a letter can't have them. `before` is the one before the mark's signs. */
const LOOSE: Record<string, (edge: Letter, outside?: Letter, before?: Letter) => boolean> = {
	bold: isBesideWord,
	italic: isBesideWord,
	strike: isBesideWord,
	highlight: (_edge, _outside, before) => before?.letter === "=",
	link: () => false,
};
/**
 * "**Note:**text" is no bold in Markdown, "**Note**:text" is: signs between emphasis and a word lose theirs. So do blanks and
 * line breaks at its ends, where nobody sees it.
 */
export const withTightMarks = (node: Node): Node =>
	changeMarks(node, (letters) => {
		for (const one of letters) {
			// A highlight ends with its line, and at equal signs in code
			if (one.letter !== null && !(hasCode(one) && one.node.text?.includes("=="))) continue;
			one.marks = one.marks.filter(({ type }) => type.name !== "highlight");
		}
		for (const [name, isLoose] of Object.entries(LOOSE)) {
			const has = (at: number) => letters[at]?.marks.some(({ type }) => type.name === name) ?? false;
			const trim = (at: number, outside: number) => {
				const edge = letters[at];
				if (!edge || !has(at) || has(outside)) return;
				if (!isBlank(edge.letter) && !isLoose(edge, letters[outside], letters[Math.min(at, outside)])) return;
				edge.marks = edge.marks.filter(({ type }) => type.name !== name);
			};
			for (let at = 0; at < letters.length; at++) trim(at, at - 1);
			for (let at = letters.length - 1; at >= 0; at--) trim(at, at + 1);
		}
	});

/** Where a blank alone parts words with other marks, the writer puts the signs of both on its wrong side. */
export const withBareBlanks = (node: Node): Node =>
	changeMarks(withTightMarks(node), (letters) => {
		for (const one of letters)
			if (!one.node.text?.trim()) one.marks = one.marks.filter(({ type }) => type.name === "link");
	});

/** Formats that overlap within a word, among other signs, are too much for Markdown: the word has them as a whole or not at all. */
const markWords = (node: Node, isMixed: (word: Letter[]) => boolean) =>
	changeMarks(withBareBlanks(node), (letters) => {
		let word: Letter[] = [];
		for (const one of [...letters, null]) {
			if (one && !isBlank(one.letter)) word.push(one);
			else {
				if (isMixed(word)) keepShared(word, /^(?:code|link)$/);
				word = [];
			}
		}
	});
export const withMarkedWords = (node: Node) => markWords(node, () => true);
/** The comma behind a bold word isn't bold, and hardly ever in the way. */
export const withMarkedLetters = (node: Node) =>
	markWords(node, (word) => {
		const [first, ...others] = word.filter(({ letter }) => isWord(letter));
		return others.some(({ marks }) => !Mark.sameSet(marks, first?.marks ?? []));
	});
