import type { Editor } from "@tiptap/react";
import type { ReactNode, Ref } from "react";

export interface BrewChipHandlers {
	onOpen?: (brewId: number) => void;
	/** Answers the id of the summary's recording. */
	onPlayRecording?: (brewId: number) => Promise<number | null>;
}
export interface RichTextEditorProps {
	/** Markdown. */
	value: string;
	/** Hears of an edit 150 ms after the last key, when the focus leaves, and before the editor goes. */
	onChange?: (markdown: string) => void;
	placeholder?: string;
	/** Only to be read. */
	disabled?: boolean;
	editorRef?: Ref<Editor>;
	/** Null when it goes. The toolbar wants it. */
	onEditorReady?: (editor: Editor | null) => void;
	brewChipHandlers?: BrewChipHandlers;
	enableBrewChips?: boolean;
	ariaLabel?: string;
	/** What stands in the bar beside a marked passage. */
	selectionActions?: (editor: Editor) => ReactNode;
}

/**
 * Markdown, edited as it reads. A text from outside may come at any time: it enters beside what is being typed. Another
 * note needs another editor (`key={note.id}`), or undoing would bring the first one's words into it.
 */
export function RichTextEditor(_props: RichTextEditorProps): ReactNode {
	throw new Error("The editor isn't built yet");
}
