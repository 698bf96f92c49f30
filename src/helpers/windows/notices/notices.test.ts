/*
 * Drives the three kinds of notice through the window manager, with a fake shell and fake timers
 * in place of real windows and waiting. A test opens a notice, reports its page as ready through
 * the matching show method or lets time run instead, and then reads bounds, visibility and sent
 * messages from the fake windows. Loads can be held back, so that a dismissal or an early ready
 * report falls between the creation of a window and the end of its loading.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { display, type FakeWindow } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { MeetingNotificationData } from "#types/notices.ts";

const meeting = { detectionId: "a", title: "Stand-up" } as MeetingNotificationData;
let opened: ReturnType<typeof testWindowManager>;
const handleNotificationTimeout = vi.fn<() => void>();

// Fake timers come first, so that the timeouts which notices set run on them. The mock is shared
// by the whole file: without clearing it, calls from one test would count in the next.
beforeEach(() => {
	vi.useFakeTimers();
	vi.clearAllMocks();
	opened = testWindowManager({ displays: [display({ bar: 30 })] });
	// The meeting notice looks the engine up on the manager only when it expires, so it can be put
	// in place after the manager was built.
	opened.manager.meetingDetectionEngine = {
		handleNotificationTimeout,
		onConversationBegin() {},
		onRecordingEnd() {},
		setMeetingModeActive() {},
	};
});
afterEach(() => void vi.useRealTimers());
/**
 * Hidden windows are still in this list, destroyed ones are not: that is how the tests tell a
 * notice that is waiting for a last answer from one that is gone.
 */
const live = () => opened.shell.windows.all() as FakeWindow[];

test("a notice appears as soon as its page has drawn what it asked for", async () => {
	const { manager, shell } = opened;
	const finishLoads = shell.windows.holdLoads();
	const showing = manager.showUpdateNotification({ version: "2.0.0" });
	expect(manager.getPendingUpdateNotificationData()).toMatchObject({ version: "2.0.0", manualInstall: true });
	const notice = manager.updateNotificationWindow as FakeWindow;
	expect(notice.isVisible).toBe(false);
	manager.showUpdateNotificationWindow(); // before the rest of the page has loaded
	expect(notice).toMatchObject({ isVisible: true, isFocused: false, bounds: { x: 1032, y: 46 } });
	finishLoads();
	await showing;
	// The 5000 ms count from the end of loading, not from the moment the window appeared, so
	// `showing` has to be awaited before time moves on.
	vi.advanceTimersByTime(4999);
	expect(notice.isVisible).toBe(true);
	vi.advanceTimersByTime(1);
	expect(notice).toMatchObject({ isVisible: false, isDestroyed: false }); // a last click is still being answered
	vi.advanceTimersByTime(1000);
	expect(notice.isDestroyed).toBe(true);
	// The fallback after 3000 ms found the notice ready and sent nothing.
	expect(notice.page.sent).toEqual([]);
});

test("notices that are there at the same time stand below each other, as high as their texts", async () => {
	const { manager } = opened;
	await manager.showMeetingNotification(meeting);
	manager.showNotificationWindow(130);
	await manager.showUpdateNotification({ version: "2.0.0" });
	manager.showUpdateNotificationWindow(60);
	await manager.showRecordingNotice({});
	manager.showRecordingNoticeWindow();
	// Each top is the bottom of the notice above less the shared gap of 8: 46 + 130 - 8 = 168,
	// then 168 + 92 - 8 = 252. The update notice asked for 60 but keeps its 92, as a reported
	// height can only enlarge a window.
	expect(live().map(({ bounds }) => [bounds.y, bounds.height])).toEqual([
		[46, 130],
		[168, 92],
		[252, 132],
	]);
});

test("a notice whose display goes is on the one that is left", async () => {
	const { manager, shell } = opened;
	shell.screen.change(display({ x: 1440, id: 2 }), display({ width: 1024 }));
	await manager.showRecordingNotice({});
	manager.showRecordingNoticeWindow();
	shell.screen.change(display({ width: 800 }));
	expect(live()[0]?.bounds).toMatchObject({ x: 408, y: 16 });
});

