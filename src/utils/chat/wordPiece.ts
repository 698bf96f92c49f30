/** Of one text, the two marks at its ends included. */
const MAX_IDS = 256;
/** A character outside the basic plane counts as two. */
const WORDS = /[a-z0-9]+|[^\s\w]/g;

export interface TextTokenizer {
	vocabulary: ReadonlyMap<string, number>;
	longestToken: number;
	start: number;
	end: number;
	unknown: number;
}

export function buildTextTokenizer(tokens: Record<string, number>): TextTokenizer {
	const vocabulary = new Map(Object.entries(tokens));
	return {
		vocabulary,
		longestToken: Object.keys(tokens).reduce((longest, token) => Math.max(longest, token.length), 0),
		start: vocabulary.get("[CLS]") ?? 101,
		end: vocabulary.get("[SEP]") ?? 102,
		unknown: vocabulary.get("[UNK]") ?? 100,
	};
}

/** A text as the model reads it: the numbers of its words, or of the longest known pieces of them. */
export function tokenizeText(text: string, tokenizer: TextTokenizer): number[] {
	const ids = [tokenizer.start];
	for (const [word] of text.toLowerCase().matchAll(WORDS)) {
		for (let at = 0; at < word.length && ids.length < MAX_IDS - 1; ) {
			const { id, length } = findPiece(word, at, tokenizer);
			ids.push(id);
			at += length;
		}
		if (ids.length === MAX_IDS - 1) break;
	}
	return [...ids, tokenizer.end];
}

function findPiece(word: string, at: number, { vocabulary, longestToken, unknown }: TextTokenizer) {
	const mark = at > 0 ? "##" : "";
	for (let length = Math.min(word.length - at, longestToken); length > 0; length--) {
		const id = vocabulary.get(mark + word.slice(at, at + length));
		if (id !== undefined) return { id, length };
	}
	return { id: unknown, length: 1 };
}
