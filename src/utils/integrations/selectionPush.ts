import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";

const MAX_SELECTION_CHARS = 12_000;
export type SelectionRefusal =
	"EMPTY_SELECTION" | "SELECTION_TOO_LONG" | "NOTE_EMPTY" | "SELECTION_NOT_FOUND";

const foldSpace = (text: string): string => text.replace(/\s+/g, " ").trim();
const normalizeForContainment = (text: string): string => foldSpace(stripBrewChipsFromContent(text));

/**
 * Why a passage isn't sent on; null when it is part of the note. A window may ask to post nothing else, whatever runs
 * in it.
 */
export function refuseSelectionPush(selection: unknown, noteBody: string): SelectionRefusal | null {
	const passage = typeof selection === "string" ? selection : "";
	const normalized = normalizeForContainment(passage);
	if (!normalized) return "EMPTY_SELECTION";
	if (passage.length > MAX_SELECTION_CHARS) return "SELECTION_TOO_LONG";
	const body = normalizeForContainment(noteBody);
	if (!body) return "NOTE_EMPTY";
	return body.includes(normalized) || hasSameWords(passage, noteBody) ? null : "SELECTION_NOT_FOUND";
}

/** A passage cut out of a list, a heading or a bold phrase has other marks than the note, but the same words. */
function hasSameWords(passage: string, noteBody: string): boolean {
	const [part, whole] = [withoutMarks(passage), withoutMarks(noteBody)];
	const isThere = (aside: string) => whole.asides.includes(aside) || whole.words.includes(aside);
	return part.words !== "" && whole.words.includes(part.words) && part.asides.every(isThere);
}

/** What doesn't stand in the running text, addresses and languages of code, comes by itself. */
function withoutMarks(markdown: string): { words: string; asides: string[] } {
	const asides: string[] = [];
	const take = (_mark: string, aside: string) => {
		asides.push(withoutSigns(aside));
		return "";
	};
	const words = stripBrewChipsFromContent(markdown)
		.replace(/^[> \t]*(?:`{3,}|~{3,})(.*)$/gm, take)
		.replace(/^[> \t]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/gm, "")
		.replace(/^(?:[ \t]*(?:>|(?:[-+*]|\d+[.)]|#{1,6})(?=\s|$)(?:[ \t]+\[[ xX]\](?=\s|$))?))+/gm, "")
		.replace(/\]\(([^)]*)\)/g, take);
	return { words: withoutSigns(words), asides };
}

const ENTITIES: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " " };
const withoutSigns = (text: string): string =>
	foldSpace(
		text
			.replace(/&(\w+);/g, (entity, name: string) => ENTITIES[name] ?? entity)
			.replace(/[\\*_~=`[\]<>]/g, ""),
	);
