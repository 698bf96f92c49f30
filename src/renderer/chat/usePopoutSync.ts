import { useEffect, useEffectEvent, useState } from "react";
import { bridge } from "#renderer/app/bridge.ts";
import { logger } from "#renderer/app/logger.ts";
import type { ChatPopoutState } from "#types/chat.ts";
import { isConversationInVisiblePopout } from "#utils/chat/chatScope.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Whether the chat's own window shows this conversation. */
export function useIsOpenElsewhere(conversationId: number | null): boolean {
	const [popout, setPopout] = useState<ChatPopoutState | null>(null);
	useEffect(() => {
		const stop = bridge.onChatPopoutState(setPopout);
		bridge.chatPopoutGetState().then(
			(state) => setPopout((newer) => newer ?? state),
			() => {}, // the next change tells
		);
		return stop;
	}, []);
	return isConversationInVisiblePopout(popout, conversationId);
}

/** The chat's own window says what it shows, and gives it back when it is asked to. */
export function usePopoutReports(
	isPopout: boolean,
	conversationId: number | null,
	giveBack: () => void,
): void {
	useEffect(() => {
		if (isPopout)
			inBackground(logger, "Reporting the open chat", bridge.chatPopoutReportConversation(conversationId));
	}, [isPopout, conversationId]);
	const onHandBack = useEffectEvent(giveBack);
	useEffect(() => (isPopout ? bridge.onChatPopoutHandBack(() => onHandBack()) : undefined), [isPopout]);
}
