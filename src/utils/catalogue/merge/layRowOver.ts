export const isGiven = (value: unknown): boolean => value !== undefined && value !== null && value !== "";

/**
 * A copy of a record with what a hosted row says in the named fields. A row can't empty a field, nor take a mark away:
 * each merge begins with the built-in data again.
 */
export function layRowOver<T extends object, Row extends { status?: string }>(
	record: T,
	row: Row,
	fields: readonly (keyof Row)[],
): T {
	const given = fields.filter((field) => isGiven(row[field])).map((field) => [field, row[field]] as const);
	return {
		...record,
		...Object.fromEntries(given),
		...(row.status === "hidden" && { hidden: true }),
		...(row.status === "deprecated" && { deprecated: true }),
	};
}
