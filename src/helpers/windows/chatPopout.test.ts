/*
 * Checks the chat pop-out through the window manager, with fake windows, one display of 1920 by
 * 1080 and a state file in a temporary folder. The tests follow where the window opens, when its
 * place is saved, and how a conversation or a call is handed over: the manager keeps it until one
 * side consumes it, and a second consume finds nothing. Timers are fake, so delayed saving happens
 * only when a test advances the clock.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { display, type FakeWindow } from "#testing/fakeShell.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { ChatHandoff } from "#types/chat.ts";

const handoff: ChatHandoff = { conversationId: 4, scope: { kind: "all" }, attachments: [] };
let opened: ReturnType<typeof testWindowManager>;
let stateFile: string;
/**
 * Asked anew each time, because the manager may hold another window after one was closed.
 */
const popout = () => opened.manager.chatPopoutWindow as FakeWindow;
/**
 * Throws while nothing has been saved, which the test of moves relies on.
 */
const saved = () => JSON.parse(readFileSync(stateFile, "utf8"));

beforeEach(() => {
	vi.useFakeTimers();
	const dataPath = temporaryFolder();
	stateFile = join(dataPath, "chat-popout-window.json");
	opened = testWindowManager({ dataPath, displays: [display({ width: 1920, height: 1080 })] });
});
afterEach(() => void vi.useRealTimers());

test("the pop-out floats at the right until it is unpinned, and opens where the user left it", async () => {
	const { manager } = opened;
	expect(await manager.showChatPopout()).toBe(true);
	// The right edge is at 1476 + 420 = 1896, which leaves 24 to the edge of the display, the same
	// as at the top.
	expect(popout().bounds).toEqual({ x: 1476, y: 24, width: 420, height: 560 });
	expect(popout()).toMatchObject({ isAlwaysOnTop: true, isFocused: true });
	expect(manager.setChatPopoutPinned(false)).toBe(false);
	expect(popout().isAlwaysOnTop).toBe(false);
	// The fraction is rounded in the file, and the height that isn't given stays 560. Closing
	// saves without any advance of the clock.
	popout().setBounds({ x: 300.4, y: 200, width: 500 });
	popout().close();
	expect(saved()).toEqual({ x: 300, y: 200, width: 500, height: 560, pinned: false });

	await manager.showChatPopout();
	expect(popout().bounds).toEqual({ x: 300, y: 200, width: 500, height: 560 });
	expect(popout().isAlwaysOnTop).toBe(false);
});

test("moves are saved once they are over, also when the application quits before", async () => {
	await opened.manager.showChatPopout();
	// Each move starts the wait afresh: after the third step the first move is 900 ms old and
	// still nothing is written. The file appears between 300 and 400 ms after the last move, with
	// the last place.
	for (const x of [10, 20, 30]) {
		popout().setBounds({ x });
		popout().events.emit("moved");
		vi.advanceTimersByTime(300);
	}
	expect(() => saved()).toThrow("ENOENT");
	vi.advanceTimersByTime(100);
	expect(saved().x).toBe(30);
	popout().setBounds({ x: 40 });
	popout().events.emit("moved");
	// No time passes after this move, so the window's end itself has to write what is still
	// pending.
	popout().destroy();
	expect(saved().x).toBe(40);
});

test("a damaged state file gives the usual place", async () => {
	writeFileSync(stateFile, '{"x": 3');
	await opened.manager.showChatPopout();
	expect(popout().bounds.x).toBe(1476);
	expect(opened.manager.getChatPopoutState().pinned).toBe(true);
});

test("the chat hotkey hides a pop-out in front and raises one behind", async () => {
	const { manager } = opened;
	expect(await manager.toggleChatPopout()).toBe(true);
	// Still visible but no longer in front, so the next toggle raises it instead of hiding it. The
	// result says whether the pop-out is showing afterwards.
	popout().blur();
	expect(await manager.toggleChatPopout()).toBe(true);
	expect(popout().isFocused).toBe(true);
	expect(await manager.toggleChatPopout()).toBe(false);
	expect(popout().isVisible).toBe(false);
});

test("a pop-out whose display is gone comes to the one that is left when it is asked for", async () => {
	const { manager } = opened;
	await manager.showChatPopout();
	// Lies wholly to the right of the only display. It is moved just far enough to fit, 1920 - 420
	// = 1500, without the usual margin, and keeps its height on the screen.
	popout().setBounds({ x: 2500, y: 100 });
	await manager.showChatPopout();
	expect(popout().bounds).toMatchObject({ x: 1500, y: 100 });
});

test("a pop-out that a required update hides while it loads stays hidden", async () => {
	const { manager, shell } = opened;
	const finishLoads = shell.windows.holdLoads();
	// Not awaited yet: the load is held back, so the lock can fall between the request and the
	// moment the window would show.
	const showing = manager.openLiveCallInChatPopout();
	manager.setForceUpdateLock(true);
	finishLoads();
	expect(await showing).toBe(false);
	expect(popout().isVisible).toBe(false);
	expect(await manager.openConversationInChatPopout(handoff)).toBe(false);
	// Neither refused request may leave anything behind that a pop-out could pick up later.
	expect([manager.consumeChatPopoutHandoff(), manager.consumeChatPopoutLiveOpen()]).toEqual([null, false]);
});

test("a conversation moves to the pop-out and back, once each way", async () => {
	const { manager } = opened;
	await manager.createControlPanelWindow();
	manager.exitSplashWindowMode();
	const panel = manager.controlPanelWindow as FakeWindow;
	expect(await manager.openConversationInChatPopout(handoff)).toBe(true);
	expect(popout().page.sentOn("chat-popout-handoff-pending")).toHaveLength(1);
	expect([manager.consumeChatPopoutHandoff(), manager.consumeChatPopoutHandoff()]).toEqual([handoff, null]);
	// The id comes as text and is reported to the panel as a number.
	manager.setChatPopoutConversation("4");
	expect(panel.page.sentOn("chat-popout-state").at(-1)).toMatchObject({ visible: true, conversationId: 4 });

	await manager.chatPopoutBackToApp(handoff);
	expect(popout().isVisible).toBe(false);
	expect(panel.page.sentOn("chat-panel-handoff-pending")).toHaveLength(1);
	// Going back without a conversation must not wipe out the handoff that the panel hasn't
	// fetched yet.
	await manager.chatPopoutBackToApp(null);
	expect([manager.consumeChatPanelHandoff(), manager.consumeChatPanelHandoff()]).toEqual([handoff, null]);
	popout().close();
	const closed = { pinned: true, visible: false, conversationId: null };
	expect(panel.page.sentOn("chat-popout-state").at(-1)).toEqual(closed);
});

// Only whole numbers above zero count as ids, as text or as numbers; the rest read as no
// conversation.
test.each(["0", -3, 2.5, "word", null])("%s is no conversation", (id) => {
	opened.manager.setChatPopoutConversation(id);
	expect(opened.manager.getChatPopoutState().conversationId).toBeNull();
});

test("opened on a call, the pop-out makes room for the transcript", async () => {
	const { manager } = opened;
	expect(await manager.openLiveCallInChatPopout()).toBe(true);
	// Wider by 340 than usual, and it grows to the left: 1136 + 760 is again 1896.
	expect(popout().bounds).toEqual({ x: 1136, y: 24, width: 760, height: 560 });
	expect([manager.consumeChatPopoutLiveOpen(), manager.consumeChatPopoutLiveOpen()]).toEqual([true, false]);
});
