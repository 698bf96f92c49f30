import "#renderer/editor/prose.css";
import "#renderer/ui/markdown.css";
import "./editor.css";
import type { EditorView } from "@tiptap/pm/view";
import { type Editor, EditorContent, useEditor } from "@tiptap/react";
import { BubbleMenu } from "@tiptap/react/menus";
import {
	type CSSProperties,
	type ReactNode,
	type Ref,
	useEffect,
	useEffectEvent,
	useImperativeHandle,
	useLayoutEffect,
	useMemo,
	useRef,
	useState,
} from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { BrewChipContext, type BrewChipHandlers } from "./BrewChipView.tsx";
import { markdownClipboard } from "./clipboard.ts";
import { editorKit } from "./editorKit.ts";
import { EditorSession } from "./editorSession.ts";
import { leaveToOthers } from "./leaveToOthers.ts";
import { pointer } from "./pointer.ts";

interface RichTextEditorProps {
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
	/** Names the text, whose edits can then be undone after another one was shown. */
	undoKey?: string;
	/** What stands in the bar beside a marked passage. */
	selectionActions?: (editor: Editor) => ReactNode;
}
const noHandlers: BrewChipHandlers = {};
/** The browser puts the caret at the beginning, and the kit mends that too late where the computer is busy. */
const showCaret = (view: EditorView) => {
	view.focus();
	return false;
};
/** A key that leads to the beginning right after the focus is the user's: the kit took it for the browser's, too. */
const leadByKey = (view: EditorView) => {
	(view as EditorView & { input: { lastFocus: number } }).input.lastFocus = 0;
	return false;
};
const BELOW_SELECTION = { placement: "bottom-start", offset: 4 } as const;

/**
 * Markdown, edited as it reads. A text from outside may come at any time: it enters beside what is being typed. Another
 * note needs another editor (`key={note.id}`), or undoing would bring the first one's words into it.
 */
export function RichTextEditor(props: RichTextEditorProps) {
	const { value, placeholder, disabled = false, ariaLabel, editorRef, selectionActions } = props;
	const { brewChipHandlers = noHandlers, enableBrewChips = true } = props;
	const howToLeave = useTranslation().t("notes.editor.howToLeave"); // the Tab key writes here
	const [extensions] = useState(() => editorKit({ placeholder, hasBrewChips: enableBrewChips }));
	const editorProps = useMemo(
		() => ({
			...markdownClipboard,
			...pointer,
			handleDOMEvents: {
				...markdownClipboard.handleDOMEvents,
				...pointer.handleDOMEvents,
				...leaveToOthers,
				focus: showCaret,
			},
			handleKeyDown: leadByKey,
			attributes: {
				class: "prose",
				...(!disabled && { "aria-description": howToLeave }),
				...(ariaLabel && { "aria-label": ariaLabel, "aria-multiline": "true" }),
			},
		}),
		[ariaLabel, disabled, howToLeave],
	);
	// What is pasted was read as Markdown or says itself what is bold: no rule looks for signs in it once more.
	const options = { editable: !disabled, injectCSS: false, enablePasteRules: false };
	const editor = useEditor({ extensions, editorProps, ...options });
	const session = useRef<EditorSession>(null);
	const bar = useRef<HTMLDivElement>(null);
	useEffect(() => bar.current?.removeAttribute("tabindex")); // the library makes it a stop beside its buttons
	const change = useEffectEvent((markdown: string) => props.onChange?.(markdown));
	const announce = useEffectEvent((ready: Editor | null) => props.onEditorReady?.(ready));
	const openSession = useEffectEvent(
		() => new EditorSession(editor, value, (markdown) => change(markdown), props.undoKey),
	);

	useLayoutEffect(() => {
		const opened = openSession();
		session.current = opened;
		announce(editor);
		return () => {
			opened.close();
			announce(null);
		};
	}, [editor]);
	useLayoutEffect(() => session.current?.take(value), [value]);
	useEffect(() => editor.setEditable(!disabled, false), [editor, disabled]);
	useImperativeHandle(editorRef, () => editor, [editor]);

	return (
		<BrewChipContext value={brewChipHandlers}>
			<div
				className={classes("h-full", disabled && "pointer-events-none")}
				// The editor keeps its own from the beginning, also when another language is chosen
				style={{ "--placeholder": JSON.stringify(placeholder ?? "") } as CSSProperties}
			>
				<EditorContent editor={editor} className="h-full" />
			</div>
			{selectionActions && !disabled && (
				<BubbleMenu
					ref={bar}
					editor={editor}
					options={BELOW_SELECTION}
					className="z-(--z-sticky) flex rounded-md bg-raised p-0.5 shadow-md"
				>
					{selectionActions(editor)}
				</BubbleMenu>
			)}
		</BrewChipContext>
	);
}
