import { stripBrewChipsFromContent } from "#utils/brews/brewChipMarkdown.ts";
import { plainNoteText } from "./plainNoteText.ts";

/** More than any list shows of a note, marks included. */
const LOOKED_AT = 1000;
/** Also of an empty entry, which has lost its blank at the end of the text. Alone in a line, such a sign may be meant. */
const LIST_MARK = /^[ \t]*[-*+](?: +|$(?!\n))(?:\[[ xX]\](?: +|$))?/gm;
const HEADING = /^(#{1,6} .*\S)[ \t]*$/gm;
const TABLE_RULE = /^[|:\- \t]*-[|:\- \t]*\|[|:\- \t]*$/gm;

/** The whole note in one line, as far as a line goes. Points part what no mark ends: headings, paragraphs, the entries of a list. The cells of a table follow each other. */
export const toNotePreviewText = (markdown: string): string =>
	plainNoteText(
		stripBrewChipsFromContent(markdown)
			.slice(0, LOOKED_AT)
			.replace(LIST_MARK, "· ")
			.replace(HEADING, "$1\n·")
			.replace(TABLE_RULE, "")
			.replace(/^\s*\|.*$/gm, (row) => row.replace(/\s*\|\s*/g, " ")),
	)
		.replace(/\s*\n\s*\n\s*/g, " · ")
		.replace(/\s*\n\s*/g, " ")
		.replace(/·(?: ·)+/g, "·")
		.replace(/([\p{Terminal_Punctuation}…]) · /gu, "$1 ")
		.replace(/^\s*·?\s+|[\s·]+$/g, "");
