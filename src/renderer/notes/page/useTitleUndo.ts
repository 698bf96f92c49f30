import type { Node } from "@tiptap/pm/model";
import type { Editor } from "@tiptap/react";
import { useEffect, useRef } from "react";
import { onTitleChange } from "#renderer/notes/openNote.ts";
import { latinKey } from "#utils/hotkeys/latinKey.ts";

interface Renaming {
	before: string;
	after: string;
	/** Until the text changes, it is the last thing that was done. */
	text: Node;
	isUndone: boolean;
}
/** Who ends a title with Enter stands in the text, whose Ctrl+Z would take words there. Answers what hears of that title. */
export function useTitleUndo(editor: Editor | null): (before: string, after: string) => void {
	const last = useRef<Renaming>(null);
	useEffect(() => {
		const press = (event: KeyboardEvent) => {
			const key = latinKey(event);
			const isRedo = key === "y" || event.shiftKey;
			const renaming = last.current;
			if (!/^[yz]$/.test(key) || !(event.ctrlKey || event.metaKey) || !renaming) return;
			if (renaming.text !== editor?.state.doc || renaming.isUndone !== isRedo) return;
			event.preventDefault();
			event.stopPropagation();
			renaming.isUndone = !isRedo;
			onTitleChange(isRedo ? renaming.after : renaming.before);
		};
		const text = editor?.view.dom;
		text?.addEventListener("keydown", press, true);
		return () => text?.removeEventListener("keydown", press, true);
	}, [editor]);
	return (before, after) => {
		if (editor && before !== after) last.current = { before, after, text: editor.state.doc, isUndone: false };
	};
}
