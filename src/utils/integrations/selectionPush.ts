import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { createMarkdownReader } from "#utils/notes/markdown/createMarkdownReader.ts";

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
	const [part, whole] = [wordsOf(passage), wordsOf(noteBody)];
	const isThere = (aside: string) => whole.asides.includes(aside) || whole.words.includes(aside);
	return part.words !== "" && whole.words.includes(part.words) && part.asides.every(isThere);
}

const reader = createMarkdownReader();
/** The line that defines where a link leads is text in the editor. */
const lineReader = createMarkdownReader().disable("reference");

/** What doesn't stand in the running text, addresses and languages of code, comes by itself. */
function wordsOf(markdown: string): { words: string; asides: string[] } {
	const definitions = {};
	reader.parse(markdown, definitions);
	const asides: string[] = [];
	const words = lineReader.parse(markdown, definitions).map(({ content, children, info, type }) => {
		if (type === "fence") asides.push(info);
		for (const token of children ?? [])
			if (token.type === "link_open") asides.push(token.attrGet("href") ?? "", token.attrGet("title") ?? "");
		return children?.map((child) => (child.type.endsWith("break") ? " " : child.content)).join("") ?? content;
	});
	return { words: withoutBrackets(words.join(" ")), asides: asides.map(withoutBrackets) };
}
const withoutBrackets = (text: string): string => foldSpace(text.replace(/[[\]]/g, ""));
