import { cutText } from "#utils/lib/cutText.ts";

/** Reading what windows, storage and language models hand over, before it has a type. */
export const recordOf = (value: unknown): Record<string, unknown> =>
	value instanceof Object && !Array.isArray(value) ? (value as Record<string, unknown>) : {};
export const textOf = (value: unknown): string =>
	typeof value === "string" || typeof value === "number" ? String(value) : "";
export const isRowId = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0;

/** For names that are shown or quoted within a line. */
export const oneLine = (text: string, maxChars: number): string =>
	cutText(text.replace(/\s+/g, " ").trim(), maxChars);
