import type { ChatContextMessage } from "#types/store.ts";
import { cutText } from "#utils/lib/cutText.ts";
import { charsIn, estimateTokens } from "#utils/reasoning/contextBudget.ts";

/** So that a thought isn't lost where a long note is cut. */
const OVERLAP_UNITS = 2;

/** The smallest piece of a note that moves as a whole. */
export type Unit = { tokens: number } & (
	| { kind: "note" | "transcript"; value: string }
	| { kind: "chat"; value: ChatContextMessage }
);

/** Lines; of those that are too long sentences, and of these pieces. */
export function atomize(text: string | null | undefined, maxUnitTokens: number): string[] {
	if (!text) return [];
	const fits = (part: string) => estimateTokens(part) <= maxUnitTokens;
	return text.split("\n").flatMap((line) => {
		if (fits(line)) return line;
		const sentences = line.split(/(?<=[.!?。！？])\s+/).filter(Boolean);
		return sentences.flatMap((sentence) =>
			fits(sentence) ? sentence : sliceText(sentence, Math.max(1, charsIn(sentence, maxUnitTokens))),
		);
	});
}
function sliceText(text: string, length: number): string[] {
	const slices: string[] = [];
	for (let from = 0; from < text.length; from += slices.at(-1)?.length ?? length) {
		slices.push(cutText(text.slice(from, from + length + 1), length));
	}
	return slices;
}

/** Groups that each fit the budget. The end of one is the beginning of the next, as far as half of it. */
export function packUnits<T extends { tokens: number }>(units: readonly T[], budget: number): T[][] {
	const groups: T[][] = [];
	let group: T[] = [];
	let sum = 0;
	for (const unit of units) {
		if (group.length > 0 && sum + unit.tokens > budget) {
			groups.push(group);
			const carried = group.slice(-OVERLAP_UNITS);
			group = [];
			sum = 0;
			for (const last of carried) {
				if (sum + last.tokens > budget / 2) break;
				group.push(last);
				sum += last.tokens;
			}
		}
		group.push(unit);
		sum += unit.tokens;
	}
	return group.length > 0 ? [...groups, group] : groups;
}
