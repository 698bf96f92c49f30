import { stripForgedBrewChips } from "./brewChipMarkdown.ts";

type BrewSanitizeChange = "table" | "rule" | "quote";
interface BrewSanitizeResult {
	text: string;
	/** In the order in which they were met. */
	changes: BrewSanitizeChange[];
}

const FENCE = /^\s{0,3}(`{3,}|~{3,})/;
const DELIMITER_CELL = /^:?-{2,}:?$/;
const RULE = /^\s{0,3}([-*_])\1{2,}\s*$/;
const QUOTE = /^\s{0,3}>\s?/;

const cellsOf = (line: string): string[] =>
	line
		.trim()
		.replace(/^\|/, "")
		.replace(/(?<!\\)\|$/, "")
		.split(/(?<!\\)\|/)
		.map((cell) => cell.replaceAll("\\|", "|").trim());
const isDelimiterRow = (line: string | undefined): boolean =>
	line !== undefined && line.includes("|") && cellsOf(line).every((cell) => DELIMITER_CELL.test(cell));

/** Tables as nested lists, quotes as paragraphs, no rules. Code stays as it is. */
export function sanitizeBrewForNoteBody(markdown: string | null | undefined): BrewSanitizeResult {
	const lines = (markdown ?? "").split("\n");
	const written: string[] = [];
	const changes = new Set<BrewSanitizeChange>();
	let fence = "";
	for (let at = 0; at < lines.length; at++) {
		const line = lines[at] ?? "";
		const marker = FENCE.exec(line)?.[1];
		if (fence || marker) {
			written.push(line);
			if (!fence) fence = marker ?? "";
			else if (marker && line.trim().startsWith(fence)) fence = "";
		} else if (line.includes("|") && isDelimiterRow(lines[at + 1])) {
			let end = at + 2;
			while (lines[end]?.includes("|")) end++;
			written.push(...listOf(cellsOf(line), lines.slice(at + 2, end).map(cellsOf)));
			changes.add("table");
			at = end - 1;
		} else if (RULE.test(line) && !written.at(-1)?.trim()) {
			changes.add("rule");
		} else if (QUOTE.test(line)) {
			written.push(line.replace(QUOTE, "").trimEnd());
			changes.add("quote");
		} else written.push(line);
	}
	const text = written
		.join("\n")
		.replace(/\n{3,}/g, "\n\n")
		.trim();
	return { text, changes: [...changes] };
}

/** The first cell of each row is a point, the others stand below it under their column's name. */
const listOf = ([, ...names]: string[], rows: readonly string[][]): string[] =>
	rows.flatMap(([title, ...cells], position) => [
		`- ${title || `Row ${position + 1}`}`,
		...cells.flatMap((cell, column) => {
			const name = names[column];
			return cell ? `  - ${name ? `${name}: ` : ""}${cell}` : [];
		}),
	]);

/** For a summary that becomes part of a note: nothing of it is lost when the note is saved. */
export const prepareBrewForNoteBody = (markdown: string | null | undefined): BrewSanitizeResult =>
	sanitizeBrewForNoteBody(stripForgedBrewChips(markdown).text);
