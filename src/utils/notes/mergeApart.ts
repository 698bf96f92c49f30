/** What differs between two texts, as one stretch of the first. */
export function findChange(base: string, text: string): { from: number; to: number; added: string } {
	const most = Math.min(base.length, text.length);
	let from = 0;
	while (from < most && base[from] === text[from]) from++;
	let tail = 0;
	while (tail < most - from && base.at(-1 - tail) === text.at(-1 - tail)) tail++;
	return { from, to: base.length - tail, added: text.slice(from, text.length - tail) };
}

/** Both changes of a text, or null where they touch each other. Different words that are added at one place stand side by side. */
export function mergeApart(base: string, one: string, other: string): string | null {
	const [first, second] = [findChange(base, one), findChange(base, other)].sort((a, b) => a.from - b.from);
	if (!first || !second) return null;
	const areAdded = first.from === second.to && first.to === second.from;
	const areSame = first.added.startsWith(second.added) || second.added.startsWith(first.added);
	if (areAdded ? areSame : first.to >= second.from) return null;
	return (
		base.slice(0, first.from) +
		first.added +
		base.slice(first.to, second.from) +
		second.added +
		base.slice(second.to)
	);
}
