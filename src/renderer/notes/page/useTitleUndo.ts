import { undoDepth } from "@tiptap/pm/history";
import type { Node } from "@tiptap/pm/model";
import type { Editor } from "@tiptap/react";
import { useEffect, useEffectEvent, useRef } from "react";
import { onTitleChange } from "#renderer/notes/openNote.ts";
import { latinKey } from "#utils/hotkeys/latinKey.ts";

interface Renaming {
	before: string;
	after: string;
	/** Whenever the text reads so, with as many edits behind it, it is the next thing to undo or redo. */
	text: Node;
	edits: number;
}
/** Who ends a title with Enter stands in the text, whose Ctrl+Z would take words there. Answers what hears of that title. */
export function useTitleUndo(editor: Editor | null, title: string): (before: string) => void {
	const last = useRef<Renaming>(null);
	const press = useEffectEvent((event: KeyboardEvent) => {
		const key = latinKey(event);
		const renaming = last.current;
		if (!/^[yz]$/.test(key) || !(event.ctrlKey || event.metaKey) || !renaming) return;
		const { before, after, text, edits } = renaming;
		const [from, to] = key === "y" || event.shiftKey ? [before, after] : [after, before];
		if (title !== from || !editor?.state.doc.eq(text) || undoDepth(editor.state) !== edits) return;
		event.preventDefault();
		event.stopPropagation();
		onTitleChange(to);
	});
	useEffect(() => {
		const text = editor?.view.dom;
		const onKeyDown = (event: KeyboardEvent) => press(event);
		text?.addEventListener("keydown", onKeyDown, true);
		return () => text?.removeEventListener("keydown", onKeyDown, true);
	}, [editor]);
	return (before) => {
		if (!editor || before === title) return;
		last.current = { before, after: title, text: editor.state.doc, edits: undoDepth(editor.state) };
	};
}
