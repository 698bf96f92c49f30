import { type Command, Extension } from "@tiptap/core";
import { closeHistory } from "@tiptap/pm/history";
import {
	AllSelection,
	type EditorState,
	NodeSelection,
	Plugin,
	Selection,
	TextSelection,
} from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";

/** Whoever types on, whatever has the caret, finds the words in the text. */
export const Typing = Extension.create({
	name: "typing",
	priority: 1, // after the lists and code, which Tab indents
	addKeyboardShortcuts: () => ({
		Tab({ editor: { state, view } }) {
			const { selection, tr } = state;
			if (!(selection instanceof TextSelection)) return false;
			// Between words it parts them; before them it would make code, in place of marked ones nobody wants it, and an item
			// that it can't indent stays as it is
			const isItem = selection.$from.depth > 1 && selection.$from.node(-1).type.name.endsWith("Item");
			if (selection.empty && selection.$from.parentOffset > 0 && !isItem)
				view.dispatch(tr.insertText("\t").scrollIntoView());
			return true; // it would lead to a tool, which the next blank presses
		},
		/** Browsers leave the caret where it is if the text begins with a summary's chip, a divider or a task's box. */
		"Mod-Home"({ editor: { state, view } }) {
			const first = state.doc.firstChild;
			const isStuck = first?.isAtom || first?.type.name === "taskList";
			const start = isStuck && Selection.findFrom(state.doc.resolve(0), 1, true);
			if (start) view.dispatch(state.tr.setSelection(start).scrollIntoView());
			return Boolean(start);
		},
	}),
	addProseMirrorPlugins: () => [
		new Plugin({
			view: () => ({ update: placeCaret }),
			props: {
				handleTextInput: writeBelow,
				// An input method (229) has its place before the first letter
				handleDOMEvents: { keydown: (view, { keyCode }) => keyCode === 229 && writeBelow(view) && false },
				// Dictated words are pasted, into the line that this makes for them.
				handlePaste(view) {
					view.dispatch(closeHistory(view.state.tr));
					return writeBelow(view) && false;
				},
			},
			// They are undone by themselves: neither with what was typed before nor with what comes next.
			appendTransaction: (changes, _before, { tr }) =>
				changes.some((change) => change.getMeta("paste")) ? closeHistory(tr) : null,
		}),
	],
});

/** Return over words of several blocks takes them first, or the kit parts what is left in the wrong place, or not at all. */
export const ReturnOverWords = Extension.create({
	name: "returnOverWords",
	priority: 1000, // before those that part a block
	addKeyboardShortcuts: () => ({
		Enter({ editor: { state, commands } }) {
			const { selection } = state;
			if (selection instanceof AllSelection || !selection.$from.sameParent(selection.$to))
				commands.deleteSelection();
			return false; // they part it now
		},
	}),
});

/** Before a list whose first item holds another one, the kit marks all of it, and the next press deletes it. */
export const DeleteLineEnds = Extension.create({
	name: "deleteLineEnds",
	addKeyboardShortcuts: () => ({
		Delete: ({ editor }) =>
			editor.commands.first(({ commands }) => [
				() => commands.deleteSelection(),
				() => commands.deleteCurrentNode(),
				() => commands.joinForward(),
				() => commands.joinTextblockForward(),
			]),
	}),
});

/**
 * Where something was put before an empty paragraph, Chromium goes on typing at the paragraph's old place, though it names
 * the new one. It has to be told again.
 */
function placeCaret({ state, dom, composing }: EditorView, before: EditorState): void {
	const { empty, $from } = state.selection;
	if (composing || !empty || $from.parent.childCount > 0 || before.doc === state.doc) return;
	const caret = dom.ownerDocument.getSelection();
	if (caret?.anchorNode && dom.contains(caret.anchorNode))
		caret.collapse(caret.anchorNode, caret.anchorOffset);
}

/** Down leads from the text to a summary's chip or a divider, which no letter may replace. */
function writeBelow({ state, dispatch }: EditorView, _from?: number, _to?: number, text = ""): boolean {
	const { selection, schema, tr } = state;
	const words = schema.nodes.paragraph?.create(null, text ? schema.text(text) : null);
	if (!(selection instanceof NodeSelection) || !selection.node.isBlock || !words) return false;
	tr.insert(selection.to, words);
	dispatch(tr.setSelection(TextSelection.create(tr.doc, selection.to + 1 + text.length)).scrollIntoView());
	return true;
}

/** Above a list the kit's divider marks all of it, and the next key would delete it. */
export const goToText: Command = ({ tr }) => {
	const { selection } = tr;
	const text = selection instanceof NodeSelection && Selection.findFrom(selection.$from, 1, true);
	if (text) tr.setSelection(text);
	return true;
};
