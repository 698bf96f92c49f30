/** The list that a column keeps as JSON, or one named in it. Whatever is damaged there is left out. */
export function storedObjects(column: string | null, name?: string): Record<string, unknown>[] {
	let value: unknown;
	try {
		value = JSON.parse(column ?? "null");
	} catch {
		return [];
	}
	const list = name && value instanceof Object ? (value as Record<string, unknown>)[name] : value;
	return Array.isArray(list) ? list.filter((entry) => entry instanceof Object) : [];
}
