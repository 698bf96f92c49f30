import type { TranscriptDegeneracy } from "#types/storeResults.ts";
import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";
import { partWords } from "#utils/lib/partWords.ts";

/** A unit that stands this often in a row is a decoder's loop, not speech. */
const REPEAT_LIMIT = 5;
/** Who writes may want five stars, an array of zeros or ten empty boxes. Who speaks may read out an account's number. */
const WRITTEN_REPEAT_LIMIT = 20;
/** What is left of a loop. */
const KEEP_REPEATS = 3;
/** In letters, where words aren't parted by blanks. */
const SHORTEST_PHRASE = 4;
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

const lettersOf = (value: string): string => value.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, "");
/** "Hello," and "hello" are the same word; punctuation alone is compared as it stands. */
const repetitionKey = (value: string): string => lettersOf(value) || value.trim();
/** Brackets that close blocks of code stand below each other, each at its own depth. */
const lineKey = (line: string): string => lettersOf(line) || line.trimEnd();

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

interface RunRule {
	maxUnit: number;
	limit?: number;
	/** Units that people repeat on purpose. */
	isWanted?: (unit: readonly string[]) => boolean;
}

/** Cuts runs of a repeated unit to their first copies, the shortest unit first. */
function collapseUnits<T>(items: readonly T[], keyOf: (item: T, position: number) => string, rule: RunRule) {
	const keys = items.map(keyOf);
	const kept: T[] = [];
	let longest: { unit: T[]; repeats: number } = { unit: [], repeats: 0 };
	let position = 0;
	while (position < items.length) {
		const run = findRun(keys, position, rule);
		const end = position + (run ? run.length * KEEP_REPEATS : 1);
		for (let index = position; index < end; index++) kept.push(items[index] as T);
		if (run && run.repeats > longest.repeats) {
			longest = { unit: items.slice(position, position + run.length), repeats: run.repeats };
		}
		position += run ? run.length * run.repeats : 1;
	}
	return { items: kept, ...longest };
}

/** "5" or, where it is a line of its own, "5 mg". */
const isFigure = (key: string): boolean => /^\p{N}+\p{L}{0,3}$/u.test(key);
/** An account's, or the same dose for each day of a week. */
const isNumber = (unit: readonly string[]): boolean =>
	unit.every(isFigure) || (unit.length <= 2 && unit.some(isFigure));
/** Within a line also the "对对对对对" and "はいはいはいはいはい" of whoever listens. */
const isNumberOrAnswer = (unit: readonly string[]): boolean => {
	const text = unit.join("");
	return isNumber(unit) || (text.length < SHORTEST_PHRASE && isWrittenWithoutBlanks(text));
};
function findRun(
	keys: readonly string[],
	from: number,
	{ maxUnit, limit = REPEAT_LIMIT, isWanted = isNumber }: RunRule,
) {
	for (let length = 1; length <= maxUnit && from + length * limit <= keys.length; length++) {
		let end = from + length;
		while (end < keys.length && keys[end] === keys[end - length]) end++;
		const repeats = Math.floor((end - from) / length);
		const isLoop = repeats >= limit && !isWanted(keys.slice(from, from + length));
		if (isLoop || repeats >= WRITTEN_REPEAT_LIMIT) return { length, repeats };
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
	const limit = isWritten ? WRITTEN_REPEAT_LIMIT : REPEAT_LIMIT;
	const all = text.split(/\r?\n/);
	const isKept = isWritten ? findMarkdownToKeep(all) : [];
	const lines = collapseUnits(
		all.map((line, position) => ({ line, isKept: isKept[position] })),
		// A line break occurs in no other key, so a kept line equals none.
		({ line, isKept }, position) => (isKept ? `\n${position}` : lineKey(line)),
		{ maxUnit: MAX_UNIT_LINES, limit },
	);
	const unit = lines.unit.map(({ line }) => line).join("\n");
	let best = { unit: unit.trim(), repeats: lines.repeats };
	const collapsed = lines.items.map(({ line, isKept }) => {
		if (isKept) return line;
		const cuts = isWrittenWithoutBlanks(line) ? [sentencesOf, wordsOf] : [wordsOf];
		const rule = { maxUnit: MAX_UNIT_TOKENS, limit, isWanted: isNumberOrAnswer };
		return cuts.reduce((rest, cut) => {
			const { items, unit, repeats } = collapseUnits(cut(rest), repetitionKey, rule);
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
	const kept = collapseUnits(segments, ({ text }) => repetitionKey(text ?? ""), {
		maxUnit: MAX_UNIT_LINES,
	}).items;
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
