import "./messages.css";
import { type ReactNode, useCallback } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { Message } from "#renderer/chat/agent/chatMessage.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { useFollowedEnd } from "#renderer/ui/useFollowedEnd.ts";
import { marksAll } from "#renderer/ui/useMarkedRows.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { ChatMessageView } from "./ChatMessageView.tsx";

/** `isSpoken`: at its recordings, where the words are that were looked for. */
export type OpenNote = (noteId: number, isSpoken?: boolean) => void;

interface ChatMessageListProps {
	messages: readonly Message[];
	emptyState: ReactNode;
	/** Else the main window opens the note. */
	onOpenNote?: OpenNote;
	/** The call whose moments can be shown now. */
	liveSessionId: string | null;
	onCallTime?: (seconds: number) => void;
}
export function ChatMessageList(props: ChatMessageListProps) {
	const { messages, emptyState, onOpenNote, liveSessionId, onCallTime } = props;
	const { t } = useTranslation();
	const last = messages.at(-1);
	const end = useFollowedEnd(messages, last?.isStreaming ? last.id : null); // whoever asks wants to see the answer
	const { toast } = useToast();
	const openNote = useCallback(
		(noteId: number, isSpoken?: boolean) =>
			inBackground(logger, "Opening a note", async () => {
				const note = await bridge.getNote(noteId);
				if (!note || note.deleted_at) toast({ title: t("notes.recordings.moveFailed.note_not_found") });
				else if (onOpenNote) onOpenNote(noteId, isSpoken);
				else await bridge.agentOpenNote(noteId, isSpoken);
			}),
		[onOpenNote, toast, t],
	);
	return (
		<div
			className="talk scroll"
			role="log"
			aria-live="off" // answers say themselves once they are whole: each few words would be read from the beginning
			aria-label={t("sidebar.chat")}
			// biome-ignore lint/a11y/noNoninteractiveTabindex: who has no pointer scrolls it with the keys
			tabIndex={0}
			onKeyDown={(event) => {
				if (!marksAll(event)) return;
				event.preventDefault();
				getSelection()?.selectAllChildren(event.currentTarget);
			}}
			{...end}
		>
			{messages.length === 0 && emptyState}
			{messages.map((message) => (
				<ChatMessageView
					key={message.id}
					message={message}
					onOpenNote={openNote}
					onCallTime={
						message.callSessionId && message.callSessionId === liveSessionId ? onCallTime : undefined
					}
				/>
			))}
		</div>
	);
}
