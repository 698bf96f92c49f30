import { withoutQuotes } from "#utils/lib/withoutQuotes.ts";
import { wordsOf } from "./isTidyForm.ts";

const FENCED = /^```\w*\n([^`]*)```$/;
const INTRODUCTION = /^[^\n]+[:：]\s*\n/;
const NOTE = /\n\s*[(（][^\n]+[)）]$/;
/** Fewer may be a name, spelled in another way than it was heard. */
const FEWEST_WORDS = 4;

/** Small models also tell what they have done, before or after it, and wrap it up. */
export function withoutRemarks(answer: string, said: string): string {
	const known = wordsOf(said);
	const dropUnsaid = (line: string) => {
		const words = [...wordsOf(line)];
		const isSaid = words.filter((word) => known.has(word)).length * 2 >= words.length;
		return words.length < FEWEST_WORDS || isSaid ? line : "";
	};
	const text = answer.trim().replace(INTRODUCTION, dropUnsaid).replace(NOTE, dropUnsaid).trim();
	return withoutQuotes(text.replace(FENCED, "$1").trim());
}
