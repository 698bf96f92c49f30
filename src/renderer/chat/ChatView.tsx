/*
 * Joins the conversations, the messages, the composer and the transcript of a running call into
 * one screen, for the main window and the popout alike. `useChatScreen` holds the conversation and
 * its agent, `useLiveChat` the transcript, and both work on the same attachments. Typed and
 * ready-made questions take the same path through `ask`. When the chat changes windows, one
 * handover carries the conversation, scope, attachments and draft. While the agent waits for a
 * confirmation, the chat must stay visible here or the answer must be cancelled.
 */
import "./chat.css";
import { Captions, MessageCircle, PictureInPicture2 } from "lucide-react";
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import { getCachedCapabilities } from "#renderer/app/platform.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { ConfirmDialog } from "#renderer/ui/Dialog.tsx";
import { Icon } from "#renderer/ui/Icon.tsx";
import { IconButton } from "#renderer/ui/IconButton.tsx";
import { dropKeptKeys, keepKeys } from "#renderer/ui/keptKeys.ts";
import { onDemand } from "#renderer/ui/onDemand.tsx";
import { EmptyState } from "#renderer/ui/Places.tsx";
import { useDialogs } from "#renderer/ui/useDialogs.ts";
import type { ChatAttachment } from "#types/chat.ts";
import { latinKey } from "#utils/hotkeys/latinKey.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { ChatEmptyState } from "./ChatEmptyState.tsx";
import { CompactChatHeader } from "./CompactChatHeader.tsx";
import { ConversationSidebar } from "./ConversationSidebar.tsx";
import { AttachmentChipRow } from "./composer/AttachmentChipRow.tsx";
import { AttachmentPicker } from "./composer/AttachmentPicker.tsx";
import { ChatComposer } from "./composer/ChatComposer.tsx";
import { putBeforeQuestion, takeQuestion } from "./composer/question.ts";
import { ScopeChips } from "./composer/ScopeChips.tsx";
import { LiveCallNotice } from "./live/LiveCallNotice.tsx";
import { LiveTranscriptPanel } from "./live/LiveTranscriptPanel.tsx";
import { LiveTranscriptStrip } from "./live/LiveTranscriptStrip.tsx";
import { useLiveChat } from "./live/useLiveChat.ts";
import { ChatMessageList, type OpenNote } from "./messages/ChatMessageList.tsx";
import { SmallModelNotice } from "./SmallModelNotice.tsx";
import { type ChatAsked, useChatScreen } from "./useChatScreen.ts";
import { useIsOpenElsewhere, usePopoutReports } from "./usePopoutSync.ts";
import { WriteConfirmPrompt } from "./WriteConfirmPrompt.tsx";

/**
 * The module has a named export, which is repacked here as the default one. It is imported only
 * when the loader runs, so the chat opens without waiting for the search.
 */
const CommandSearch = onDemand(async () => {
	const { ConversationSearch } = await import("#renderer/chat/CommandSearch.tsx");
	return { default: ConversationSearch };
});

