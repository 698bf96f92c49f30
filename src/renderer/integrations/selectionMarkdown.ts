import type { Editor } from "@tiptap/core";
import { logger } from "#renderer/app/logger.ts";
import { NoteText } from "#renderer/notes/editor/markdown/noteText.ts";

/** A caret is no selection. */
export const hasTextSelection = (editor: Editor | null): editor is Editor =>
	editor !== null && !editor.isDestroyed && !editor.state.selection.empty;

/** What is marked, as the note's text has it. Empty: there is nothing to send. */
export function getSelectionMarkdown(editor: Editor | null): string {
	if (!hasTextSelection(editor)) return "";
	const { doc, schema, selection } = editor.state;
	try {
		const blocks = doc.cut(selection.from, selection.to).children;
		const kept = blocks.filter(({ type }) => type.name !== "brewChip");
		return new NoteText(schema).write(schema.topNodeType.create(null, kept)).trim();
	} catch (error) {
		logger.warn("[selectionMarkdown] serialization failed; treating selection as empty", error);
		return "";
	}
}
