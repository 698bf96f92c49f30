/** The marks around highlighted words. */
export const HIGHLIGHT_DELIMITER = "==";

export interface HighlightRun {
	contentStart: number;
	contentEnd: number;
	/** Behind the closing marks. */
	end: number;
}
const isBlank = (letter: string | undefined) => letter !== undefined && " \t\n\r\f".includes(letter);

/** A highlight that begins at `pos`. Its closing marks are the next pair on the line, or there is none. */
export function findHighlightRun(src: string, pos: number, max: number): HighlightRun | null {
	const start = Number.isInteger(pos) ? pos : 0;
	const limit = Math.min(Number.isInteger(max) ? max : src.length, src.length);
	if (start < 0 || start + 5 > limit || !src.startsWith(HIGHLIGHT_DELIMITER, start)) return null;
	if (src[start + 2] === "=" || src[start - 1] === "=") return null; // a rule or an equation
	const contentStart = start + 2;
	if (isBlank(src[contentStart])) return null;
	const contentEnd = src.indexOf(HIGHLIGHT_DELIMITER, contentStart);
	const end = contentEnd + 2;
	if (contentEnd < 0 || end > limit || src.slice(contentStart, contentEnd).includes("\n")) return null;
	if (isBlank(src[contentEnd - 1]) || (end < limit && src[end] === "=")) return null;
	return { contentStart, contentEnd, end };
}
