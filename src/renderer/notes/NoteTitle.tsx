import { type ClipboardEvent, type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { useTranslation } from "react-i18next";

interface NoteTitleProps {
	title: string;
	onChange: (title: string) => void;
	/** Goes on to the text below. */
	onEnter: () => void;
}
export function NoteTitle({ title, onChange, onEnter }: NoteTitleProps) {
	const { t } = useTranslation();
	const field = useRef<HTMLHeadingElement>(null);
	// The page doesn't draw the text: that would move the caret with each letter.
	useLayoutEffect(() => {
		if (field.current && field.current.textContent !== title) field.current.textContent = title;
	}, [title]);
	const press = (event: KeyboardEvent) => {
		// An input method ends its word with Enter.
		if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
		event.preventDefault();
		onEnter();
	};
	const paste = (event: ClipboardEvent) => {
		event.preventDefault();
		const line = event.clipboardData.getData("text/plain").replace(/\r?\n/g, " ");
		document.execCommand("insertText", false, line); // can be undone, unlike everything newer
	};
	return (
		<h1
			ref={field}
			contentEditable="plaintext-only"
			suppressContentEditableWarning
			role="textbox"
			tabIndex={0}
			aria-label={t("notes.editor.noteTitle")}
			data-placeholder={t("notes.editor.untitled")}
			className="note-title"
			spellCheck={false}
			onInput={(event) => onChange(event.currentTarget.textContent ?? "")}
			onKeyDown={press}
			onPaste={paste}
		/>
	);
}
