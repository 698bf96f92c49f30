// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { bridgeToStore } from "#testing/bridgeToStore.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import { startStreamingModels } from "#testing/streamingModels.ts";
import type { AgentStepEvent, AgentStreamChunk, ConversationChange } from "#types/chat.ts";
import type { Message } from "./chatMessage.ts";

// Vitest moves this above the imports. The real module is kept except for the one flag, which is
// switched on for the whole file.
vi.mock("#config/productFeatures.ts", async (load) => ({
	...(await load<object>()),
	CORVALEN_CLOUD_ROUTE_ENABLED: true,
}));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
const { store } = openTestStore();

/** The maker's cloud, which says what a test sends. */
let listener: (event: AgentStepEvent) => void = () => {};
/**
 * What the faked bridge has been told: the id of the latest step, the ids that were cancelled, and
 * the other arguments of the latest start.
 */
const stream = { id: "", cancelled: [] as string[], heard: [] as unknown[] };
/**
 * Events carry the id of the latest step, so a test has to wait until one has started before it
 * speaks.
 */
const say = (chunk: AgentStreamChunk) => listener({ streamId: stream.id, kind: "chunk", chunk });
const end = () => {
	say({ type: "done" });
	listener({ streamId: stream.id, kind: "end" });
};

/**
 * Reads from the store unless a test replaces the next call, which lets it make a single read slow
 * or failing.
 */
const read = vi.fn<(id: number) => Promise<unknown>>(async (id) => store.getAgentConversation(id));
let tellOfChange: (change: ConversationChange) => void = () => {};
const members = {
	...bridgeToStore(store),
	// Keeps the callback so that a test can play the part of another window.
	onAgentConversationChanged: (listen: typeof tellOfChange) => {
		tellOfChange = listen;
		return () => {};
	},
	getAgentConversation: read,
	// The model is offered no tools from here, yet a call still finds an answer with no results.
	// That is why a finished search_notes step stands beside answers for which the cloud sent only
	// text.
	notesAgentToolSchemas: async () => [],
	notesAgentCallTool: async () => ({ ok: true, data: { results: [] } }),
	onAgentStepEvent: (listen: typeof listener) => {
		listener = listen;
		return () => {};
	},
	// Writes into the shared object instead of replacing it, so that say and end see the new id.
	startAgentStep: (id: string, ...heard: unknown[]) => Object.assign(stream, { id, heard }),
	cancelAgentStep: (id: string) => void stream.cancelled.push(id),
	llamaServerStart: async () => ({ success: true, port: 8200, key: "" }),
	getLocalModelContextWindow: async () => ({ success: true, contextTokens: 32_768 }),
};
const { useSettingsStore } = await openTestWindow(members as never);
useSettingsStore.setState({
	isSignedIn: true,
	textAgentMode: "providers",
	textAgentProvider: "",
	textAgentCloudMode: "",
});
/**
 * These modules are loaded after the window and its settings are in place; static imports would
 * run first.
 */
const { useChatPersistence } = await import("./useChatPersistence.ts");
const { useNotesAgent } = await import("./useNotesAgent.ts");
const { useChatScreen } = await import("#renderer/chat/useChatScreen.ts");
const { ToastProvider } = await import("#renderer/ui/toasts/ToastProvider.tsx");

type Chat = ReturnType<typeof useChatPersistence> & { agent: ReturnType<typeof useNotesAgent> };
/**
 * Does nothing until a test has rendered something. A test may also call it itself: unmounting a
 * React root a second time has no effect.
 */
let unmount = () => {};
afterEach(() => unmount());
async function openChat() {
	const screen = {} as { chat: Chat };
	const Screen = () => {
		const chat = useChatPersistence();
		const { setMessages, saveAssistantMessage: onStreamComplete } = chat;
		// Replaced at each render, so state must be read through screen.chat after an act and not
		// from a copy made before it.
		screen.chat = {
			...chat,
			agent: useNotesAgent({ setMessages, scope: { kind: "all" }, onStreamComplete }),
		};
		return null;
	};
	const root = createRoot(document.createElement("div"));
	await act(async () => root.render(<Screen />));
	unmount = () => act(() => root.unmount());
	return screen;
}
const asked = (content: string): Message => ({ id: content, role: "user", content, isStreaming: false });
/**
 * Comes back as soon as the model's step has started, with the answer still open. sendToAI isn't
 * awaited because it ends only with the whole answer, which the test has yet to send.
 */
