import { findPassage } from "#utils/chat/agentSearch.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { lettersOf } from "#utils/reasoning/contextBudget.ts";

/** How many characters one answer may have, so that it fits the model that asked. */
const DEFAULT_MAX_CHARS = 12_000;
const MIN_MAX_CHARS = 1200;
const HARD_MAX_CHARS = 60_000;

export function resolveMaxChars(wanted: unknown): number {
	const chars = Math.floor(Number(wanted));
	return Number.isFinite(chars)
		? Math.min(Math.max(chars, MIN_MAX_CHARS), HARD_MAX_CHARS)
		: DEFAULT_MAX_CHARS;
}

/** As models get it: JSON writes some signs with six letters, and a Japanese one takes as much room as three. */
export const sizeOf = (text: string): number => lettersOf(JSON.stringify(text)) - 2;

/** With its "…" never longer than `cap`. */
export function fit(text: string, cap: number): { text: string; truncated: boolean } {
	if (sizeOf(text) <= cap) return { text, truncated: false };
	const room = Math.max(0, cap - 1);
	let start = cutText(text, room);
	for (let size = sizeOf(start); size > room; size = sizeOf(start)) {
		start = cutText(start, Math.floor((start.length * room) / size));
	}
	return { text: `${start.trimEnd()}…`, truncated: true };
}

/** Where a question's words stand only further down, the passage around them takes the place of the beginning. */
export function fitAround(
	text: string,
	cap: number,
	terms: readonly string[],
): { text: string; truncated: boolean } {
	const beginning = fit(text, cap);
	if (!beginning.truncated) return beginning;
	const half = Math.floor((cap / 2) * (text.length / sizeOf(text)));
	const place = findPassage(text, terms, half);
	if (place <= half) return beginning;
	// Near the end there is room for more of what stands before it
	const start = Math.max(0, Math.min(place, text.length - half) - Math.floor(half / 2));
	const passage = text.slice(start).replace(/^\S{0,40}\s|^[\uDC00-\uDFFF]/, ""); // half a word, or half a sign
	return { text: `…${fit(passage, cap - 1).text}`, truncated: true };
}

/** Each section's share by weight. What short ones leave goes to the others, the first ones first. */
export function allocate(sizes: readonly number[], weights: readonly number[], total: number): number[] {
	const shares = sizes.map((size, index) => Math.min(size, Math.floor(total * (weights[index] ?? 0))));
	let spare = total - shares.reduce((sum, share) => sum + share, 0);
	return shares.map((share, index) => {
		const more = Math.min(spare, (sizes[index] ?? 0) - share);
		spare -= more;
		return share + more;
	});
}

/** As many entries as fit, at least one: half a list beats one that pushes the question out of the model's memory. */
export function takeWithin<T>(entries: Iterable<T>, maxChars: number): T[] {
	const taken: T[] = [];
	let left = maxChars;
	for (const entry of entries) {
		left -= lettersOf(JSON.stringify(entry)) + 1;
		if (left < 0 && taken.length > 0) break;
		taken.push(entry);
	}
	return taken;
}