interface ChatViewProps extends ChatAsked {
	/** Else the main window opens notes. */
	onOpenNote?: OpenNote;
	/** In a window of its own. */
	compact?: boolean;
	/** The end of its header. `giveBack` moves the chat into the main window. */
	headerActions?: (giveBack: () => void) => ReactNode;
	/** A new number opens the transcript of the running call. */
	liveOpenRequest?: number;
}
/** Questions to one's own notes, and the conversations that came of them. */
export function ChatView(props: ChatViewProps) {
	const { compact = false, liveOpenRequest = 0 } = props;
	const { t } = useTranslation();
	const chat = useChatScreen(props);
	const { conversationId, messages, scope, attachments, setAttachments, agent, isBusy, refreshKey } = chat;
	const screen = useRef<HTMLDivElement>(null);
	// A chat without an id may already have messages, so both are checked before it counts as
	// fresh.
	const live = useLiveChat({
		isCompact: compact,
		isFresh: conversationId === null && messages.length === 0,
		attachments,
		setAttachments,
		putDraft: putBeforeQuestion,
		openRequest: liveOpenRequest,
		screen,
	});
	const { call } = live;
	const dialogs = useDialogs();
	const [isSearchOpen, setIsSearchOpen] = useState(false);
	// What was typed for the search and never reached its field is dropped, so that it doesn't
	// turn up in another one.
	const leaveSearch = () => {
		setIsSearchOpen(false);
		dropKeptKeys();
	};
	const openSearch = () => {
		keepKeys("", leaveSearch); // its field comes a moment later
		setIsSearchOpen(true);
	};
	// Call this only when the chat really leaves, since it takes the draft out of the composer's
	// keeping.
	const handOver = () => {
		return { conversationId, scope, attachments, draft: takeQuestion(), isAnswering: isBusy };
	};
	// What the agent asks would else stay unseen, and the answer would wait for ever.
	const isOpenElsewhere = useIsOpenElsewhere(conversationId) && !compact && !agent.pendingConfirm;
	const giveBack = () => {
		// The handover has no place for a question the agent is waiting on, so the answer is
		// cancelled before the chat goes.
		if (agent.pendingConfirm) void agent.cancelStream();
		inBackground(logger, "Giving the chat back", bridge.chatPopoutBack(handOver()));
	};
	/** What is typed while the other window opens goes along, and stays here if it can't. */
	const moveOut = async () => {
		// `handOver` has to stay behind this await, because it takes the draft at the moment it is
		// called. The conversation, scope and attachments are still those of the render in which
		// the move began.
		const { success } = await bridge.chatPopoutShow();
		if (success) await bridge.chatPopoutOpenConversation(handOver());
	};
	usePopoutReports(compact, conversationId, giveBack);
	useNewChatKey(chat.newChat);

	// The title of the note goes along only while the call is attached. A call that merely runs
	// beside the chat gives null, and the question is sent without it.
	const ask = (question: string) => {
		live.collapse();
		inBackground(
			logger,
			"Answering a question",
			chat.sendQuestion(question, live.isAttached ? live.noteTitle : null),
		);
	};
	const confirmDeletion = (id: number) =>
		dialogs.showConfirmDialog({
			title: t("chat.delete"),
			description: t("chat.deleteConfirm"),
			variant: "destructive",
			// Nothing is removed until the dialog is confirmed.
			onConfirm: () => void chat.remove(id),
		});
	// A call can be known before it has a session. Until then `toggle` is false, which React
	// renders as nothing.
	const isCallKnown = call !== null && call.meta.sessionId !== null;
	const isColumn = live.layout === "column";
	const toggle = isCallKnown && (
		<Button
			size="sm"
			look="quiet"
			className="transcript-toggle"
			aria-pressed={live.isVisible}
			title={t(live.isVisible ? "chat.live.panel.hide" : "chat.live.panel.show")}
			onClick={live.toggle}
		>
			<Icon of={Captions} />
			<span>{t("chat.live.panel.toggle")}</span>
		</Button>
	);
	// A column is shown as soon as it is visible, a drawer only when it is expanded too. So a
	// popout too narrow for a column, with the transcript visible but folded, shows the strip
	// under its header and no panel.
	const isTranscriptShown = live.isVisible && (isColumn || live.isExpanded);

	// When the chat is open in the other window, only the sheet is replaced; the sidebar stays, so
	// another conversation can still be chosen. The message list is keyed by conversation and the
	// confirmation by its call, so React builds them anew instead of carrying state from one to
	// the next. Taking the call out of the scope chips removes its attachment and leaves the
	// others.
	const screenful = (
		<>
			{compact ? (
				<>
					<CompactChatHeader
						activeConversationId={conversationId}
						refreshKey={refreshKey}
						onSelectConversation={chat.open}
						onNewChat={chat.newChat}
						tools={toggle}
						actions={props.headerActions?.(giveBack)}
					/>
					{call && live.isVisible && !isColumn && (
						<LiveTranscriptStrip snapshot={call} expanded={live.isExpanded} onToggle={live.toggleExpanded} />
					)}
				</>
			) : (
				<ConversationSidebar
					activeConversationId={conversationId}
					onSelectConversation={chat.open}
					onNewChat={chat.newChat}
					onOpenSearch={openSearch}
					onArchive={(id, archived) => void chat.archive(id, archived)}
					onDelete={confirmDeletion}
					refreshKey={refreshKey}
				/>
			)}
			<main className="sheet flex">
				{isOpenElsewhere ? (
					<EmptyState
						className="grow"
						icon={MessageCircle}
						title={t("chat.popout.liveElsewhere")}
						description={t("chat.popout.liveElsewhereHint")}
						action={
							<Button
								onClick={() => inBackground(logger, "Bringing the chat back", bridge.chatPopoutRequestBack())}
							>
								{t("chat.popout.bringBack")}
							</Button>
						}
					/>
				) : (
					<section
						className="chat"
						onFocus={({ target, relatedTarget }) => {
							// From nowhere it comes when the window has the keyboard again
							if (relatedTarget && target.closest(".talk")) live.collapse();
						}}
					>
						{!compact && (
							<div className="chat-tools">
								{toggle}
								<IconButton
									icon={PictureInPicture2}
									label={t("chat.popout.openInWindow")}
									onClick={() => inBackground(logger, "Opening the chat in its own window", moveOut)}
								/>
							</div>
						)}
						<ChatMessageList
							key={conversationId}
							messages={messages}
							liveSessionId={call?.meta.sessionId ?? null}
							onCallTime={live.openCallTime}
							onOpenNote={props.onOpenNote}
							emptyState={
								!chat.isLoading && (
									<ChatEmptyState
										call={live.isAttached ? (call?.meta ?? null) : null}
										isBusy={isBusy}
										onAsk={ask}
									/>
								)
							}
						/>
						<div className="foot">
							{call && !live.isVisible && (
								<LiveCallNotice
									meta={call.meta}
									noteTitle={live.noteTitle}
									onAsk={live.ask}
									asked={live.isAttached}
								/>
							)}
							<SmallModelNotice />
							{agent.pendingConfirm && (
								<WriteConfirmPrompt
									key={agent.pendingConfirm.callId}
									pending={agent.pendingConfirm}
									onAnswer={agent.answerConfirm}
								/>
							)}
							<AttachmentChipRow attachments={attachments} onChange={setAttachments} disabled={isBusy} />
							<ChatComposer
								agentState={agent.agentState}
								isWaiting={chat.isLoading}
								onTextSubmit={ask}
								onCancel={() => void agent.cancelStream()}
								attachments={attachments}
								onAttachmentsChange={setAttachments}
								placeholder={live.isAttached ? t("chat.live.composer.placeholder") : undefined}
								leading={
									<>
										<AttachmentPicker attachments={attachments} onChange={setAttachments} disabled={isBusy} />
										<ScopeChips
											scope={scope}
											onClearScope={() => chat.setScope({ kind: "all" })}
											withCall={live.isAttached}
											onDetachCall={() => setAttachments(attachments.filter(isNoCall))}
											disabled={isBusy || chat.isLoading}
										/>
									</>
								}
							/>
						</div>
					</section>
				)}
				{call && isTranscriptShown && !isOpenElsewhere && (
					<LiveTranscriptPanel
						snapshot={call}
						noteTitle={live.noteTitle}
						layout={isColumn ? "column" : "drawer"}
						width={live.width}
						onWidthChange={live.setWidth}
						onAsk={live.ask}
						onAskLine={live.askAboutLine}
						focus={live.focus}
						asked={live.isAttached}
					/>
				)}
			</main>
			<ConfirmDialog {...dialogs.confirmDialog} onClose={dialogs.hideConfirmDialog} />
			{isSearchOpen && <CommandSearch onClose={leaveSearch} onConversationSelect={chat.open} />}
		</>
	);
	// Without the wrapper below, `screen.current` stays null in the main window. Code that uses
	// the ref has to allow for that.
	if (!compact) return screenful; // its parts stand in the panel's own columns
	return (
		<div ref={screen} className="chat-window">
			{screenful}
		</div>
	);
}

