import { isWrittenWithoutBlanks } from "./isWrittenWithoutBlanks.ts";

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

/** The segmenter takes seconds for a text of 70,000 letters in one piece. */
const SENTENCE_END = /(?<=[。！？])/;

/** Between two blanks stands a word, but where words aren't parted by any, it can be a whole sentence. */
export const partWords = (piece: string): string[] =>
	isWrittenWithoutBlanks(piece)
		? piece
				.split(SENTENCE_END)
				.flatMap((sentence) => Array.from(segmenter.segment(sentence), (word) => word.segment))
		: [piece];