test("a page that stays silent is handed its content and shown", async () => {
	await opened.manager.showMeetingNotification(meeting);
	// Nobody has called `showNotificationWindow`, so the fallback sends the data and makes the
	// notice ready itself.
	vi.advanceTimersByTime(3000);
	expect(live()[0]?.isVisible).toBe(true);
	expect(live()[0]?.page.sent).toEqual([["meeting-notification-data", meeting]]);
	expect(opened.complaints).toEqual(["Notification renderer did not signal ready, force-showing"]);
});

test.each([
	["linux", false],
	["darwin", true],
])("on %s, clicks pass through a meeting notice without the pointer: %s", async (platform, isPassing) => {
	const { manager } = testWindowManager({ platform });
	await manager.showMeetingNotification(meeting);
	// Elsewhere than on macOS this call changes nothing, so the window goes on taking clicks.
	manager.setNotificationInteractivity(false);
	expect(manager.notificationWindow).toMatchObject({ isClickThrough: isPassing });
});

test("a meeting notice that nobody answers is taken down, and detection hears of it", async () => {
	await opened.manager.showMeetingNotification(meeting);
	opened.manager.showNotificationWindow();
	vi.advanceTimersByTime(30_000);
	expect(live()[0]?.isVisible).toBe(false);
	// Detection is told at the end of this last second, just before the window is destroyed, not
	// when it is hidden.
	vi.advanceTimersByTime(1000);
	expect(live()).toEqual([]);
	expect(handleNotificationTimeout).toHaveBeenCalledOnce();
});

test("a notice dismissed while it was loading leaves nothing behind that touches the next one", async () => {
	const { manager, shell } = opened;
	const finishLoads = shell.windows.holdLoads();
	const first = manager.showMeetingNotification(meeting);
	manager.dismissMeetingNotification();
	// A countdown of 30 seconds that had started with the first notice would now have 10 left and
	// would end during the wait below.
	vi.advanceTimersByTime(20_000);
	const next = { ...meeting, detectionId: "b" };
	const second = manager.showMeetingNotification(next);
	finishLoads();
	await Promise.all([first, second]);
	// Both calls have returned, but the first found another window in its place and set no timers.
	// The second notice is one millisecond short of its own end.
	vi.advanceTimersByTime(29_999);
	expect(live()).toHaveLength(1);
	expect(manager.getPendingNotificationData()).toEqual(next);
	expect(handleNotificationTimeout).not.toHaveBeenCalled();
});

test("onboarding takes meeting notices down and lets none appear", async () => {
	const { manager } = opened;
	await manager.showMeetingNotification(meeting);
	manager.setOnboardingActive(true);
	// This returns before a window is created, so the list stays empty without any time passing.
	await manager.showMeetingNotification(meeting);
	expect(live()).toEqual([]);
	manager.setOnboardingActive(false);
	await manager.showMeetingNotification(meeting);
	expect(live()).toHaveLength(1);
});

test("after an offer was closed, only a downloaded or required update is announced", async () => {
	const { manager } = opened;
	// Closing with the default options counts as the user's refusal, so each call starts from what
	// the one before has left behind. The order of the expectations below therefore matters.
	const isAnnounced = async (forceUpdate: boolean, state: "available" | "downloaded") => {
		await manager.showUpdateNotification({ version: "2.0.0", forceUpdate }, state);
		const wasOpen = manager.updateNotificationWindow !== null;
		manager.dismissUpdateNotification();
		return wasOpen;
	};
	expect(await isAnnounced(false, "available")).toBe(true);
	expect(await isAnnounced(false, "available")).toBe(false);
	// A downloaded release lifts the refusal, but closing its notice sets it again: the next plain
	// offer is withheld.
	expect(await isAnnounced(false, "downloaded")).toBe(true);
	expect(await isAnnounced(false, "available")).toBe(false);
	expect(await isAnnounced(true, "available")).toBe(true);
});

