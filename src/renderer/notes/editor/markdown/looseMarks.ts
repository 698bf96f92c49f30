import { Fragment, type Mark, type Node } from "@tiptap/pm/model";

/** The same letters with fewer marks. */
export function withoutMarks(node: Node, isUnwanted: (mark: Mark) => boolean): Node {
	if (node.isText) return node.mark(node.marks.filter((mark) => !isUnwanted(mark)));
	return node.copy(Fragment.from(node.children.map((child) => withoutMarks(child, isUnwanted))));
}

const isWord = (letter: string | null | undefined) => /[\p{L}\p{N}]/u.test(letter ?? "");
const isSign = (letter: string | null) => /[\p{P}\p{S}]/u.test(letter ?? "");
const isBlank = (letter: string | null) => !letter?.trim();

interface Letter {
	/** Null for a line break. */
	letter: string | null;
	node: Node;
	marks: readonly Mark[];
}
/**
 * "**Note:**text" is no bold in Markdown, "**Note**:text" is: signs between emphasis and a word lose theirs. So do blanks and
 * line breaks at its ends, where nobody sees it.
 */
export function withTightMarks(node: Node): Node {
	if (!node.isTextblock) return node.copy(Fragment.from(node.children.map(withTightMarks)));
	if (node.type.spec.code) return node;
	const letters = node.children.flatMap((child): Letter[] =>
		child.isText
			? Array.from(child.text ?? "", (letter) => ({ letter, node: child, marks: child.marks }))
			: [{ letter: null, node: child, marks: child.marks }],
	);
	for (const name of ["bold", "italic", "strike", "highlight", "link"]) {
		const has = (at: number) => letters[at]?.marks.some(({ type }) => type.name === name) ?? false;
		const trim = (at: number, outside: number) => {
			const edge = letters[at];
			if (!edge || !has(at) || has(outside)) return;
			if (!isBlank(edge.letter) && !(isSign(edge.letter) && isWord(letters[outside]?.letter))) return;
			edge.marks = edge.marks.filter(({ type }) => type.name !== name);
		};
		for (let at = 0; at < letters.length; at++) trim(at, at - 1);
		for (let at = letters.length - 1; at >= 0; at--) trim(at, at + 1);
	}
	const { schema } = node.type;
	return node.copy(
		Fragment.from(
			letters.map(({ letter, node: child, marks }) =>
				letter === null ? child.mark(marks) : schema.text(letter, marks),
			),
		),
	);
}
