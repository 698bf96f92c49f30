import type { liveCall } from "#bridge/contract/liveCall.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { CHAT_POPOUT_ENABLED, LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";

const done = { success: true } as const;
const NOT_ENABLED = { success: false, message: "The Chat pop-out is not enabled" };

/** The chat pop-out, and the way to it from a running call. */
export const chatPopoutHandlers = (
	{ windowManager }: { windowManager: WindowManager },
	isPopoutEnabled = CHAT_POPOUT_ENABLED,
	isLiveCallEnabled = LIVE_CALL_CHAT_ENABLED,
) =>
	({
		chatPopoutShow: async () =>
			isPopoutEnabled ? { success: await windowManager.showChatPopout() } : NOT_ENABLED,
		chatPopoutToggle: async () => {
			if (!isPopoutEnabled) return NOT_ENABLED;
			await windowManager.toggleChatPopout();
			return done;
		},
		chatPopoutOpenConversation: async (handoff) =>
			isPopoutEnabled ? { success: await windowManager.openConversationInChatPopout(handoff) } : NOT_ENABLED,

		chatPopoutGetState: () => windowManager.getChatPopoutState(),
		chatPopoutSetPinned: (pinned) => ({ pinned: windowManager.setChatPopoutPinned(pinned) }),
		chatPopoutConsumeHandoff: () => windowManager.consumeChatPopoutHandoff(),
		chatPopoutConsumeLiveOpen: () => windowManager.consumeChatPopoutLiveOpen() && isLiveCallEnabled,
		chatPopoutReportConversation: (conversationId) => {
			windowManager.setChatPopoutConversation(conversationId);
			return done;
		},
		chatPopoutRequestBack: () => {
			windowManager.requestChatPopoutHandBack();
			return done;
		},
		chatPopoutBack: async (handoff) => {
			await windowManager.chatPopoutBackToApp(handoff ?? null);
			return done;
		},
		chatPanelConsumeHandoff: () => windowManager.consumeChatPanelHandoff(),

		liveCallOpenInChat: async () =>
			isPopoutEnabled && isLiveCallEnabled
				? { success: await windowManager.openLiveCallInChatPopout() }
				: { success: false, reason: "disabled" },
		liveCallOpenTranscriptionSettings: async () => {
			await windowManager.openTranscriptionSettings();
			return done;
		},
	}) satisfies Partial<HandlersOf<typeof liveCall>>;
