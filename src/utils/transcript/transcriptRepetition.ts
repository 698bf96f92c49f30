import type { TranscriptDegeneracy } from "#types/storeResults.ts";
import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";
import { partWords } from "#utils/lib/partWords.ts";
import { lettersOf } from "#utils/reasoning/contextBudget.ts";

/**
 * A decoder that loops goes on for the rest of its half minute, which is as many letters. What is shorter may have been
 * said: twenty votes, or the rent of each month.
 */
const LOOP_LETTERS = 400;
const REPEAT_LIMIT = 5;
/** Who writes may want five stars, an array of zeros or ten empty boxes. */
const WRITTEN_REPEAT_LIMIT = 20;
/** What is left of a loop. */
const KEEP_REPEATS = 3;
/** The longest unit within a line, in words; lines and segments loop in units of up to three. */
const MAX_UNIT_TOKENS = 40;
const MAX_UNIT_LINES = 3;
const MAX_COLLAPSE_PASSES = 5;
const DEGENERATE_MIN_WORDS = 200;
const DEGENERATE_DISTINCT_RATIO = 0.1;

export interface RepetitionCollapse {
	text: string;
	collapsed: boolean;
	removedChars: number;
	/** What repeated most, empty when nothing did. */
	unit: string;
	repeats: number;
}

const withoutSigns = (value: string): string => value.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, "");
/** "Hello," and "hello" are the same word; punctuation alone is compared as it stands. */
export const repetitionKey = (value: string): string => withoutSigns(value) || value.trim();
/** Brackets that close blocks of code stand below each other, each at its own depth. */
const lineKey = (line: string): string => withoutSigns(line) || line.trimEnd();

/** Each with the blanks before it. */
export const wordsOf = (text: string): string[] =>
	[...text.matchAll(/(\s*)(\S+)/g)].flatMap(([, blanks = "", piece = ""]) => {
		const [first = "", ...others] = partWords(piece);
		return [blanks + first, ...others];
	});
/** Where words aren't parted by blanks, a unit may have more of them than `MAX_UNIT_TOKENS`. */
const sentencesOf = (text: string): string[] => text.match(/\s*(?:[^\s。！？]+[。！？]*|[。！？]+)/g) ?? [];
const written = (words: readonly string[]): string =>
	words
		.map((word) => word.replace(/^\s+/, " "))
		.join("")
		.trim();
const asText = (value: unknown): string => (typeof value === "string" ? value : "");

interface RunRule<T> {
	maxUnit: number;
	isWritten?: boolean;
	/** With the blanks beside it. */
	textOf(item: T): string;
	keyOf?(item: T, position: number): string;
}

/** Cuts runs of a repeated unit to their first copies, the shortest unit first. */
function collapseUnits<T>(items: readonly T[], rule: RunRule<T>) {
	const { textOf, keyOf = (item) => repetitionKey(textOf(item)) } = rule;
	const keys = items.map(keyOf);
	const kept: T[] = [];
	let longest: { unit: T[]; repeats: number } = { unit: [], repeats: 0 };
	let position = 0;
	while (position < items.length) {
		const run = findRun(items, keys, position, rule);
		const end = position + (run ? run.length * KEEP_REPEATS : 1);
		for (let index = position; index < end; index++) kept.push(items[index] as T);
		if (run && run.repeats > longest.repeats) {
			longest = { unit: items.slice(position, position + run.length), repeats: run.repeats };
		}
		position += run ? run.length * run.repeats : 1;
	}
	return { items: kept, ...longest };
}

function findRun<T>(
	items: readonly T[],
	keys: readonly string[],
	from: number,
	{ maxUnit, isWritten, textOf }: RunRule<T>,
) {
	const limit = isWritten ? WRITTEN_REPEAT_LIMIT : REPEAT_LIMIT;
	for (let length = 1; length <= maxUnit && from + length * limit <= keys.length; length++) {
		let end = from + length;
		while (end < keys.length && keys[end] === keys[end - length]) end++;
		const repeats = Math.floor((end - from) / length);
		if (repeats < limit) continue;
		const run = items.slice(from, from + length * repeats);
		if (isWritten || lettersOf(run.map(textOf).join("")) >= LOOP_LETTERS) return { length, repeats };
	}
	return null;
}

