import type { Editor } from "@tiptap/react";
import type { ReactNode } from "react";

interface EditorToolbarProps {
	/** From the editor's `onEditorReady`; nothing is drawn without one. */
	editor: Editor | null;
	disabled?: boolean;
}
export function EditorToolbar(_props: EditorToolbarProps): ReactNode {
	throw new Error("The toolbar isn't built yet");
}
