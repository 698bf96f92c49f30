import { Mark } from "@tiptap/core";
import { HIGHLIGHT_DELIMITER } from "#utils/notes/findHighlightRun.ts";
import { emphasisRule } from "./emphasis.ts";

declare module "@tiptap/core" {
	interface Commands<ReturnType> {
		highlight: { toggleHighlight: () => ReturnType };
	}
}

export const Highlight = Mark.create({
	name: "highlight",
	priority: 1001, // outside all other marks: its end is the next "=="
	parseHTML: () => [{ tag: "mark" }],
	renderHTML: () => ["mark", 0],
	addCommands: () => ({
		toggleHighlight:
			() =>
			({ commands }) =>
				commands.toggleMark("highlight"),
	}),
	addInputRules() {
		return [emphasisRule(HIGHLIGHT_DELIMITER, this.type)];
	},
	addKeyboardShortcuts() {
		return { "Mod-Shift-h": () => this.editor.commands.toggleHighlight() };
	},
});