async function ask({ chat }: { chat: Chat }, question: string): Promise<number> {
	// Cleared first, so that the wait below can't be satisfied by the step of an earlier question.
	stream.id = "";
	const conversationId = (await act(() => chat.createConversation(question, null))) ?? 0;
	await act(async () => {
		chat.setMessages([asked(question)]);
		void chat.saveUserMessage(conversationId, question, []);
		void chat.agent.sendToAI({ conversationId, question, history: [asked(question)], attachments: [] });
		await vi.waitFor(() => expect(stream.id).not.toBe(""));
	});
	return conversationId;
}
/**
 * Metadata is stored as JSON text. A message without any gives null, as in ["Hello?", null].
 */
const stored = (id: number) =>
	store
		.getAgentConversation(id)
		?.messages.map(({ content, metadata }) => [content, JSON.parse(metadata ?? "null")]);

test("the cloud's answer streams, is stored, and is there again", async () => {
	const screen = await openChat();
	const id = await ask(screen, "Hello?");
	expect(screen.chat.agent.agentState).toBe("thinking");
	await act(async () => say({ type: "content", text: "a".repeat(60) }));
	expect(screen.chat.messages.at(-1)).toMatchObject({ content: "a".repeat(60), isStreaming: true });
	expect(screen.chat.agent.agentState).toBe("streaming");
	await act(async () => {
		say({ type: "content", text: "b".repeat(60) });
		end();
	});
	expect(screen.chat.agent.agentState).toBe("idle");
	const steps = [expect.objectContaining({ name: "search_notes", status: "completed" })];
	expect(stored(id)).toEqual([
		["Hello?", null],
		["a".repeat(60) + "b".repeat(60), { toolCalls: steps, grounding: "unverified" }],
	]);
	// The shown messages are compared with the same ones read back from the store, so a field lost
	// on the way in or out would show.
	const before = screen.chat.messages;
	await act(() => screen.chat.loadConversation(id));
	expect(screen.chat.messages).toMatchObject(before.map(({ role, content }) => ({ role, content })));
	expect(screen.chat.messages.at(-1)).toMatchObject({ toolCalls: steps, grounding: "unverified" });
});

test("an expired session is said in words", async () => {
	const screen = await openChat();
	await ask(screen, "Hello?");
	// The error's own text, "No", must not reach the user; the code decides what is said.
	await act(async () => listener({ streamId: stream.id, kind: "error", error: "No", code: "AUTH_EXPIRED" }));
	const answer = screen.chat.messages.at(-1)?.content;
	expect(answer).toBe("Error: your session expired. Sign in again, then retry.");
});

// Two ways out of a running answer. The first waits for cancelStream before it loads; the second
// leaves through the effect's cleanup, which cancels without waiting.
test.each([
	[
		"another conversation is opened",
		async ({ chat }: { chat: Chat }, other: number) => {
			await chat.agent.cancelStream();
			await chat.loadConversation(other);
		},
	],
	["the screen is left", async () => unmount()],
])("when %s, an answer is kept where it was asked", async (_case, leave) => {
	const screen = await openChat();
	const other = store.createAgentConversation("Other").id;
	const id = await ask(screen, "Hello?");
	await act(async () => say({ type: "content", text: "Half" }));
	await act(() => leave(screen, other));
	// The part that had arrived is stored and marked as stopped. It goes to the conversation of
	// the question, so the other one stays empty.
	expect(stored(id)?.at(-1)).toEqual(["Half", expect.objectContaining({ stopped: true })]);
	expect(stored(other)).toEqual([]);
	expect(stream.cancelled).toContain(stream.id);
});

test("a question whose chat is made while the screen is left gets an answer", async () => {
	const { chat } = await openChat();
	const conversationId = store.createAgentConversation("Late").id;
	// Leaving comes before the question here. The agent then begins the turn with a signal that is
	// already aborted, and still reports an answer to be stored.
	unmount();
	const question = { conversationId, question: "Late", history: [asked("Late")], attachments: [] };
	await chat.agent.sendToAI(question);
	expect(stored(conversationId)).toEqual([["Stopped.", expect.objectContaining({ stopped: true })]]);
});

