import type { Token } from "markdown-it";
import { createMarkdownReader } from "./markdown/createMarkdownReader.ts";

const reader = createMarkdownReader({ hasChips: false }).enable("image");

/**
 * What a note's editor shows, as plain text: without the marks of its formats and without the addresses behind words. Signs
 * that only look like marks stay, and so do the beginnings of a list's entries.
 */
export function plainNoteText(markdown: string | null | undefined): string {
	const source = (markdown ?? "").replace(/\r\n?/g, "\n");
	const lines: (string | null)[] = source.split("\n");
	/** Of a task that has just begun. */
	let box = "";
	for (const token of reader.parse(source, {})) {
		const { type, map, content, meta } = token;
		if (type === "task_item_open") box = meta.checked ? "[x] " : "[ ] ";
		if (!map) continue;
		const [from, to] = map;
		if (type === "inline") {
			const first = lines[from] ?? "";
			const start = first.indexOf(content.split("\n", 1)[0]!);
			const begins = first.slice(0, Math.max(0, start)).replace(/(?:^\s*)?(?:>|#+) ?/g, "");
			lines[from] = begins + box + wordsOf(token);
			box = "";
			lines.fill(null, from + 1, to);
		} else if (type === "fence" || type === "code_block") {
			lines[from] = content.trimEnd();
			lines.fill(null, from + 1, to);
		}
	}
	return lines
		.filter((line) => line !== null)
		.map((line) => (/^[>\s]*$/.test(line) ? "" : line))
		.join("\n")
		.trim();
}

const wordsOf = ({ children }: Token): string =>
	(children ?? [])
		.map(({ type, content }) => (type === "softbreak" || type === "hardbreak" ? "\n" : content))
		.join("");
