/*
 * Runs the chat pop-out window: makes it when it is first asked for, remembers its place and pin
 * in a JSON file, and passes conversations between it and the control panel. A conversation is
 * first put into a pending slot, then the receiving window is opened, and only then is its page
 * told to take it. The pin, the conversation id and the save timer are shared by all functions in
 * the closure, so window events and calls from outside act on the same state.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { ChatHandoff, ChatPopoutState } from "#types/chat.ts";
import type { ShellWindow } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import {
	resolvePopoutBounds,
	type SavedPopoutState,
	toStoredPopoutState,
	widenForLiveCall,
} from "#utils/windows/chatPopoutBounds.ts";
import type { ControlPanel } from "./controlPanel.ts";
import { bringIntoReach } from "./keepOnScreen.ts";
import type { RecordingNotice } from "./notices/recordingNotice.ts";
import type { Pages } from "./pages.ts";
import { pending } from "./pending.ts";
import { sendEvent } from "./sendEvent.ts";
import { KeptWindow } from "./small/keptWindow.ts";
import { CHAT_POPOUT_SIZE } from "./windowConfig.ts";
import type { WindowsContext } from "./windowsContext.ts";

/**
 * Moving and resizing can fire many events in a row; the file is written once none has come for
 * this long.
 */
const SAVE_DELAY_MS = 400;

export type ChatPopout = ReturnType<typeof chatPopout>;

