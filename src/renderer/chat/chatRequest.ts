import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { panel } from "#renderer/windows/panelStore.ts";
import type { ChatHandoff, ChatScope } from "#types/chat.ts";

interface ChatRequest {
	/** What the control panel's chat was last asked to be about, or to go on with: the later of both. */
	scope: ChatScope | null;
	handoff: ChatHandoff | null;
	/** Counts the requests. */
	nonce: number;
}
const store = createStore<ChatRequest>(() => ({ scope: null, handoff: null, nonce: 0 }));
const ask = (wanted: Partial<ChatRequest>) => {
	store.setState(({ nonce }) => ({ scope: null, handoff: null, ...wanted, nonce: nonce + 1 }));
	panel.show("chat");
};

export const useChatRequestStore = (): ChatRequest => useStore(store);
export const askAboutNote = (noteId: number, title: string): void =>
	ask({ scope: { kind: "note", noteId, title } });
/** The chat doesn't come back to it the next time that it is shown. */
export const forgetChatRequest = (): void => store.setState({ scope: null, handoff: null });
export const takeOverChat = (handoff: ChatHandoff): void => ask({ handoff });
