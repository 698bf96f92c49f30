import {
	type AnyExtension,
	type Node as BlockNode,
	type Command,
	type Editor,
	Extension,
	InputRule,
	type KeyboardShortcutCommand,
	type Mark,
	nodeInputRule,
	type RawCommands,
} from "@tiptap/core";
import { Code } from "@tiptap/extension-code";
import { TaskItem, TaskList } from "@tiptap/extension-list";
import { Placeholder } from "@tiptap/extensions";
import type { NodeType } from "@tiptap/pm/model";
import { StarterKit } from "@tiptap/starter-kit";
import { Addresses, LINK_ATTRIBUTES } from "./addresses.ts";
import { BrewChip } from "./brewChip.ts";
import { CellBar } from "./cellBar.ts";
import { DraggedWords } from "./draggedWords.ts";
import { emphasisRule } from "./emphasis.ts";
import { Highlight } from "./highlight.ts";
import { joinLines, onLines, splitLines } from "./lines.ts";
import { beginsItem, Numbers, noteItem } from "./numbers.ts";
import { DeleteLineEnds, ReturnOverWords, Typing } from "./typing.ts";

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

/** Marks stand where the letters begin; for paragraphs the style sheet says so. */
const OWN_DIRECTION = { dir: "auto" };

const EMPHASIS: Record<string, string[]> = { bold: ["**", "__"], italic: ["*", "_"], strike: ["~~"] };
/** Not before the line has ended: "--- Monday ---" is text. */
function dividerRule(this: { type: NodeType }) {
	return [nodeInputRule({ find: /^(?:---|\*\*\*|___)\n$/, type: this.type })];
}
/** The kit's own take Return for a blank as well: a line that holds only "#" or "12." would lose it. */
function blankRules(this: { name: string; parent?: (() => InputRule[]) | null }) {
	return (this.parent?.() ?? []).map((rule) => {
		if (rule.find instanceof RegExp) rule.find = new RegExp(rule.find.source.replace(/\\s\$$/, "[^\\S\\n]$"));
		const { handler } = rule;
		rule.handler = (props) => {
			if (!beginsItem(props.match[0], props.state.selection.$from)) return null;
			if (this.name !== "blockquote") splitLines(props.state.tr);
			const answer = handler(props);
			if (answer !== null) noteItem(props.state.tr); // in another item it stays a word
			return answer;
		};
		return rule;
	});
}
/** With Shift, too, Return begins a line of code, and ends a title, which is one line. */
function breakKeys(this: { parent?: (() => Record<string, KeyboardShortcutCommand>) | null }) {
	return {
		...this.parent?.(),
		"Shift-Enter": ({ editor }: { editor: Editor }) =>
			editor.commands.newlineInCode() ||
			(editor.isActive("heading") ? editor.commands.splitBlock() : editor.commands.setHardBreak()),
	};
}
/** Where all was marked and no word is left, the kit also ends lists; after an undo the next one would find them missing. */
function exactly(this: { parent?: (() => Partial<RawCommands>) | null }): Partial<RawCommands> {
	const { undo, redo } = this.parent?.() ?? {};
	const only = (change: RawCommands["undo"] | undefined) => (): Command => (props) => {
		props.tr.setMeta("preventClearDocument", true);
		return change?.()(props) ?? false;
	};
	return { undo: only(undo), redo: only(redo) };
}
/**
 * The kit's own also counts in letters, which Markdown can't, and takes plain text before anybody has read it: "A. Brown"
 * and "ok. Go" would become "1. Brown" and "401. Go".
 */
const NUMBERED_LIST = {
	addAttributes: () => ({
		start: {
			default: 1,
			parseHTML: (list: HTMLElement) => Number.parseInt(list.getAttribute("start") ?? "", 10) || 1,
		},
	}),
	addProseMirrorPlugins: () => [],
};
const Kit = StarterKit.extend({
	addExtensions() {
		return (this.parent?.() ?? []).map((one) => {
			if (/^(?:heading|bulletList|orderedList|blockquote)$/.test(one.name)) {
				const own = one.name === "orderedList" ? NUMBERED_LIST : {};
				const lines = one.name === "blockquote" ? {} : { addCommands: onLines(splitLines) };
				return (one as BlockNode).extend({ ...own, ...lines, addInputRules: blankRules });
			}
			if (one.name === "codeBlock") return (one as BlockNode).extend({ addCommands: onLines(joinLines) });
			if (one.name === "hardBreak") return (one as BlockNode).extend({ addKeyboardShortcuts: breakKeys });
			if (one.name === "undoRedo") return one.extend({ addCommands: exactly });
			if (one.name === "horizontalRule") return (one as BlockNode).extend({ addInputRules: dividerRule });
			const signs = EMPHASIS[one.name];
			if (!signs) return one;
			return (one as Mark).extend({
				addInputRules() {
					return signs.map((sign) => emphasisRule(sign, this.type));
				},
			});
		});
	},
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
	DeleteLineEnds, // before the kit: its keys for lists come first
	Kit.configure({
		heading: { levels: [1, 2, 3] },
		bulletList: { keepMarks: true, HTMLAttributes: OWN_DIRECTION },
		orderedList: { keepMarks: true, HTMLAttributes: OWN_DIRECTION },
		blockquote: { HTMLAttributes: OWN_DIRECTION },
		link: { autolink: false, linkOnPaste: false, openOnClick: false, HTMLAttributes: LINK_ATTRIBUTES },
		underline: false,
		code: false,
	}),
	Code.extend({ excludes: "", priority: 10 }), // the kit's own lets no other mark stand beside it
	Highlight,
	CellBar,
	Addresses,
	DraggedWords,
	Typing,
	Numbers,
	ReturnOverWords,
	TaskList.extend({ addCommands: onLines(splitLines) }).configure({
		HTMLAttributes: { class: "tasks", ...OWN_DIRECTION },
	}),
	Task.configure({
		nested: true,
		a11y: { checkboxLabel: (item) => item.firstChild?.textContent || item.textContent },
	}),
	Spelling,
	...(hasBrewChips ? [BrewChip] : []),
	...(placeholder ? [Placeholder.configure({ placeholder })] : []),
];