test("a required update stays announced", async () => {
	await opened.manager.showUpdateNotification({ version: "2.0.0", forceUpdate: true });
	// An hour is far beyond the 5 seconds of an ordinary offer; a forced update gets no countdown
	// at all.
	vi.advanceTimersByTime(3_600_000);
	expect(live()).toHaveLength(1);
});

test.each([
	["with the way to the live transcript", true, 162],
	["without it", false, 132],
])("the recording notice %s", async (_case, liveCall, height) => {
	await opened.manager.showRecordingNotice({ liveCall });
	// The height is set when the window is created, so no ready report is needed; the row for the
	// transcript adds 30.
	expect(live()[0]?.bounds.height).toBe(height);
});

test("the recording notice leaves the text of a maximised note free, also of one that is opened later", async () => {
	const { manager } = opened;
	await manager.createControlPanelWindow();
	const panel = manager.controlPanelWindow as FakeWindow;
	panel.setBounds({ x: 0, y: 30, width: 1440, height: 870 });
	await manager.showRecordingNotice({});
	manager.showRecordingNoticeWindow();
	// The panel keeps all but its lowest 334 pixels free: 30 + 870 - 334 = 566, and less the gap
	// of 8 the notice starts at 558.
	expect(manager.recordingNoticeWindow?.bounds.y).toBe(558);

	panel.hide();
	await manager.showRecordingNotice({});
	manager.showRecordingNoticeWindow();
	// A hidden panel claims no room, so the new notice stays in its corner.
	expect(manager.recordingNoticeWindow?.bounds.y).toBe(46);
	panel.show();
	expect(manager.recordingNoticeWindow?.bounds.y).toBe(558);
});

test("a recording that stops while its notice is loading leaves no window", async () => {
	const { manager, shell } = opened;
	const finishLoads = shell.windows.holdLoads();
	const showing = manager.showRecordingNotice({});
	manager.dismissRecordingNotice();
	finishLoads();
	await showing;
	// Long enough for the fallback after 3000 ms, which would have shown the notice had it been
	// set.
	vi.advanceTimersByTime(10_000);
	expect(live()).toEqual([]);
});

test("the recording notice doesn't cover the menu in which the recording is stopped", async () => {
	const { manager } = opened;
	await manager.createMainWindow();
	await manager.showRecordingNotice({});
	manager.showRecordingNoticeWindow();
	// The menu is opened first and then closed; the notice is hidden meanwhile, not dismissed, so
	// it can come back.
	const isSeen = [true, false].map((isOpen) => {
		manager.setMainWindowFocusable(isOpen);
		return manager.recordingNoticeWindow?.isVisible;
	});
	expect(isSeen).toEqual([false, true]);
});

test("the recording notice makes way while the chat pop-out shows the call", async () => {
	const { manager } = opened;
	await manager.showRecordingNotice({ noteTitle: "Call" });
	manager.showRecordingNoticeWindow();
	const notice = manager.recordingNoticeWindow as FakeWindow;
	await manager.createControlPanelWindow();
	// The control panel watches the call too, but a report from any page other than the pop-out's
	// is ignored.
	manager.noteLiveCallWatcher(manager.controlPanelWindow?.page.id ?? 0, true);
	await manager.showChatPopout();
	expect(notice.isVisible).toBe(true);
	const popout = manager.chatPopoutWindow as FakeWindow;
	manager.noteLiveCallWatcher(popout.page.id, true);
	expect(notice.isVisible).toBe(false);
	manager.hideChatPopout();
	expect(notice.isVisible).toBe(true);
	// The pop-out's report outlives its hiding: showing it again hides the notice without a new
	// one.
	await manager.showChatPopout();
	expect(notice.isVisible).toBe(false);
	popout.close();
	expect(notice.isVisible).toBe(true);
	// Hiding has left the data in place; only a dismissal clears it.
	expect(manager.getPendingRecordingNoticeData()?.noteTitle).toBe("Call");
});