/** Rows of tables, and code between fences, repeat by nature. */
function findMarkdownToKeep(lines: readonly string[]): boolean[] {
	let isCode = false;
	return lines.map((line) => {
		const isFence = /^\s*(```|~~~)/.test(line);
		if (isFence) isCode = !isCode;
		return isCode || isFence || line.trimStart().startsWith("|");
	});
}

/** Whole lines first, so that a run of words never joins two lines. */
function collapseOnce(text: string, isWritten: boolean) {
	const all = text.split(/\r?\n/);
	const isKept = isWritten ? findMarkdownToKeep(all) : [];
	const lines = collapseUnits(
		all.map((line, position) => ({ line, isKept: isKept[position] })),
		{
			maxUnit: MAX_UNIT_LINES,
			isWritten,
			textOf: ({ line }) => `${line} `,
			// A line break occurs in no other key, so a kept line equals none.
			keyOf: ({ line, isKept }, position) => (isKept ? `\n${position}` : lineKey(line)),
		},
	);
	const unit = lines.unit.map(({ line }) => line).join("\n");
	let best = { unit: unit.trim(), repeats: lines.repeats };
	const collapsed = lines.items.map(({ line, isKept }) => {
		if (isKept) return line;
		const cuts = isWrittenWithoutBlanks(line) ? [sentencesOf, wordsOf] : [wordsOf];
		const rule = { maxUnit: MAX_UNIT_TOKENS, isWritten, textOf: (word: string) => word };
		return cuts.reduce((rest, cut) => {
			const { items, unit, repeats } = collapseUnits(cut(rest), rule);
			if (repeats === 0) return rest;
			if (repeats > best.repeats) best = { unit: written(unit), repeats };
			return (line.match(/^\s*/)?.[0] ?? "") + written(items);
		}, line);
	});
	return { text: collapsed.join("\n"), ...best };
}

function collapse(value: unknown, isWritten: boolean): RepetitionCollapse {
	const original = asText(value);
	let text = original;
	let best = { unit: "", repeats: 0 };
	// Without a run, its neighbours may form a new one.
	for (let pass = 0; pass < MAX_COLLAPSE_PASSES && text; pass++) {
		const next = collapseOnce(text, isWritten);
		if (next.repeats > best.repeats) best = { unit: next.unit, repeats: next.repeats };
		const isDone = next.text.length >= text.length;
		text = next.text;
		if (isDone) break;
	}
	const removedChars = Math.max(0, original.length - text.length);
	return { text, collapsed: removedChars > 0, removedChars, ...best };
}

export const collapseTranscriptRepetition = (text: unknown): RepetitionCollapse => collapse(text, false);

/** What a model writes on purpose isn't heard speech: only what repeats without end is cut. */
export const collapseMarkdownRepetition = (text: unknown): RepetitionCollapse => collapse(text, true);

/** The same over the lines of a transcript; lines that don't change come back as they are. */
export function collapseRepeatedSegments<T extends { text?: string }>(segments: readonly T[]) {
	const textOf = ({ text = "" }: T) => `${text} `;
	const kept = collapseUnits(segments, { maxUnit: MAX_UNIT_LINES, textOf }).items;
	let isChanged = kept.length < segments.length;
	const collapsed = kept.map((segment) => {
		const { text } = collapseTranscriptRepetition(segment.text);
		if (text === (segment.text ?? "")) return segment;
		isChanged = true;
		return { ...segment, text };
	});
	return { segments: collapsed, collapsed: isChanged, removedCount: segments.length - kept.length };
}

/** How many different words a text has: a loop is long but says almost nothing. */
export const countDistinctTokens = (text: unknown): number =>
	new Set(wordsOf(asText(text)).map(repetitionKey)).size;

/** Whether a long text says almost nothing; never true where the collapse would find nothing to remove. */
export function isTranscriptDegenerate(text: unknown): TranscriptDegeneracy {
	const totalWords = wordsOf(asText(text)).length;
	const distinctWords = countDistinctTokens(text);
	const distinctRatio = totalWords === 0 ? 1 : distinctWords / totalWords;
	const counts = { totalWords, distinctWords, distinctRatio };
	if (totalWords < DEGENERATE_MIN_WORDS || distinctRatio > DEGENERATE_DISTINCT_RATIO) {
		return { degenerate: false, ...counts, removedChars: 0 };
	}
	const { collapsed, removedChars } = collapseTranscriptRepetition(text);
	return { degenerate: collapsed, ...counts, removedChars };
}
