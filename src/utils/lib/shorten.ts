import { cutText } from "./cutText.ts";

/** The first `length` characters, and "…" where the text goes on. */
export const shorten = (text: string, length: number): string =>
	text.length > length ? `${cutText(text, Math.max(0, length))}…` : text;
