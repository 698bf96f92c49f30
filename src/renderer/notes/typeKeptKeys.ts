import { Selection } from "@tiptap/pm/state";
import type { Editor } from "@tiptap/react";
import { afterComposing, focusBeforeKeys, takeKeptInput, takeKeptKeys } from "#renderer/ui/keptKeys.ts";

/** Gives the focus to the end of a text, and types there what was typed while it opened. */
export function typeKeptKeys(editor: Editor): void {
	afterComposing(() => {
		const isSeen = editor.view.dom.offsetParent !== null; // the page may show its recordings
		const row = focusBeforeKeys()?.closest<HTMLElement>(".side .item-cover");
		if (!isSeen && row) {
			takeKeptKeys();
			return row.focus(); // the arrows go on from there
		}
		// Not by the command "focus": it waits for the next frame, by which the keyboard may have gone elsewhere
		editor.view.focus();
		editor.view.dispatch(editor.state.tr.setSelection(Selection.atEnd(editor.state.doc)).scrollIntoView());
		const input = takeKeptInput();
		if (!isSeen) return;
		for (const part of input)
			if (typeof part === "string") typeLetter(editor, part);
			else
				editor.view.dom.dispatchEvent(new ClipboardEvent("paste", { clipboardData: part, cancelable: true }));
	});
}

/** As its key does: "- " begins a list. */
function typeLetter({ view }: Editor, letter: string): void {
	const key = { "\n": "Enter", "\t": "Tab" }[letter];
	if (key) {
		const press = new KeyboardEvent("keydown", { key });
		view.someProp("handleKeyDown", (handle) => handle(view, press));
		return;
	}
	const { from, to } = view.state.selection;
	const insert = () => view.state.tr.insertText(letter, from, to);
	if (!view.someProp("handleTextInput", (handle) => handle(view, from, to, letter, insert)))
		view.dispatch(insert());
}
