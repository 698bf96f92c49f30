import type { Editor } from "@tiptap/core";
import { useEffect } from "react";

/** What is marked stays visible while a field of a panel has the focus, which takes the browser's own marking. */
export function useShownSelection(editor: Editor, isShown: boolean): void {
	useEffect(() => {
		if (!isShown) return;
		const { from, to } = editor.state.selection;
		const [start, end] = [editor.view.domAtPos(from), editor.view.domAtPos(to)];
		const range = new Range();
		range.setStart(start.node, start.offset);
		range.setEnd(end.node, end.offset);
		CSS.highlights.set("marked", new Highlight(range));
		return () => void CSS.highlights.delete("marked");
	}, [editor, isShown]);
}
