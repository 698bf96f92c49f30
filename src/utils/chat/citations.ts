/**
 * `[[note:12]]` cites a note. Models also write it in other ways, often with a blank before it, several in one, or with the
 * note's name behind a bar. Each sign fits one place of the pattern only: with two for a blank, forty numbers took for ever.
 */
const NOTE_MARKER =
	/(\s?)\[\[\s*(note[\s:#]*\d+(?:\s*[,;][\s:#]*(?:note[\s:#]*)?\d+)*)\s*(?:\|[^\]]*)?\]\]/gi;
const idsIn = (notes: string): number[] => (notes.match(/\d+/g) ?? []).map(Number);

/** An answer keeps the markers of notes that the agent has read; the others are guesses. */
export function validateNoteCitations(
	answer: string,
	known: ReadonlySet<number>,
): { text: string; citations: number[]; stripped: number[] } {
	const citations = new Set<number>();
	const stripped = new Set<number>();
	const text = answer.replace(NOTE_MARKER, (_marker, blank: string, notes: string) => {
		const ids = idsIn(notes);
		for (const id of ids) (known.has(id) ? citations : stripped).add(id);
		const markers = ids.flatMap((id) => (known.has(id) ? `[[note:${id}]]` : []));
		return markers.length > 0 ? blank + markers.join("") : "";
	});
	return { text, citations: [...citations], stripped: [...stripped] };
}

export const collectNoteCitations = (text: string): number[] => [
	...new Set(Array.from(text.matchAll(NOTE_MARKER), ([, , notes = ""]) => idsIn(notes)).flat()),
];

/** Markers become links to `note://12`, numbered by their place in the list. */
export const linkNoteCitations = (text: string, citations: readonly number[]): string =>
	text.replace(NOTE_MARKER, (_marker, blank: string, notes: string) => {
		const links = idsIn(notes).flatMap((id) => {
			const number = citations.indexOf(id) + 1;
			return number > 0 ? `[${number}](note://${id})` : [];
		});
		return links.length > 0 ? blank + links.join("") : "";
	});
