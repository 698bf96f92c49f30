import type { Editor } from "@tiptap/core";
import { logger } from "#renderer/app/logger.ts";
import { NoteText } from "#renderer/editor/markdown/noteText.ts";
import { markedBlocks } from "#renderer/editor/markedBlocks.ts";

/** A caret is no selection. */
export const hasTextSelection = (editor: Editor | null): editor is Editor =>
	editor !== null && !editor.isDestroyed && !editor.state.selection.empty;

/** What is marked, as the note's text has it. Empty: there is nothing to send. */
export function getSelectionMarkdown(editor: Editor | null): string {
	if (!hasTextSelection(editor)) return "";
	const { schema, selection } = editor.state;
	try {
		const blocks = markedBlocks(selection.content(), selection.$from);
		return new NoteText(schema).write(schema.topNodeType.create(null, blocks)).trim();
	} catch (error) {
		logger.warn("[selectionMarkdown] serialization failed; treating selection as empty", error);
		return "";
	}
}
