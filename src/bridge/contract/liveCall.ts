/*
 * Declares how windows follow a live call and pass a chat between the panel and its popout. A
 * watching window starts from a snapshot and then hears updates. Chats move in two steps: a signal
 * without content says that something is pending, and the window that hears it collects it with
 * the matching consume request.
 */
import { as, domain, EXPECTED_NOW, event, request, signal } from "#bridge/define.ts";
import type { ChatHandoff, ChatPopoutState, ConversationChange } from "#types/chat.ts";
import type { LiveCallCatchUp, LiveCallRefusal, LiveCallSnapshot, LiveCallUpdate } from "#types/liveCall.ts";
import type { Failure } from "#types/result.ts";

/**
 * Shared by the plain request and by watching, so a window that begins to watch gets its starting
 * state in the same answer. It may be a refusal instead, without a snapshot.
 */
const readLiveCall = as<() => { success: true; snapshot: LiveCallSnapshot } | LiveCallRefusal>();
/**
 * For requests that have nothing to report and no refusal in their type.
 */
const done = as<() => { success: true }>();
/** `message` says why it was refused. */
interface Opened {
	/**
	 * A plain boolean, not a union of two shapes, so testing it doesn't make `message` certain to
	 * the compiler.
	 */
	success: boolean;
	message?: string;
}

/**
 * Consuming answers null, or false for the live call, when nothing waits, so a window may ask
 * without having heard a signal. Panel and popout have separate requests for this.
 */
export const liveCall = domain({
	liveCallGetSnapshot: request("live-call-get-snapshot", readLiveCall),
	/** The transcript is kept current only while at least one window watches. */
	liveCallWatch: request("live-call-watch", readLiveCall),
	liveCallUnwatch: request("live-call-unwatch", done),
	liveCallCatchUp: request(
		"live-call-catch-up",
		as<() => ({ success: true } & LiveCallCatchUp) | LiveCallRefusal | Failure>(),
	),
	liveCallOpenInChat: request(
		"live-call-open-in-chat",
		as<() => { success: boolean; reason?: "disabled" }>(),
	),
	liveCallOpenTranscriptionSettings: request("live-call-open-transcription-settings", done),
	onLiveCallUpdated: event("live-call-updated", as<LiveCallUpdate>()),

	chatPopoutShow: request("chat-popout-show", as<() => Opened>()),
	chatPopoutToggle: request("chat-popout-toggle", as<() => Opened>()),
	chatPopoutGetState: request("chat-popout-get-state", as<() => ChatPopoutState>()),
	chatPopoutSetPinned: request("chat-popout-set-pinned", as<(pinned: boolean) => { pinned: boolean }>()),
	chatPopoutBack: request("chat-popout-back", as<(handoff?: ChatHandoff | null) => { success: true }>()),
	chatPopoutOpenConversation: request(
		"chat-popout-open-conversation",
		as<(handoff: ChatHandoff) => Opened>(),
	),
	/** Taking a hand-off empties its slot. */
	chatPopoutConsumeHandoff: request("chat-popout-consume-handoff", as<() => ChatHandoff | null>()),
	chatPopoutConsumeLiveOpen: request("chat-popout-consume-live-open", as<() => boolean>()),
	chatPopoutReportConversation: request(
		"chat-popout-report-conversation",
		as<(conversationId: number | null) => { success: true }>(),
	),
	chatPopoutRequestBack: request("chat-popout-request-back", done),
	chatPanelConsumeHandoff: request("chat-panel-consume-handoff", as<() => ChatHandoff | null>()),
	onChatPopoutHandoffPending: signal("chat-popout-handoff-pending"),
	onChatPopoutLiveOpenPending: signal("chat-popout-live-open-pending"),
	onChatPopoutHandBack: signal("chat-popout-hand-back"),
	onChatPanelHandoffPending: signal("chat-panel-handoff-pending", EXPECTED_NOW),
	onChatPopoutState: event("chat-popout-state", as<ChatPopoutState>(), EXPECTED_NOW),
	/** Every window hears of it but the one that made the change. */
	onAgentConversationChanged: event("agent-conversation-changed", as<ConversationChange>()),
});
