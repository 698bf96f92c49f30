import { useMemo } from "react";
import { ChatView } from "./ChatView.tsx";
import { forgetChatRequest, useChatRequestStore } from "./chatRequest.ts";

/** The control panel's chat: it begins with what was last asked of it. */
export default function PanelChat() {
	const { scope, handoff, nonce } = useChatRequestStore();
	const handed = useMemo(() => handoff && { ...handoff, nonce }, [handoff, nonce]);
	return <ChatView initialScope={scope} handoff={handed} onNewChat={forgetChatRequest} />;
}
