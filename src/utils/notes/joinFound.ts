/** What was found in two ways, once each: the first way's come first. */
export const joinFound = <T extends { id: number }>(
	found: readonly T[],
	more: readonly T[],
	limit = Number.POSITIVE_INFINITY,
): T[] => {
	const known = new Set(found.map(({ id }) => id));
	return [...found, ...more.filter(({ id }) => !known.has(id))].slice(0, limit);
};
