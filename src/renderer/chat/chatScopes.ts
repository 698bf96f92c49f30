import { createStore } from "zustand/vanilla";
import type { ChatScope } from "#types/chat.ts";

type Scopes = Record<number, ChatScope>;
/** What each stored chat is about, in all windows. The others, and all after a new start, are about all notes. */
export const chatScopes = createStore<Scopes>(() => ({}));

const windows = new BroadcastChannel("chat.scopes");
windows.addEventListener("message", ({ data }: MessageEvent<Scopes | null>) => {
	if (data) chatScopes.setState(data);
	else windows.postMessage(chatScopes.getState());
});
windows.postMessage(null); // a window that opens later asks what the others know

export function keepScope(conversationId: number, scope: ChatScope): void {
	const change = { [conversationId]: scope };
	chatScopes.setState(change);
	windows.postMessage(change);
}
