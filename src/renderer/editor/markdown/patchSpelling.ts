import { ALL_BUT_ADDRESSES, escapeSigns } from "./writeMarkdown.ts";

/**
 * The source of `before`, changed as its letters were changed. Signs stand between the letters of a source, so that these
 * are guesses: each has to be read.
 */
export function patchSpelling(source: string, before: string, after: string): string[] {
	let head = 0;
	while (head < before.length && before[head] === after[head]) head++;
	const most = Math.min(before.length, after.length) - head;
	let tail = 0;
	while (tail < most && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
	if (head + tail === 0) return [];
	const removed = before.slice(head, before.length - tail);
	const added = after.slice(head, after.length - tail);

	const start = behind(source, before.slice(0, head), 0);
	const end = ahead(source, before.slice(before.length - tail), source.length);
	const places = [
		[start, behind(source, removed, start)],
		[ahead(source, removed, end), end],
	] as const;
	const spellings = [added, escapeSigns(added, ALL_BUT_ADDRESSES)];
	return places.flatMap(([from, to]) =>
		from === null || to === null
			? []
			: spellings.map((spelling) => source.slice(0, from) + spelling + source.slice(to)),
	);
}

/** The place behind the last of these letters, or none if they don't follow in this order. */
function behind(source: string, letters: string, start: number | null): number | null {
	let place = start ?? source.length + 1;
	for (const letter of letters) {
		const found = source.indexOf(letter, place);
		if (found < 0) return null;
		place = found + letter.length;
	}
	return place > source.length ? null : place;
}
/** The place before the first of them, seen from the end. */
function ahead(source: string, letters: string, end: number | null): number | null {
	let place = end ?? -1;
	for (const letter of Array.from(letters).reverse()) {
		const found = place > 0 ? source.lastIndexOf(letter, place - letter.length) : -1;
		if (found < 0) return null;
		place = found;
	}
	return place < 0 ? null : place;
}
