import type { TranscriptSegment } from "#types/transcript.ts";
import { findDifferences } from "#utils/lib/findDifferences.ts";
import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";

/** When two recognitions of speech say the same. */
interface OverlapRule {
	/**
	 * Of the shorter text's words: how many both have. Words in the same order are among them, so the order needs no look.
	 */
	share: number;
	minWords: number;
	wordsOf(text: string): string[];
}

/** Words that say nothing on their own; the single letters are what is left of "don't" and "we'll". */
const LOW_SIGNAL_TOKENS = new Set(
	`a an and are as at be been being but by d did do does for from had has have he her here his how i if in is it ll m
	me my of on or our out re s she so t that the their them there these they this those to ve was we well were what when
	where which who why with without you your`.split(/\s+/),
);

const tokens = (normalized: string) => normalized.split(" ");
const strict: OverlapRule = { share: 0.6, minWords: 3, wordsOf: tokens };
/** For moments when both sides talk at once. */
const loose: OverlapRule = {
	share: 0.55,
	minWords: 4,
	wordsOf: (text) => tokens(text).filter((word) => word.length > 1 && !LOW_SIGNAL_TOKENS.has(word)),
};

const normalize = (text: string): string =>
	text
		.toLowerCase()
		.replace(/[^\p{L}\p{M}\p{N}\s]/gu, " ")
		.replace(/\s+/g, " ")
		.trim();

/** "Tea" answers "coffee or tea?"; it doesn't repeat it. */
const MIN_CONTAINED = 3;
/** Whole words: "No" isn't part of "I know". */
const contains = (text: string, part: string): boolean =>
	isWrittenWithoutBlanks(part)
		? part.length >= MIN_CONTAINED && text.includes(part)
		: tokens(part).length >= MIN_CONTAINED && ` ${text} `.includes(` ${part} `);

function overlap(first: string, second: string, rule: OverlapRule): boolean {
	const [a, b] = [normalize(first), normalize(second)];
	if (!a || !b) return false;
	if (a === b || contains(a, b) || contains(b, a)) return true;
	const [left, right] = [rule.wordsOf(a), rule.wordsOf(b)];
	const shorter = Math.min(left.length, right.length);
	return shorter >= rule.minWords && sharedWords(left, right) / shorter >= rule.share;
}

export const transcriptsOverlap = (first: string, second: string): boolean => overlap(first, second, strict);
export const transcriptsLooselyOverlap = (first: string, second: string): boolean =>
	overlap(first, second, loose);

/** Shorter texts are said by anybody. One word of seven may be misheard. */
const REPEATED = { minWords: 4, share: 0.85 };
/** Whether the other text has said all of it, in the same order: an answer often has the words of its question. */
export function isRepetition(text: string, other: string): boolean {
	const [words, others] = [tokens(normalize(text)), tokens(normalize(other))];
	if (words.length < REPEATED.minWords || words.length > others.length) return false;
	const differences = findDifferences(words, others, (one, another) => one === another);
	const missing = differences.reduce((sum, { from, to }) => sum + to - from, 0);
	return 1 - missing / words.length >= REPEATED.share;
}

/** Each word counts as often as both texts have it. */
function sharedWords(left: readonly string[], right: readonly string[]): number {
	const remaining = new Map<string, number>();
	for (const word of left) remaining.set(word, (remaining.get(word) ?? 0) + 1);
	let shared = 0;
	for (const word of right) {
		const count = remaining.get(word) ?? 0;
		if (count > 0) shared++;
		remaining.set(word, count - 1);
	}
	return shared;
}

interface NearbyLines {
	segments: readonly Pick<TranscriptSegment, "text" | "timestamp">[];
	/** Epoch milliseconds; every line is near when absent. */
	timestamp?: number | null;
	windowMs: number;
	/** The most lines that are joined. */
	mergeLimit: number;
	/** Counts as near whatever its time. */
	extraSegment?: Pick<TranscriptSegment, "text" | "timestamp"> | null;
}

/** What one line may repeat: every line near it, and neighbours joined, since engines cut speech differently. */
export function buildMergedCandidates(nearby: NearbyLines): string[] {
	const { segments, timestamp: reference, windowMs, mergeLimit, extraSegment } = nearby;
	const isNear = ({ timestamp }: { timestamp?: number }) =>
		reference == null || timestamp == null || Math.abs(timestamp - reference) <= windowMs;
	const lines = segments.filter((line) => line.text && isNear(line));
	if (extraSegment?.text) {
		lines.push({ ...extraSegment, timestamp: extraSegment.timestamp ?? reference ?? Date.now() });
	}
	const texts = lines.toSorted((a, b) => (a.timestamp ?? 0) - (b.timestamp ?? 0)).map(({ text }) => text);
	const candidates = new Set<string>();
	for (let start = 0; start < texts.length; start++) {
		for (let end = start + 1; end <= Math.min(texts.length, start + mergeLimit); end++) {
			candidates.add(texts.slice(start, end).join(" "));
		}
	}
	return [...candidates];
}
