/*
 * Lets the user write a question, attach notes by mention, and send it or stop the running answer.
 * Text and caret live in the `question` store outside the component, so they outlast it, and each
 * change of them is passed to `useMentions`, which yields the options for the list. Choosing one
 * attaches it and cuts the mention out of the text. Sending takes the text out of the store and
 * hands it to `onTextSubmit`; the conversation itself is left to the parent.
 */
import "./composer.css";
import { ArrowUp, Square } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useRef } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { AgentState } from "#renderer/chat/agent/chatTurn.ts";
import { BareIconButton, Button } from "#renderer/ui/Button.tsx";
import { takeKeptKeys } from "#renderer/ui/keptKeys.ts";
import type { ChatAttachment } from "#types/chat.ts";
import { addAttachment, attachmentKey } from "#utils/chat/attachments.ts";
import { focusChatInput, passWordsToChat } from "./focusChatInput.ts";
import { MentionOptionsList } from "./MentionOptionsList.tsx";
import { removeMentionText } from "./mention.ts";
import { putQuestion, question, takeQuestion } from "./question.ts";
import { useMentions } from "./useMentions.ts";

interface ChatComposerProps {
	agentState: AgentState;
	/** Nothing can be asked yet, while a conversation is being read. */
	isWaiting?: boolean;
	onTextSubmit: (text: string) => void;
	onCancel: () => void;
	/** Stands before the field. */
	leading: ReactNode;
	attachments: readonly ChatAttachment[];
	onAttachmentsChange: (attachments: ChatAttachment[]) => void;
	placeholder?: string;
}
/** The field for questions. "@" attaches a note. The next question can be written while an answer grows. */
export function ChatComposer(props: ChatComposerProps) {
	const { agentState, isWaiting = false, onTextSubmit, onCancel, leading, attachments } = props;
	const { t } = useTranslation();
	const field = useRef<HTMLInputElement>(null);
	const { text, caret } = useStore(question);
	const setCaret = (place: number | null) => question.setState({ caret: place ?? 0 });
	useEffect(() => {
		// Adds what was typed before the field existed to what the store still holds. Line breaks
		// become blanks, as the field has one line: "Hi " and "a\nb" give "Hi a b" with the caret
		// at 6.
		const typed = question.getState().text + takeKeptKeys().replaceAll("\n", " ");
		question.setState({ text: typed, caret: typed.length });
		addEventListener("keydown", passWordsToChat);
		return () => removeEventListener("keydown", passWordsToChat);
	}, []);
	const isIdle = agentState === "idle";
	// Blocks sending and mentions, but not typing. While a conversation is read the send button
	// stays, disabled; the stop button depends on `isIdle` alone.
	const canAsk = isIdle && !isWaiting;

	// Reached by a click in the list and, through `onPick`, from `useMentions`. It reads
	// `mentions`, which is declared below, so it must not be called before that hook has returned.
	const pick = (option: ChatAttachment) => {
		if (!mentions.mention) return;
		props.onAttachmentsChange(addAttachment(attachments, option));
		// Takes out the mention up to the caret and stores the new text and caret together, so
		// that the field doesn't keep a leftover of the search.
		const left = removeMentionText(text, mentions.mention, caret);
		putQuestion(left.text, left.caret);
	};
	const mentions = useMentions({ isEnabled: canAsk, text, caret, onPick: pick });
	const attachedKeys = useMemo(() => new Set(attachments.map(attachmentKey)), [attachments]);
	const submit = () => {
		// `takeQuestion` is called after both checks, so an Enter that comes too early leaves the
		// text in the field. Blanks alone aren't sent.
		if (text.trim() && canAsk) onTextSubmit(takeQuestion().trim());
	};
	const hasBegun = useRef(false);
	useEffect(() => {
		const { activeElement, body } = document;
		// The focus is free if nothing has it or something in this form does. It also falls to the
		// body when the stop button goes with the end of an answer.
		const isFree = activeElement === body || field.current?.form?.contains(activeElement);
		// Later on nobody is called back from somewhere else when an answer ends
		if (isIdle && (isFree || !hasBegun.current)) focusChatInput();
		// Set on the first run even if an answer is growing then, so the unconditional focus is
		// for a composer that starts idle.
		hasBegun.current = true;
	}, [isIdle]);
	const { id, options, activeIndex } = mentions;
	return (
		<form
			className="composer"
			aria-disabled={!canAsk || undefined}
			onSubmit={(event) => {
				// Without this the browser would submit the form itself and load a page.
				event.preventDefault();
				submit();
			}}
		>
			<MentionOptionsList
				id={id}
				notes={mentions.notes}
				options={options}
				activeIndex={activeIndex}
				attachedKeys={attachedKeys}
				onPick={pick}
				onHover={mentions.setActiveIndex}
			/>
			{leading}
			<span className="entry">
				<input
					ref={field}
					data-chat-input
					dir="auto"
					role="combobox"
					aria-expanded={options.length > 0}
					aria-controls={options.length > 0 ? id : undefined}
					aria-activedescendant={options.length > 0 ? `${id}-${activeIndex}` : undefined}
					aria-autocomplete="list"
					aria-label={t("agentMode.input.typeMessage")}
					placeholder={props.placeholder ?? t("chat.harness.attach.placeholder")}
					autoComplete="off"
					value={text}
					onChange={({ target }) => {
						// Text and caret change in one step, so the mention isn't looked up in the
						// new text with the old caret.
						question.setState({
							text: target.value,
							caret: target.selectionStart ?? target.value.length,
						});
					}}
					// A word that is taken over changes no letter, but moves the caret behind it
					onCompositionEnd={({ currentTarget }) => setCaret(currentTarget.selectionStart)}
					onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart)}
					onKeyDown={(event) => {
						// Enter then only takes over the word that an input method offers
						if (event.nativeEvent.isComposing) return;
						// An open list gets the key first; if it uses it, as it may with Enter,
						// nothing is sent.
						if (mentions.onKeyDown(event) || event.key !== "Enter") return;
						event.preventDefault();
						// The default is already prevented, so Shift+Enter neither sends nor lets
						// the form submit by itself.
						if (!event.shiftKey) submit();
					}}
				/>
				{isIdle ? (
					<BareIconButton
						type="submit"
						look="primary"
						icon={ArrowUp}
						label={t("agentMode.input.send")}
						title={t("agentMode.input.send")}
						disabled={!canAsk || !text.trim()}
					/>
				) : (
					<Button
						look="plain"
						size="sm"
						icon={Square}
						isIconSolid
						className="btn-icon"
						aria-label={t("notes.editor.stop")}
						title={t("notes.editor.stop")}
						onClick={onCancel}
					/>
				)}
			</span>
		</form>
	);
}
