import { isWrittenWithoutBlanks } from "./isWrittenWithoutBlanks.ts";

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

/** Between two blanks stands a word, but where words aren't parted by any, it can be a whole sentence. */
export const partWords = (piece: string): string[] =>
	isWrittenWithoutBlanks(piece) ? Array.from(segmenter.segment(piece), ({ segment }) => segment) : [piece];
