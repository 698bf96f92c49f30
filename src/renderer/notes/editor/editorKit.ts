import { type AnyExtension, Extension, InputRule } from "@tiptap/core";
import { Code } from "@tiptap/extension-code";
import { TaskItem, TaskList } from "@tiptap/extension-list";
import { Placeholder } from "@tiptap/extensions";
import { StarterKit } from "@tiptap/starter-kit";
import { BrewChip } from "./brewChip.ts";
import { Highlight } from "./highlight.ts";

/** What keeps a text's spelling: a heading's depth below the third, a list's mark and its empty lines. */
const Spelling = Extension.create({
	name: "spelling",
	addGlobalAttributes: () => [
		{ types: ["heading"], attributes: { depth: { default: null, rendered: false } } },
		{
			types: ["bulletList", "orderedList", "taskList"],
			attributes: {
				marker: { default: null, rendered: false },
				tight: { default: true, rendered: false },
			},
		},
	],
});

/** "- [ ] " is how a checklist is written; the kit's own rule knows only "[ ] ". */
const Task = TaskItem.extend({
	addInputRules() {
		const inList = new InputRule({
			find: /^\[([ x]?)\] $/,
			handler({ state, range, match, chain }) {
				if (state.selection.$from.node(-1).type.name !== "listItem") return null;
				const checked = match[1] === "x";
				chain().deleteRange(range).toggleTaskList().updateAttributes("taskItem", { checked }).run();
			},
		});
		return [inList, ...(this.parent?.() ?? [])];
	},
});

export interface EditorKitOptions {
	placeholder?: string;
	hasBrewChips: boolean;
}
/** What a note's text can hold. */
export const editorKit = ({ placeholder, hasBrewChips }: EditorKitOptions): AnyExtension[] => [
	StarterKit.configure({
		heading: { levels: [1, 2, 3] },
		bulletList: { keepMarks: true },
		orderedList: { keepMarks: true },
		link: {
			openOnClick: false,
			defaultProtocol: "https",
			HTMLAttributes: { rel: "noopener noreferrer nofollow", target: "_blank" },
		},
		underline: false,
		code: false,
	}),
	Code.extend({ excludes: "", priority: 10 }), // the kit's own lets no other mark stand beside it
	Highlight,
	TaskList.configure({ HTMLAttributes: { class: "tasks" } }),
	Task.configure({ nested: true, a11y: { checkboxLabel: (item) => item.firstChild?.textContent ?? "" } }),
	Spelling,
	...(hasBrewChips ? [BrewChip] : []),
	...(placeholder ? [Placeholder.configure({ placeholder })] : []),
];
