import { plainNoteText } from "./plainNoteText.ts";

const LENGTH = 120;
const HEADING = /^#{1,6}\s/;
const LIST_MARK = /^(?:[-*+]|\d+[.)])\s+(?:\[[ xX]\]\s+)?/;

/** One line for a list: what the note says first. A heading counts only where nothing else stands. */
export function notePreview(markdown: string): string {
	const lines = markdown
		.slice(0, 20 * LENGTH)
		.split("\n")
		.map((line) => line.trim());
	const line = lines.find((text) => text && !HEADING.test(text)) ?? lines.find(Boolean) ?? "";
	return plainNoteText(line.replace(LIST_MARK, "")).slice(0, LENGTH);
}
