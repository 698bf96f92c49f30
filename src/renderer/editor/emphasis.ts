import { InputRule } from "@tiptap/core";
import type { MarkType } from "@tiptap/pm/model";
import { editDistance } from "#utils/lib/editDistance.ts";

/** In letters. */
const MOST_CORRECTED = 2;

/**
 * Marks the words between two signs as they are typed, but only where Markdown would, and no patterns: the stars of
 * "5 * 3 * 2", "*.log*" and "*net: 5*3" stay. What "_" does shows the next letter: "_private" may go on as "_private and
 * other_name".
 */
export function emphasisRule(sign: string, type: MarkType): InputRule {
	const letter = `\\${sign[0]}`;
	const signs = letter.repeat(sign.length);
	const words = `[^\\s${letter}./\\\\|<>=~,;:!?%^](?:[^${letter}]*[^\\s${letter}])?`;
	const next = sign.startsWith("_") ? "[ \\u00a0.,;:!?)]" : "";
	const last = sign === "*" ? "(?<![\\d([{])" : "";
	const marked = `(?<![^\\s(])${signs}(${words})${last}${signs}`;
	const [typedSigns, pattern] = [new RegExp(`${marked}$`), new RegExp(`${marked}${next}$`)];
	let typed = "";
	return new InputRule({
		/** Pasted signs are code: the letter behind them marks only what somebody has typed, and may have put right since. */
		find(text) {
			typed = typedSigns.exec(text)?.[0] ?? typed;
			const match = pattern.exec(text);
			const found = match?.[0].slice(0, next ? -1 : undefined) ?? "";
			if (!match || !typed || editDistance(typed, found) > MOST_CORRECTED) return null;
			typed = "";
			return { index: match.index, text: match[0], replaceWith: match[1] };
		},
		handler({ state: { tr }, range: { from }, match: [, found = ""] }) {
			const end = from + sign.length + found.length;
			tr.delete(end, end + sign.length).delete(from, from + sign.length);
			tr.addMark(from, from + found.length, type.create()).removeStoredMark(type);
		},
	});
}
