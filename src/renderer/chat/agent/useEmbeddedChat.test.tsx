// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test } from "vitest";
import { bridgeToStore } from "#testing/bridgeToStore.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";

// Tells React that updates run inside act; without it React warns about each act call.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const { store } = openTestStore();
await openTestWindow({
	...bridgeToStore(store),
	getConversationsForNote: async (id: number) => store.getConversationsForNote(id),
} as never);
await import("#renderer/app/i18n.ts");
/**
 * Loaded only now because a static import would be evaluated before the test window exists.
 */
const { useEmbeddedChat } = await import("./useEmbeddedChat.ts");

let root: Root;
afterEach(() => act(() => root.unmount()));

test("each note has its own chats, and its latest one is open", async () => {
	const [plan, other] = ["Plan", "Other"].map((title) => {
		const saved = store.saveNote(title, "Text");
		return saved.success ? saved.note.id : 0;
	});
	// Each render puts a new object here, so shown.chat has to be read again after an act; a value
	// taken out earlier stays as it was.
	const shown = {} as { chat: ReturnType<typeof useEmbeddedChat> };
	const Screen = ({ noteId }: { noteId: number | null }) => {
		shown.chat = useEmbeddedChat({ noteId, noteTitle: "Plan" });
		return null;
	};
	root = createRoot(document.createElement("div"));
	const open = (noteId: number | null = null) => act(async () => root.render(<Screen noteId={noteId} />));
	await open(plan);
	expect([shown.chat.noteConversations, shown.chat.activeConversationId]).toEqual([[], null]);

	await act(() => shown.chat.sendMessage("Which day?")); // no model is chosen, which is the answer
	const { activeConversationId: id, noteConversations } = shown.chat;
	expect(noteConversations).toMatchObject([{ id, title: "Note: Plan" }]);
	const said = () => shown.chat.messages.map(({ role }) => role);
	expect(said()).toEqual(["user", "assistant"]);
	expect(store.getAgentConversation(id ?? 0)).toMatchObject({ note_id: plan, messages: [{}, {}] });

	// The second note has no conversations, so the reset at the change of note is all that
	// happens. Coming back to the first one loads its messages from the store again.
	await open(other);
	expect([shown.chat.noteConversations, said()]).toEqual([[], []]);
	await open(plan);
	expect([shown.chat.activeConversationId, said()]).toEqual([id, ["user", "assistant"]]);
	// A new chat only closes the conversation; what was said in it stays stored.
	await act(async () => shown.chat.startNewChat());
	expect([shown.chat.activeConversationId, said()]).toEqual([null, []]);
	// Without a note the list is empty and the bridge isn't asked.
	await open();
	expect(shown.chat.noteConversations).toEqual([]);
});
