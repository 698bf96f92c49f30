/*
 * Tests the chat store through its public methods, with raw queries used where a test needs exact
 * times. A helper opens a store with a known order of chats; the tests then add messages, archive,
 * delete and search, and compare ids and order. They hold the store to listing by last change, to
 * keeping deleted chats out of lists and to matching words across a title and its messages.
 */
import { expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";

/** Conversations of one note, the first one changed last. */
function openChats(count: number) {
	const opened = openTestStore();
	for (let id = 1; id <= count; id++) {
		opened.store.createAgentConversation(`Chat ${id}`, 7);
		// Sets falling dates: chat 1 gets 2026-01-08, chat 2 gets 2026-01-07. Subtracting from 9
		// keeps the day a single digit above zero for up to eight chats.
		opened.query("UPDATE agent_conversations SET updated_at = ? WHERE id = ?", `2026-01-0${9 - id}`, id);
	}
	return opened;
}

test("a message moves its conversation to the top, archiving doesn't", () => {
	const { store } = openChats(3);
	expect(store.addAgentMessage(3, "user", "Hello", { stopped: true })).toMatchObject({
		metadata: '{"stopped":true}',
	});
	// The second message follows at once, perhaps with the same time as the first, so the preview
	// needs the higher id to tell which is last.
	store.addAgentMessage(3, "assistant", "Hi");
	store.archiveAgentConversation(2);
	expect(store.getAgentConversationsWithPreview()).toMatchObject([
		{ id: 3, message_count: 2, last_message: "Hi", last_message_role: "assistant" },
		{ id: 1, message_count: 0, last_message: null },
	]);
	expect(store.getAgentConversationsWithPreview(50, 0, true)).toMatchObject([{ id: 2 }]);
	expect(store.getAgentConversationsWithPreview(1, 1)).toMatchObject([{ id: 1 }]);
	// The list without previews still holds the archived chat 2, at its old place by date.
	expect(store.getAgentConversations().map(({ id }) => id)).toEqual([3, 1, 2]);
	expect(() => store.addAgentMessage(3, "robot" as never, "Hi")).toThrow("CHECK");
});

test("an answer that ends after its chat was deleted goes, too", () => {
	const { store } = openChats(1);
	store.deleteAgentConversation(1);
	// The caller gets its message back although the store wipes it in the same call.
	expect(store.addAgentMessage(1, "assistant", "Late")).toMatchObject({ content: "Late" });
	expect(store.getAgentMessages(1)).toEqual([]);
});

test("a deleted conversation leaves every list, with its messages kept", () => {
	const { store } = openChats(1);
	store.addAgentMessage(1, "user", "Hello");
	expect(store.deleteAgentConversation(1)).toEqual({ success: true });
	// No row has id 99, so nothing changes and the answer is false.
	expect(store.deleteAgentConversation(99)).toEqual({ success: false });
	const lists = [
		store.getAgentConversations(),
		store.getConversationsForNote(7),
		store.searchAgentConversations("hello"),
	];
	// The four lookups must all skip the deleted chat, while reading it by id still gives its
	// messages.
	expect([...lists, store.getChatContextForNote(7)]).toEqual([[], [], [], []]);
	expect(store.getAgentConversation(1)).toMatchObject({
		sync_status: "pending",
		messages: [{ content: "Hello" }],
	});
});

test("found by title or any message, with wildcards taken as they are", () => {
	const { store } = openChats(3);
	for (const text of ["100% sure", "Yes, 100%", "ok"]) store.addAgentMessage(1, "user", text);
	store.addAgentMessage(2, "user", "1000");
	// As a wildcard pattern "100%" would also match the "1000" of chat 2. Only chat 1 has the text
	// itself, and the count covers all its messages, not just the matching ones.
	expect(store.searchAgentConversations("100%")).toMatchObject([{ id: 1, message_count: 3 }]);
	expect(store.searchAgentConversations("chat")).toHaveLength(3);
	// Each word has a different source: "Yes, 100%", the title "Chat 1" and "100% sure".
	expect(store.searchAgentConversations("yes chat SURE")).toMatchObject([{ id: 1 }]);
	// "yes" is in chat 1 and "1000" in chat 2, and words from two chats don't add up to a match.
	expect(store.searchAgentConversations("yes 1000")).toEqual([]);
	// Covers folding of case, accents, ß to ss and Arabic vowel marks, along with a character that
	// takes two UTF-16 units.
	store.createAgentConversation("Когда отчёт для Café Weiß, 𠮷田, مُهِمّ?");
	expect(store.searchAgentConversations("когда отчет cafe WEISS 𠮷田 مهم")).toHaveLength(1);
});

test("whoever types a title finds that chat, however many newer ones have its words", () => {
	const { store, query } = openChats(3);
	store.updateAgentConversationTitle(1, "Chairs for the office");
	query("UPDATE agent_conversations SET updated_at = '2020-01-01' WHERE id = 1");
	for (const id of [2, 3]) store.addAgentMessage(id, "user", "Which chairs for which office?");
	// With room for one result, the old chat 1 must win through its title over two newer chats
	// that have both words in a message. Word order and the full stop don't matter.
	expect(store.searchAgentConversations("office chairs.", 1)).toMatchObject([{ id: 1 }]);
});

test("a brew reads how the latest three chats of its note began", () => {
	const { store, query } = openChats(4);
	for (let id = 1; id <= 4; id++) store.addAgentMessage(id, "user", `${id}`);
	// Makes chat 4 the latest, so chats 4, 3 and 2 are chosen and chat 1 drops out.
	query("UPDATE agent_conversations SET updated_at = id");
	// Turns the message times round: message 4 gets 6, message 3 gets 7, message 2 gets 8. Oldest
	// first with a limit of 2 is therefore "4", "3".
	query("UPDATE agent_messages SET created_at = 10 - id");
	expect(store.getChatContextForNote(7, 2).map(({ content }) => content)).toEqual(["4", "3"]);
	expect(store.getChatContextForNote(7)).toHaveLength(3);
});
