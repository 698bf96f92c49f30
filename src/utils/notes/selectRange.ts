export interface Selection {
	ids: ReadonlySet<number>;
	/** The one that was pressed last: a range begins there. */
	anchor: number | null;
}
export const noSelection: Selection = { ids: new Set(), anchor: null };

/** After a press on a check box. A range takes over what its anchor is. */
export function toggleSelected(
	{ ids, anchor }: Selection,
	pressed: number,
	order: readonly number[],
	isRange: boolean,
): Selection {
	const places = [order.indexOf(anchor ?? Number.NaN), order.indexOf(pressed)].sort((a, b) => a - b);
	const [first = -1, last = -1] = isRange ? places : [];
	const next = new Set(ids);
	const isAdded = first < 0 ? !ids.has(pressed) : ids.has(anchor ?? Number.NaN);
	for (const id of first < 0 ? [pressed] : order.slice(first, last + 1)) {
		if (isAdded) next.add(id);
		else next.delete(id);
	}
	return { ids: next, anchor: pressed };
}
