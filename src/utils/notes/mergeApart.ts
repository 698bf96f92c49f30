import { findDifferences } from "#utils/lib/findDifferences.ts";
import { partWords } from "#utils/lib/partWords.ts";

interface Change {
	from: number;
	to: number;
	added: string;
	/** The blanks that parted it from its neighbours, where those are gone. */
	blanks?: { before: string; behind: string };
}
/** What differs between two texts, as one stretch of the first. */
export function findChange(base: string, text: string): Change {
	const most = Math.min(base.length, text.length);
	let from = 0;
	while (from < most && base[from] === text[from]) from++;
	let tail = 0;
	while (tail < most - from && base.at(-1 - tail) === text.at(-1 - tail)) tail++;
	return { from, to: base.length - tail, added: text.slice(from, text.length - tail) };
}

/** Lines that differ are compared word by word, and words by their letters. Blanks are alike everywhere, and pair nothing. */
const LINE_AND_WORD = [
	(text: string) => text.split(/(\n)/),
	(line: string) => line.split(/(\s+)/).flatMap(partWords),
];
function findChanges(base: string, text: string, [split, ...smaller] = LINE_AND_WORD, start = 0): Change[] {
	if (base === text) return [];
	if (!split) {
		const { from, to, added } = findChange(base, text);
		return [{ from: start + from, to: start + to, added }];
	}
	const changes: Change[] = [];
	let [done, nowDone] = [0, 0];
	const compareUpTo = (end: number, nowEnd: number) => {
		changes.push(...findChanges(base.slice(done, end), text.slice(nowDone, nowEnd), smaller, start + done));
		[done, nowDone] = [end, nowEnd];
	};
	const [olds, nows] = [placed(split(base)), placed(split(text))];
	const end = { from: olds.length, to: olds.length, newFrom: nows.length, newTo: nows.length };
	let [at, nowAt] = [0, 0];
	for (const { from, to, newFrom, newTo } of [
		...findDifferences(olds, nows, (old, now) => old.part === now.part),
		end,
	]) {
		const paired = to - from === newTo - newFrom ? to : from;
		for (; at < paired; at++, nowAt++) {
			const [old, now] = [olds[at], nows[nowAt]];
			if (!old || !now) continue;
			compareUpTo(old.from, now.from);
			compareUpTo(old.to, now.to);
		}
		[at, nowAt] = [to, newTo];
	}
	compareUpTo(base.length, text.length);
	return changes;
}

function placed(parts: string[]) {
	let to = 0;
	const all = parts.map((part) => ({ part, from: to, to: (to += part.length) }));
	return all.filter(({ part }) => part.trim());
}

function areApart(one: Change, other: Change): boolean {
	if (one.from !== other.to || one.to !== other.from) return one.to < other.from || other.to < one.from;
	return !one.added.startsWith(other.added) && !other.added.startsWith(one.added);
}

/** Whole words, or the lines below those that are replaced. */
function findAdded(base: string, { from, to, added }: Change): string {
	if (from < to) {
		const lines = added.split("\n").slice(base.slice(from, to).split("\n").length);
		return lines.length > 0 ? `\n${lines.join("\n")}${/^\S*/.exec(base.slice(to))?.[0]}` : "";
	}
	const isApart = /\s/.test(base[from - 1] ?? " ") || /^\s/.test(added);
	return isApart && (/\s/.test(base[to] ?? " ") || /\s$/.test(added)) ? added : "";
}

/** Lines stand above the words that are added to the next one, and below those that are added to the one before. */
const rankOf = ({ from, to, added }: Change) =>
	to > from ? 3 : added.endsWith("\n") ? 0 : added.startsWith("\n") ? 2 : 1;

/**
 * Both sides' changes of a text. Different words that are added at one place stand side by side. Where else the changes touch
 * each other, only the own one counts, beside what the other only adds, and the merged text isn't whole.
 */
export function mergeApart(base: string, own: string, other: string): { text: string; isWhole: boolean } {
	if (own === base) return { text: other, isWhole: true };
	const changes = findChanges(base, own);
	let isWhole = true;
	const others = findChanges(base, other).flatMap((change) => {
		const touched = changes.filter((one) => !areApart(one, change));
		if (touched.length === 0) return change;
		const added = findAdded(base, change);
		const isThere = touched.some((one) => one.added.includes(added.trim()));
		if (added !== change.added || isThere) isWhole = false;
		if (!added || isThere) return [];
		// Where its neighbours are gone it may stick to no other word, and part none.
		const isAbove = change.from === change.to && touched.every(({ from }) => from >= change.from);
		const end = Math.max(change.to, ...touched.map(({ to }) => to));
		const place = isAbove ? change.from : /\s/.test(base[end - 1] ?? " ") ? end : endOfWord(base, end);
		const blanks = {
			before: base[change.from - 1] ?? "",
			behind: /^\s*/.exec(base.slice(endOfWord(base, change.to)))?.[0] ?? "",
		};
		return { from: place, to: place, added, blanks };
	});
	return { text: applyChanges(base, [...changes, ...others]), isWhole };
}

function applyChanges(base: string, changes: Change[]): string {
	let [text, end, behind] = ["", 0, ""];
	const add = (part: string, before = "") => {
		if (!part) return;
		text += /\S$/.test(text) && /^\S/.test(part) ? (behind || before) + part : part;
		behind = "";
	};
	for (const { from, to, added, blanks } of changes.sort(
		(a, b) => a.from - b.from || rankOf(a) - rankOf(b),
	)) {
		add(base.slice(end, from));
		add(added, blanks?.before);
		if (blanks) ({ behind } = blanks);
		end = Math.max(end, to);
	}
	add(base.slice(end));
	return text;
}

const endOfWord = (text: string, from: number) => from + (/^\S*/.exec(text.slice(from))?.[0].length ?? 0);