test("what was opened last is open; what can't be read leaves the former one", async () => {
	const screen = await openChat();
	const [first = 0, second = 0] = ["First", "Second"].map((title) => {
		const { id } = store.createAgentConversation(title);
		store.addAgentMessage(id, "user", title);
		return id;
	});
	const load = (id: number) => act(() => screen.chat.loadConversation(id));
	const isOpen = (id: number | null, ...messages: string[]) => {
		expect([screen.chat.conversationId, screen.chat.isLoading]).toEqual([id, false]);
		expect(screen.chat.messages.map(({ content }) => content)).toEqual(messages);
	};
	let answerFirst = () => {};
	// Holds back the first read until answerFirst is called, so that the second conversation can
	// overtake it.
	read.mockImplementationOnce(
		(id) => new Promise((resolve) => (answerFirst = () => resolve(store.getAgentConversation(id)))),
	);
	// Started without waiting. This load takes count 1, the next one takes 2 and opening its
	// conversation makes it 3, so the first finds a different count when it resumes and changes
	// nothing.
	const slow = screen.chat.loadConversation(first);
	await load(second);
	answerFirst();
	expect((await act(() => slow)).outcome).toBe("outdated");
	isOpen(second, "Second");

	// A failed read leaves id and messages alone, whereas the unknown id 999 is an answer in
	// itself and opens an empty chat.
	read.mockRejectedValueOnce(new Error("Disk"));
	expect((await load(first)).outcome).toBe("failed");
	isOpen(second, "Second");
	expect((await load(999)).outcome).toBe("gone");
	isOpen(null);
});

test("what another window adds is shown, also when a question was asked and answered while it was read", async () => {
	const screen = {} as { chat: ReturnType<typeof useChatScreen> };
	const Screen = () => {
		screen.chat = useChatScreen({});
		return null;
	};
	const root = createRoot(document.createElement("div"));
	unmount = () => act(() => root.unmount());
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<Screen />
			</ToastProvider>,
		),
	);
	const { id } = store.createAgentConversation("Shared");
	await act(async () => screen.chat.open(id));
	store.addAgentMessage(id, "user", "From elsewhere");
	let answer = () => {};
	// The read that follows the other window's message hangs until answer is called, and takes
	// what the store holds at that moment.
	read.mockImplementationOnce(
		() => new Promise((resolve) => (answer = () => resolve(store.getAgentConversation(id)))),
	);
	await act(async () => tellOfChange({ conversationId: id, change: "message" }));
	stream.id = "";
	await act(async () => {
		// Storing a message in a conversation that is being read makes that read outdated, since
		// it might lack the message. The question and its answer both fall into this gap.
		void screen.chat.sendQuestion("Mine", null);
		await vi.waitFor(() => expect(stream.id).not.toBe(""));
		say({ type: "content", text: "Answer" });
		end();
	});
	expect(screen.chat.isBusy).toBe(false);
	await act(async () => answer());
	// Each message stands there once, in the order of the store: nothing is lost to the slow read
	// and nothing doubled by it.
	expect(screen.chat.messages.map(({ content }) => content)).toEqual(["From elsewhere", "Mine", "Answer"]);
});

test("a chat about a note calls it as it is called now", async () => {
	const { id: noteId } = store.saveNote("Garden", "").note;
	// The title differs from the stored one, so that only a name taken from the store can meet the
	// expectation.
	const initialScope = { kind: "note", noteId, title: "Kitchen" } as const;
	let shown = {};
	const Screen = () => {
		shown = useChatScreen({ initialScope }).scope;
		return null;
	};
	const root = createRoot(document.createElement("div"));
	await act(async () =>
		root.render(
			<ToastProvider isControlPanel recordError={() => {}}>
				<Screen />
			</ToastProvider>,
		),
	);
	unmount = () => act(() => root.unmount());
	await vi.waitFor(() => expect(shown).toEqual({ ...initialScope, title: "Garden" }));
});

test("what a model wants to change is no longer asked once another one of this computer is chosen", async () => {
	// The first model asks to create a note, which needs the user's consent. The other one never
	// finishes, so the turn is still running at the last check.
	const models = await startStreamingModels(({ body }) =>
		body.model === "qwen3-8b"
			? { calls: [{ name: "create_note", args: { title: "A", content: "" } }] }
			: { hangs: true },
	);
	models.takeRequestsOf(window);
	onTestFinished(() => models.close());
	const choose = (textAgentModel: string) =>
		useSettingsStore.setState({ textAgentMode: "local", textAgentProvider: "local", textAgentModel });
	choose("qwen3-8b");
	const screen = await openChat();
	const question = { conversationId: 1, question: "Save", history: [asked("Save")], attachments: [] };
	const isAsked = () => screen.chat.agent.pendingConfirm !== null;
	// The empty act lets React apply pending updates before each look at the state.
	const until = (isTrue: () => boolean) =>
		vi.waitFor(async () => {
			await act(async () => {});
			expect(isTrue()).toBe(true);
		});
	void screen.chat.agent.sendToAI(question);
	await until(isAsked);
	choose("large");
	// A second request shows that the turn went on with the newly chosen model.
	await until(() => models.asked.length === 2);
	// With the turn still open, it is the abort of the first model's step that has answered no and
	// taken the question away.
	expect(isAsked()).toBe(false);
});
