/** Reading what windows, storage and language models hand over, before it has a type. */
export const recordOf = (value: unknown): Record<string, unknown> =>
	value instanceof Object && !Array.isArray(value) ? (value as Record<string, unknown>) : {};
export const textOf = (value: unknown): string =>
	typeof value === "string" || typeof value === "number" ? String(value) : "";
export const isRowId = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0;
