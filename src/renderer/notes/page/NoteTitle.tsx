import { type ClipboardEvent, type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { classes } from "#renderer/ui/classes.ts";
import { isPlaceholderNoteTitle } from "#utils/notes/isPlaceholderNoteTitle.ts";

interface NoteTitleProps {
	title: string;
	onChange: (title: string) => void;
	/** Goes on to the text below. `before`: the title when the caret came. */
	onEnter: (before: string) => void;
	onFocus: () => void;
}
/** Hebrew, Arabic and their like: such a title begins at the right, as the text below it. */
const RTL = /^\P{L}*[\u0590-\u08ff\ufb1d-\ufefc]/u;
export const isRightToLeft = (title: string): boolean => RTL.test(title);
const oneLine = (text: string) => text.replace(/\r?\n/g, " ");

export function NoteTitle({ title, onChange, onEnter, onFocus }: NoteTitleProps) {
	const { t } = useTranslation();
	const field = useRef<HTMLHeadingElement>(null);
	const isComposing = useRef(false);
	// The page doesn't draw the text: that would move the caret with each letter.
	useLayoutEffect(() => {
		if (!isComposing.current) show(field.current, title); // an input method would add its word to both titles
	}, [title]);
	const lastCaret = useRef<Range>(null);
	const before = useRef(title);
	const leave = () => {
		const selection = getSelection();
		const caret = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null;
		// Marked words come back with the window only: before a click the next letter would replace them
		if (document.activeElement !== field.current) caret?.collapse();
		lastCaret.current = caret;
	};
	const focus = () => {
		onFocus();
		before.current = title;
		const caret = lastCaret.current; // the browser begins at the first letter
		if (caret && field.current?.contains(caret.startContainer)) {
			getSelection()?.removeAllRanges();
			getSelection()?.addRange(caret);
		}
		const selectDefault = () => {
			if (field.current && isPlaceholderNoteTitle(field.current.textContent))
				getSelection()?.selectAllChildren(field.current);
		};
		selectDefault();
		requestAnimationFrame(selectDefault); // a press puts the caret somewhere after the focus
	};
	const press = (event: KeyboardEvent) => {
		// An input method ends its word with Enter.
		if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
		event.preventDefault();
		onEnter(before.current);
	};
	const paste = (event: ClipboardEvent) => {
		event.preventDefault();
		const line = oneLine(event.clipboardData.getData("text/plain"));
		// Can be undone, unlike everything newer. Without words it would take away what is marked.
		if (line) document.execCommand("insertText", false, line);
	};
	return (
		<h1
			ref={field}
			contentEditable="plaintext-only"
			suppressContentEditableWarning
			role="textbox"
			tabIndex={0}
			aria-label={t("notes.editor.noteTitle")}
			data-placeholder={title ? undefined : t("notes.editor.untitled")}
			className={classes("note-title", isRightToLeft(title) && "grow")}
			dir="auto"
			spellCheck={false}
			onInput={(event) => onChange(oneLine(event.currentTarget.textContent ?? ""))}
			onFocus={focus}
			onBlur={leave}
			onCompositionStart={() => {
				isComposing.current = true;
			}}
			onCompositionEnd={() => {
				isComposing.current = false;
				show(field.current, title);
			}}
			onKeyDown={press}
			onPaste={paste}
		/>
	);
}

/** Another window or a summary has renamed the note, perhaps while the caret stands here. */
function show(field: HTMLElement | null, text: string): void {
	if (!field || field.textContent === text) return;
	const selection = getSelection();
	const caret = field.contains(selection?.anchorNode ?? null) ? (selection?.anchorOffset ?? 0) : null;
	const isMarked = selection?.toString() === field.textContent; // the next letter is to replace it
	field.textContent = text;
	if (caret === null || !field.firstChild) return;
	if (isMarked) selection?.selectAllChildren(field);
	else selection?.collapse(field.firstChild, Math.min(caret, text.length));
}
