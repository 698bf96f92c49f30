import { Mark } from "@tiptap/core";

/**
 * A "|" within the cell of a table. The editor shows tables as the text that they are in Markdown, whose readers would take it
 * for the cell's end: it is stored as "\|".
 */
export const CellBar = Mark.create({
	name: "cellBar",
	inclusive: false,
	parseHTML: () => [{ tag: "span[data-cell-bar]" }],
	renderHTML: () => ["span", { "data-cell-bar": "" }, 0],
});

/** In a table of a page. */
export function markCellBars(table: HTMLTableElement): void {
	const page = table.ownerDocument;
	const words = page.createTreeWalker(table, NodeFilter.SHOW_TEXT);
	while (words.nextNode()) {
		const text = words.currentNode as Text;
		const at = text.data.indexOf("|");
		if (at < 0 || text.parentElement?.closest("code, [data-cell-bar]")) continue; // code has no escapes
		text.splitText(at + 1);
		const bar = page.createElement("span");
		bar.dataset.cellBar = "";
		const sign = text.splitText(at);
		sign.replaceWith(bar);
		bar.append(sign);
	}
}
