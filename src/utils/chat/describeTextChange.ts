import { findDifferences } from "#utils/lib/findDifferences.ts";

interface Piece {
	is: "kept" | "gone" | "new";
	text: string;
}
export interface TextChange {
	/** Lines, each with what changes in it. A number stands for so many that stay as they are. */
	rows: (Piece[] | number)[];
	/** Lines that go. */
	removed: number;
	/** Lines that lose some of their words. */
	changed: number;
}

/** Of the lines that stay, as many are shown at each side of a change. */
const NEIGHBOURS = 1;
/** A paragraph may be longer than the screen: of what stays in it, so many words and signs are shown at each end. */
const KEPT_PARTS = 12;
const VISIBLE = /[^\s\p{Default_Ignorable_Code_Point}\u2800]/u;
const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

interface Line {
	text: string;
	/** Words and signs, each with the blanks behind it. */
	parts: string[];
	words: Set<string>;
}
const linesOf = (text: string): Line[] =>
	text.split("\n").flatMap((line) => {
		if (!VISIBLE.test(line)) return [];
		const parts: string[] = [];
		const words = new Set<string>();
		for (const { segment, isWordLike } of segmenter.segment(line)) {
			if (segment.trim() || parts.length === 0) parts.push(segment);
			else parts.push(parts.pop() + segment);
			if (isWordLike) words.add(segment);
		}
		return { text: line.trimEnd(), parts, words };
	});
/** One of them is the other, written anew: half of its words are still there. */
const areAlike = (old: Line, now: Line): boolean =>
	old.words.size > 0 && [...old.words].filter((word) => now.words.has(word)).length * 2 >= old.words.size;

/** Both lists in one: entries that belong together, and those that only one of them has. */
function merge<T>(olds: readonly T[], nows: readonly T[], areSame: (old: T, now: T) => boolean) {
	const merged: { old?: T; now?: T }[] = [];
	let [at, nowAt] = [0, 0];
	const end = { from: olds.length, to: olds.length, newFrom: nows.length, newTo: nows.length };
	for (const { from, to, newFrom, newTo } of [...findDifferences(olds, nows, areSame), end]) {
		while (at < from) merged.push({ old: olds[at++], now: nows[nowAt++] });
		merged.push(...olds.slice(from, to).map((old) => ({ old })));
		merged.push(...nows.slice(newFrom, newTo).map((now) => ({ now })));
		[at, nowAt] = [to, newTo];
	}
	return merged;
}

const kept = (parts: string[]): Piece => {
	const isLong = parts.length > KEPT_PARTS * 2;
	const shown = isLong ? [...parts.slice(0, KEPT_PARTS), "… ", ...parts.slice(-KEPT_PARTS)] : parts;
	return { is: "kept", text: shown.join("") };
};
function piecesOf(old: Line, now: Line): Piece[] {
	const runs: { is: Piece["is"]; parts: string[] }[] = [];
	const add = (is: Piece["is"], part: string) => {
		const last = runs.at(-1);
		if (last?.is === is) last.parts.push(part);
		else runs.push({ is, parts: [part] });
	};
	for (const { old: gone = "", now: come = "" } of merge(old.parts, now.parts, areSameWord)) {
		if (!come) add("gone", gone);
		else if (!gone) add("new", come);
		else add("kept", gone.length > come.length ? gone : come); // with the blank before what goes or comes
	}
	return runs.map(({ is, parts }) => (is === "kept" ? kept(parts) : { is, text: parts.join("") }));
}
const areSameWord = (old: string, now: string) => old.trim() === now.trim();

/** For whoever is to agree to it: all that goes and comes, and little of what stays. */
export function describeTextChange(before: string, after: string): TextChange {
	const [olds, nows] = [linesOf(before), linesOf(after)];
	const change: TextChange = { rows: [], removed: 0, changed: 0 };
	const { rows } = change;
	const keep = (lines: Line[], isEnd = false) => {
		const first = rows.length === 0 ? 0 : NEIGHBOURS;
		const last = isEnd ? lines.length : Math.max(first, lines.length - NEIGHBOURS);
		const isShown = (place: number) => place < first || place >= last || last - first === 1;
		for (const [place, { parts }] of lines.entries()) {
			if (isShown(place)) rows.push([kept(parts)]);
			else if (place === first) rows.push(last - first);
		}
	};
	let at = 0;
	for (const { from, to, newFrom, newTo } of findDifferences(
		olds,
		nows,
		(old, now) => old.text === now.text,
	)) {
		keep(olds.slice(at, from));
		for (const { old, now } of merge(olds.slice(from, to), nows.slice(newFrom, newTo), areAlike)) {
			const pieces =
				old && now
					? piecesOf(old, now)
					: [{ is: now ? "new" : "gone", text: (now ?? old)?.text ?? "" } as const];
			rows.push(pieces);
			if (!now) change.removed++;
			else if (pieces.some(({ is, text }) => is === "gone" && VISIBLE.test(text))) change.changed++;
		}
		at = to;
	}
	keep(olds.slice(at), true);
	return change;
}
