import { cutText } from "#utils/lib/cutText.ts";
import { wordsOf } from "./transcriptRepetition.ts";

/**
 * Finds decoder loops that no exact comparison sees: those that drift by a word each time, and whole lines in
 * languages without blanks. Short texts pass, since people do repeat themselves.
 */
const MIN_RUNAWAY_CHARS = 2000;
const WINDOW_WORDS = 400;
const MAX_UNIQUE_RATIO = 0.1;
const MIN_LINES_FOR_LINE_SIGNAL = 50;
const MAX_DOMINANT_LINE_SHARE = 0.5;
/** Nothing left would read as silence. */
const MIN_KEPT_CHARS = 200;

export interface RunawayVerdict {
	runaway: boolean;
	reason: "unique_ratio" | "dominant_line" | null;
	chars: number;
	/** Share of different words where it is lowest. */
	uniqueRatio: number;
	dominantLineShare: number;
	dominantLineCount: number;
	/** Where the healthy text ends, -1 without a loop. */
	loopStart: number;
}
export interface RunawayTruncation {
	text: string;
	collapsed: boolean;
	removedChars: number;
}

const asText = (value: unknown): string => (typeof value === "string" ? value : "");

function worstWindow(text: string): { ratio: number; start: number } {
	let end = 0;
	const words = wordsOf(text).map((written) => {
		const word = written.trimStart();
		end += written.length;
		return { word, index: end - word.length };
	});
	let worst = { ratio: 1, start: 0 };
	for (let from = 0; from === 0 || from + WINDOW_WORDS <= words.length; from += WINDOW_WORDS / 2) {
		const window = words.slice(from, from + WINDOW_WORDS);
		const ratio = new Set(window.map(({ word }) => word)).size / window.length;
		if (ratio < worst.ratio) worst = { ratio, start: window[0]?.index ?? 0 };
	}
	return worst;
}

function dominantLine(text: string): { lines: number; count: number; share: number } {
	const lines = text
		.split("\n")
		.map((line) => line.trim())
		.filter(Boolean);
	const counts = new Map<string, number>();
	for (const line of lines) counts.set(line, (counts.get(line) ?? 0) + 1);
	const count = [...counts.values()].reduce((most, next) => Math.max(most, next), 0);
	return { lines: lines.length, count, share: lines.length === 0 ? 0 : count / lines.length };
}

export function analyzeSegmentRepetition(value: unknown): RunawayVerdict {
	const text = asText(value);
	const healthy = { runaway: false, reason: null, chars: text.length, loopStart: -1 };
	if (text.length < MIN_RUNAWAY_CHARS) {
		return { ...healthy, uniqueRatio: 1, dominantLineShare: 0, dominantLineCount: 0 };
	}
	const window = worstWindow(text);
	const line = dominantLine(text);
	const measured = {
		uniqueRatio: window.ratio,
		dominantLineShare: line.share,
		dominantLineCount: line.count,
	};
	if (window.ratio < MAX_UNIQUE_RATIO) {
		return { ...healthy, ...measured, runaway: true, reason: "unique_ratio", loopStart: window.start };
	}
	if (line.lines >= MIN_LINES_FOR_LINE_SIGNAL && line.share > MAX_DOMINANT_LINE_SHARE) {
		return { ...healthy, ...measured, runaway: true, reason: "dominant_line", loopStart: MIN_KEPT_CHARS };
	}
	return { ...healthy, ...measured };
}

/** The healthy beginning alone, for text that is stored or pasted. */
export function truncateRunawayText(value: unknown): RunawayTruncation {
	const text = asText(value);
	const { runaway, loopStart } = analyzeSegmentRepetition(text);
	if (!runaway) return { text, collapsed: false, removedChars: 0 };
	const kept = cutText(text, Math.max(MIN_KEPT_CHARS, loopStart)).trimEnd();
	return { text: kept, collapsed: true, removedChars: text.length - kept.length };
}

/** With a remark in place of the loop, for a language model. */
export function collapseRunawayText(value: unknown): RunawayTruncation {
	const cut = truncateRunawayText(value);
	if (!cut.collapsed) return cut;
	const count = cut.removedChars.toLocaleString("en-US");
	const remark = `[transcription loop removed: ${count} characters of repeated text, not speech — ignore]`;
	return { ...cut, text: `${cut.text}\n${remark}` };
}
