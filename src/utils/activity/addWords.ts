/** The list with what was typed behind it: several words stand between commas, and known ones are left out. */
export function addWords(words: readonly string[], typed: string): string[] {
	const pieces = typed.split(/[,，،、]/).map((piece) => piece.trim());
	return [...words, ...new Set(pieces.filter((piece) => piece && !words.includes(piece)))];
}