/**
 * Keeps everything but the running call, for when the call is detached from the question.
 */
const isNoCall = ({ part }: ChatAttachment) => part !== "live";

/** Also while typing. The same key makes a note in the rest of the panel, and in the menu: neither hears it. */
function useNewChatKey(begin: () => void): void {
	// The listener is registered once, yet this sees the `begin` of the latest render. A plain
	// closure would go on starting chats with the state of the first one.
	const onPress = useEffectEvent((event: KeyboardEvent) => {
		// With meta as the primary modifier Cmd+N begins a chat and Ctrl+N alone is let through;
		// otherwise Ctrl+N does it. Shift or Alt makes it a different shortcut, which is let
		// through as well. The modifier is looked up at each press.
		const isMeta = getCachedCapabilities().ui.primaryModifier === "meta";
		if (
			latinKey(event) !== "n" ||
			event.shiftKey ||
			event.altKey ||
			!(isMeta ? event.metaKey : event.ctrlKey)
		)
			return;
		event.preventDefault();
		event.stopPropagation();
		begin();
	});
	useEffect(() => {
		const press = (event: KeyboardEvent) => onPress(event);
		// True asks for the capture phase, where the window hears the key before the elements
		// inside it, so stopping it there keeps it from them. The removal needs the same true, or
		// the listener would stay.
		addEventListener("keydown", press, true);
		return () => removeEventListener("keydown", press, true);
	}, []);
}
