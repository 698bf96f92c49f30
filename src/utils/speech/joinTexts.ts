import { partTexts } from "#utils/insertion/partTexts.ts";

/** Pieces of speech as one text, wherever an engine has cut it: not every script has blanks between its words. */
export function joinTexts(pieces: readonly string[]): string {
	const texts = pieces.flatMap((piece) => piece.trim() || []);
	return texts.map((text, index) => partTexts(texts[index - 1] ?? "", text)).join("");
}

/** An engine's answer, which ends its lines wherever it likes. */
export const joinLines = (text: string): string => joinTexts(text.split("\n")).replace(/\s+/g, " ");
