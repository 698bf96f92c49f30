/*
 * Renders one message, as a question with its attachments or as the agent's answer. The content of
 * an answer goes through linkSources, which makes numbered links of its markers, and then to the
 * Markdown renderer; steps stand above it, doubts, sources and note cards below. These additions
 * wait for isStreaming to turn false, since until then tool calls and sources can still change.
 * Clicks on notes and moments go up through onOpenNote and onCallTime.
 */
import { Check, Copy, FileText, TriangleAlert } from "lucide-react";
import { memo, type ReactNode, useCallback, useEffect, useMemo, useRef } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import type { Message } from "#renderer/chat/agent/chatMessage.ts";
import { announce } from "#renderer/ui/announce.ts";
import { classes } from "#renderer/ui/classes.ts";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { MarkdownRenderer } from "#renderer/ui/MarkdownRenderer.tsx";
import { useMomentary } from "#renderer/ui/useMomentary.ts";
import { attachmentKey } from "#utils/chat/attachments.ts";
import { linkCallTimeMarkers } from "#utils/chat/callTime.ts";
import { settle } from "#utils/lib/settle.ts";
import { AttachmentChip } from "./AttachmentChip.tsx";
import { linkSources } from "./linkSources.ts";
import { MessageSources } from "./MessageSources.tsx";
import { collectNoteResultCards, findFailedChange } from "./noteResultCards.ts";
import { ToolStepList } from "./ToolStepList.tsx";

const COPIED_MS = 1500;

interface ChatMessageViewProps {
	message: Message;
	onOpenNote: (noteId: number, isSpoken?: boolean) => void;
	onCallTime?: (seconds: number) => void;
}
/**
 * A message is skipped while its props stay identical, so callbacks passed in should be stable, as
 * openNote is in the list; one made anew at each render undoes this.
 */
export const ChatMessageView = memo(function ChatMessageView(props: ChatMessageViewProps) {
	return props.message.role === "user" ? <Question {...props} /> : <Answer {...props} />;
});

/**
 * The words of the user are shown as plain text, not as Markdown.
 */
function Question({ message: { attachments = [], content } }: ChatMessageViewProps) {
	return (
		<div className="ask">
			{attachments.length > 0 && (
				<div className="attached">
					{attachments.map((attachment) => (
						<AttachmentChip key={attachmentKey(attachment)} attachment={attachment} />
					))}
				</div>
			)}
			<p dir="auto">{content}</p>
		</div>
	);
}

function Answer({ message, onOpenNote, onCallTime }: ChatMessageViewProps) {
	const { t } = useTranslation();
	const { content, isStreaming, toolCalls = [], citations, sources = [], callSources = [] } = message;
	// Depends on message.callSources and not on callSources from above, whose default is a new
	// array at each render and would defeat the memo.
	const linked = useMemo(() => {
		const heard = isStreaming ? undefined : (message.callSources ?? []); // what has no source in the end gets no number
		// Undefined lets linkSources collect the moments from the text, while an empty list says
		// that there are none; the two must not be mixed up.
		return linkSources({ content, citations, callSources: heard });
	}, [content, citations, isStreaming, message.callSources]);
	// A link in the text carries just the id of the note. Whether it opens at its recordings is
	// looked up among the sources, and an id that isn't there gives undefined.
	const openSource = useCallback(
		(noteId: number) => onOpenNote(noteId, message.sources?.find(({ id }) => id === noteId)?.isSpoken),
		[onOpenNote, message.sources],
	);
	const nameSource = useCallback(
		(noteId: number) => message.sources?.find(({ id }) => id === noteId)?.title,
		[message.sources],
	);
	const answer = useRef<HTMLDivElement>(null);
	// Written only at the end of the effect below, which therefore still finds the state before.
	// An answer that was complete when first shown never streamed and isn't announced.
	const wasStreaming = useRef(false);
	useEffect(() => {
		// Direct children except the steps, so what the tools did isn't read out. The effect runs
		// after the last render has reached the page, so doubts and sources are included.
		const parts = answer.current?.querySelectorAll<HTMLElement>(":scope > :not(.steps)") ?? [];
		if (wasStreaming.current && !isStreaming) announce([...parts].map((part) => part.innerText).join("\n"));
		wasStreaming.current = isStreaming;
	}, [isStreaming]);
	const cards = isStreaming ? [] : collectNoteResultCards(toolCalls);
	// Null shows nothing; any other result completes a key, as nothingChanged becomes
	// chat.harness.nothingChanged.
	const failedChange = isStreaming || message.stopped ? null : findFailedChange(toolCalls);
	// Stopped after a few words, an answer gets the notice below them. If the notice is already
	// its content, it would stand there twice.
	const wasCut = message.stopped && content !== t("chat.harness.stopped"); // which is all of an answer without words
	const hasSources = !isStreaming && sources.length + callSources.length > 0;
	return (
		<div ref={answer} className="answer">
			{toolCalls.length > 0 && (
				<ToolStepList
					toolCalls={toolCalls}
					isStreaming={isStreaming}
					hasContent={content !== ""}
					onOpenNote={onOpenNote}
				/>
			)}
			{content && (
				<MarkdownRenderer
					content={linked}
					className={classes(isStreaming && "is-growing")}
					onNoteLink={openSource}
					nameNote={nameSource}
					onCallTimeLink={onCallTime}
				/>
			)}
			{isStreaming && !content && toolCalls.length === 0 && (
				<span className="shimmer">{t("agentMode.input.thinking")}</span>
			)}
			{wasCut && <p className="small muted">{t("chat.harness.stopped")}</p>}
			{failedChange && <Doubt>{t(`chat.harness.${failedChange}`)}</Doubt>}
			{message.grounding === "unverified" && !isStreaming && <Doubt>{t("chat.harness.unverified")}</Doubt>}
			{hasSources && (
				<MessageSources
					sources={sources}
					callSources={callSources}
					onOpenNote={onOpenNote}
					onCallTime={onCallTime}
				/>
			)}
			{cards.map(({ noteId, title }) => (
				<button key={noteId} type="button" className="note-card" onClick={() => onOpenNote(noteId)}>
					<Icon of={FileText} />
					<span className="grow truncate">{title}</span>
					<span className="muted small">{t("agentMode.tools.openNote")}</span>
				</button>
			))}
			{content && !isStreaming && <CopyButton content={content} />}
		</div>
	);
}

const Doubt = ({ children }: { children: ReactNode }) => (
	<p className="doubt">
		<Icon of={TriangleAlert} size="sm" />
		{children}
	</p>
);

function CopyButton({ content }: Pick<Message, "content">) {
	const { t } = useTranslation();
	const [isCopied, setIsCopied] = useMomentary(false, COPIED_MS);
	const copy = async () => {
		// Starts from content and not from linked, so the numbered note links made for the page
		// stay out of the clipboard. Only a write that succeeded shows the check.
		const { success } = await settle(bridge.writeClipboard(linkCallTimeMarkers(content, [])));
		if (success) setIsCopied(true);
	};
	return (
		<span className="copy">
			<IconButton
				icon={isCopied ? Check : Copy}
				label={t(isCopied ? "common.copied" : "common.copy")}
				onClick={() => void copy()}
			/>
		</span>
	);
}
