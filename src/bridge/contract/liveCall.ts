import { as, domain, event, optional, request, signal } from "#bridge/define.ts";
import type { ChatHandoff, ChatPopoutState, ConversationChange } from "#types/chat.ts";
import type { LiveCallCatchUp, LiveCallRefusal, LiveCallSnapshot, LiveCallUpdate } from "#types/liveCall.ts";
import type { Failure } from "#types/result.ts";

const readLiveCall = as<() => { success: true; snapshot: LiveCallSnapshot } | LiveCallRefusal>();
const done = as<() => { success: true }>();
/** `message` says why it was refused. */
interface Opened {
	success: boolean;
	message?: string;
}

export const liveCall = domain({
	liveCallGetSnapshot: optional(request("live-call-get-snapshot", readLiveCall)),
	/** The transcript is kept current only while at least one window watches. */
	liveCallWatch: optional(request("live-call-watch", readLiveCall)),
	liveCallUnwatch: optional(request("live-call-unwatch", done)),
	liveCallCatchUp: optional(
		request(
			"live-call-catch-up",
			as<() => ({ success: true } & LiveCallCatchUp) | LiveCallRefusal | Failure>(),
		),
	),
	liveCallOpenInChat: optional(
		request("live-call-open-in-chat", as<() => { success: boolean; reason?: "disabled" }>()),
	),
	liveCallOpenTranscriptionSettings: optional(request("live-call-open-transcription-settings", done)),
	onLiveCallUpdated: optional(event("live-call-updated", as<LiveCallUpdate>())),

	chatPopoutShow: optional(request("chat-popout-show", as<() => Opened>())),
	chatPopoutToggle: optional(request("chat-popout-toggle", as<() => Opened>())),
	chatPopoutGetState: optional(request("chat-popout-get-state", as<() => ChatPopoutState>())),
	chatPopoutSetPinned: optional(
		request("chat-popout-set-pinned", as<(pinned: boolean) => { pinned: boolean }>()),
	),
	chatPopoutBack: optional(
		request("chat-popout-back", as<(handoff?: ChatHandoff | null) => { success: true }>()),
	),
	chatPopoutOpenConversation: optional(
		request("chat-popout-open-conversation", as<(handoff: ChatHandoff) => Opened>()),
	),
	/** Taking a hand-off empties its slot. */
	chatPopoutConsumeHandoff: optional(request("chat-popout-consume-handoff", as<() => ChatHandoff | null>())),
	chatPopoutConsumeLiveOpen: optional(request("chat-popout-consume-live-open", as<() => boolean>())),
	chatPopoutReportConversation: optional(
		request("chat-popout-report-conversation", as<(conversationId: number | null) => { success: true }>()),
	),
	chatPopoutRequestBack: optional(request("chat-popout-request-back", done)),
	chatPanelConsumeHandoff: optional(request("chat-panel-consume-handoff", as<() => ChatHandoff | null>())),
	onChatPopoutHandoffPending: optional(signal("chat-popout-handoff-pending")),
	onChatPopoutLiveOpenPending: optional(signal("chat-popout-live-open-pending")),
	onChatPopoutHandBack: optional(signal("chat-popout-hand-back")),
	onChatPanelHandoffPending: optional(signal("chat-panel-handoff-pending")),
	onChatPopoutState: optional(event("chat-popout-state", as<ChatPopoutState>())),
	/** Every window hears of it but the one that made the change. */
	onAgentConversationChanged: optional(event("agent-conversation-changed", as<ConversationChange>())),
});