/** The chat beside another program. Conversations that move between it and the control panel wait here for their window. */
export const chatPopout = (
	ctx: WindowsContext,
	pages: Pages,
	panel: Pick<ControlPanel, "createControlPanelWindow" | "sendToControlPanel">,
	notice: Pick<RecordingNotice, "applyRecordingNoticeVisibility">,
) => {
	const { shell, config, platform, log } = ctx;
	const popout = new KeptWindow(ctx, pages, "chatPopoutWindow");
	// Holds until a window is made: create then sets it from the saved file.
	let isPinned = true;
	let saveTimer: NodeJS.Timeout | undefined;
	let conversationId: number | null = null;
	const popoutHandoff = pending<ChatHandoff | null>(null);
	const panelHandoff = pending<ChatHandoff | null>(null);
	const liveOpen = pending(false);

	const stateFile = () => join(shell.app.dataPath, "chat-popout-window.json");
	// The cast checks nothing: JSON that parses but has another shape goes on to create as it is.
	const readState = (): SavedPopoutState => {
		try {
			return JSON.parse(readFileSync(stateFile(), "utf8")) as SavedPopoutState;
		} catch {
			return null; // never opened, or damaged: both get the usual place
		}
	};
	// Dropping the timer first means a delayed save can't write a second time, and an unset timer
	// tells the closed handler that nothing is owed. A failed write is only logged, so the window
	// keeps working.
	const saveState = (window: ShellWindow) => {
		clearTimeout(saveTimer);
		saveTimer = undefined;
		try {
			replaceFile(stateFile(), JSON.stringify(toStoredPopoutState(window.bounds, isPinned)));
		} catch (error) {
			log.warn("Could not save the Chat pop-out position", errorMessage(error), "chat");
		}
	};
	// The bounds are read when the timer fires, not when it is set, so the file gets the place
	// where the window came to rest.
	const saveSoon = (window: ShellWindow) => {
		clearTimeout(saveTimer);
		saveTimer = setTimeout(saveState, SAVE_DELAY_MS, window);
	};

	const getChatPopoutState = (): ChatPopoutState => ({
		pinned: isPinned,
		visible: popout.live?.isVisible ?? false,
		conversationId,
	});
	// Goes out on show, hide and closed, since the control panel mirrors this state and the
	// recording notice is worked out again from it.
	const visibilityChanged = () => {
		panel.sendToControlPanel("chat-popout-state", getChatPopoutState());
		notice.applyRecordingNoticeVisibility();
	};

	const applyPin = (window: ShellWindow) => {
		if (isPinned) return config.setupAlwaysOnTop(window);
		window.setAlwaysOnTop(false);
		if (platform === "darwin") window.setAllWorkspaces(false);
	};

	const create = (): ShellWindow => {
		const saved = readState();
		// Only a stored false unpins: no file, a damaged one or a missing field all give a pinned
		// window.
		isPinned = saved?.pinned !== false;
		// Puts the primary display first, as true counts as 1 and the subtraction is reversed;
		// toSorted leaves the screen's own list alone.
		const displays = shell.screen.displays().toSorted((one, other) => +other.isPrimary - +one.isPrimary);
		const areas = displays.map(({ workArea }) => workArea);
		const bounds = resolvePopoutBounds(saved, areas, CHAT_POPOUT_SIZE);
		const window = shell.windows.create({ ...config.CHAT_POPOUT_WINDOW_CONFIG, ...bounds });
		const setTitle = () => window.setTitle(i18nMain.t("window.chatPopoutTitle"));
		setTitle();
		// The text is looked up again at each load, so it follows the language in use by then.
		window.page.on("loaded", setTitle);
		window.once("ready-to-show", () => applyPin(window));
		window.on("show", () => {
			applyPin(window);
			visibilityChanged();
		});
		window.on("hide", visibilityChanged);
		window.on("moved", () => saveSoon(window));
		window.on("resized", () => saveSoon(window));
		window.on("close", () => saveState(window));
		window.on("closed", () => {
			if (saveTimer) saveState(window); // closed without being asked, as when the application quits
			// Cleared before the state is sent, or the control panel would be told that a closed
			// pop-out still shows a conversation.
			conversationId = null;
			visibilityChanged();
		});
		return window;
	};

	// Never rejects because the window couldn't be made: that is logged and becomes false, which
	// callers use to take back what they had put in a slot.
	const showChatPopout = async (): Promise<boolean> => {
		if (ctx.isForceUpdateLocked()) return false;
		const window = await popout.ensure({ "chat-popout": "true" }, create).catch((error: unknown) => {
			log.error("The chat pop-out can't be opened", errorMessage(error), "chat");
			return null;
		});
		if (!window) return false;
		if (window.isMinimized) window.restore();
		bringIntoReach(window, shell.screen);
		window.show();
		// Also covers a window that was visible already, for which no show event need come.
		applyPin(window);
		window.focus();
		return true;
	};
	const hideChatPopout = () => {
		if (popout.live) saveState(popout.live);
		popout.hide();
	};

	return {
		showChatPopout,
		hideChatPopout,
		// A pop-out that is visible but lacks the focus is brought forward, not hidden. The result
		// is true only if the pop-out has been shown.
		async toggleChatPopout(): Promise<boolean> {
			if (!popout.live?.isVisible || !popout.live.isFocused) return showChatPopout();
			hideChatPopout();
			return false;
		},
		getChatPopoutState,
		setChatPopoutPinned(pinned: boolean): boolean {
			// Anything but a real true unpins, even a truthy value such as 1.
			isPinned = pinned === true;
			if (popout.live) {
				applyPin(popout.live);
				saveState(popout.live);
			}
			return isPinned;
		},
		/** What the pop-out says it shows; null for a new chat. */
		setChatPopoutConversation(id: unknown): void {
			// Number(null) is 0, so the test for a positive value turns it into null; "12" becomes
			// 12, while "abc" and 1.5 become null.
			const number = Number(id);
			conversationId = Number.isInteger(number) && number > 0 ? number : null;
			panel.sendToControlPanel("chat-popout-state", getChatPopoutState());
		},

		async openConversationInChatPopout(handoff: ChatHandoff | null): Promise<boolean> {
			// Put before the window opens, because a page that is just starting may ask for it
			// before the event below is sent.
			popoutHandoff.put(handoff ?? null);
			const isShown = await showChatPopout();
			if (isShown) sendEvent(popout.live?.page, "chat-popout-handoff-pending");
			else popoutHandoff.put(null); // it stays where it was
			return isShown;
		},
		consumeChatPopoutHandoff: popoutHandoff.take,
		/** The pop-out holds the live state of the chat, so it hands it back itself. */
		requestChatPopoutHandBack(): void {
			sendEvent(popout.live?.page, "chat-popout-hand-back");
		},
		// Without a handoff the control panel is merely opened, and whatever waits in its slot is
		// left untouched.
		async chatPopoutBackToApp(handoff: ChatHandoff | null): Promise<void> {
			hideChatPopout();
			if (handoff) panelHandoff.put(handoff);
			await panel.createControlPanelWindow();
			if (handoff) panel.sendToControlPanel("chat-panel-handoff-pending");
		},
		consumeChatPanelHandoff: panelHandoff.take,

		async openLiveCallInChatPopout(): Promise<boolean> {
			liveOpen.put(true);
			const isShown = await showChatPopout();
			// Read again after the wait, since the window may have gone in the meantime; the
			// request is then withdrawn, so a later pop-out doesn't start with it.
			const window = popout.live;
			if (!isShown || !window) {
				liveOpen.put(false);
				return false;
			}
			const wider = widenForLiveCall(window.bounds, shell.screen.matching(window.bounds).workArea);
			if (wider) window.setBounds(wider, { animate: true });
			sendEvent(window.page, "chat-popout-live-open-pending");
			return true;
		},
		consumeChatPopoutLiveOpen: liveOpen.take,
	};
};
