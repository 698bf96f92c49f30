export interface Run<T> {
	label: string;
	items: T[];
}
/** Neighbours with the same label stand together; the order stays. */
export function groupRuns<T>(items: readonly T[], labelOf: (item: T) => string): Run<T>[] {
	const runs: Run<T>[] = [];
	for (const item of items) {
		const label = labelOf(item);
		const last = runs.at(-1);
		if (last?.label === label) last.items.push(item);
		else runs.push({ label, items: [item] });
	}
	return runs;
}
