/** `[[note:12]]` cites a note. Models also write it in other ways, often with a blank before it. */
const NOTE_MARKER = /(\s?)\[\[\s*note(?:\s*[:#])?(?:\s*#)?\s*(\d+)\s*\]\]/gi;

/** An answer keeps the markers of notes that the agent has read; the others are guesses. */
export function validateNoteCitations(
	answer: string,
	known: ReadonlySet<number>,
): { text: string; citations: number[]; stripped: number[] } {
	const citations = new Set<number>();
	const stripped = new Set<number>();
	const text = answer.replace(NOTE_MARKER, (_marker, blank: string, digits: string) => {
		const id = Number(digits);
		const isKnown = known.has(id);
		(isKnown ? citations : stripped).add(id);
		return isKnown ? `${blank}[[note:${id}]]` : "";
	});
	return { text, citations: [...citations], stripped: [...stripped] };
}

export const collectNoteCitations = (text: string): number[] => [
	...new Set(Array.from(text.matchAll(NOTE_MARKER), ([, , digits]) => Number(digits))),
];

/** Markers become links to `note://12`, numbered by their place in the list. */
export const linkNoteCitations = (text: string, citations: readonly number[]): string =>
	text.replace(NOTE_MARKER, (_marker, blank: string, digits: string) => {
		const id = Number(digits);
		const number = citations.indexOf(id) + 1;
		return number > 0 ? `${blank}[${number}](note://${id})` : "";
	});
