/** When recordings began, by the clock that stands still while the computer sleeps, and that nobody sets. */
const beginnings = new Map<number, number>();

/** How long a recording has been going on, of which this window has learned at once. */
export function recordedMs(startedAt: number): number {
	const begun = beginnings.get(startedAt) ?? performance.now() - (Date.now() - startedAt);
	beginnings.set(startedAt, begun);
	return Math.ceil(performance.now() - begun); // the clock of the day leaves out the last fraction
}
