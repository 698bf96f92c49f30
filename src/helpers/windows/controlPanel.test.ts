/*
 * Tests the control panel through a window manager that runs on a fake shell, from splash to full
 * size, through crashes, closing, queued requests and meeting mode. Time is faked as well, so the
 * splash limit, the crash pause and the expiry of requests are reached by moving the clock. Most
 * tests begin with openPanel, which leaves the panel in its splash; those about the grown window
 * call exitSplashWindowMode first.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { display, type FakeWindow } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { MeetingNoteNavigation } from "#types/meetings.ts";
import type { ShellPage } from "#types/shell.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Resolves when the page has loaded, with the splash still on and its 15 s limit running.
 */
async function openPanel(options?: Parameters<typeof testWindowManager>[0]) {
	const opened = testWindowManager(options);
	await opened.manager.createControlPanelWindow();
	const panel = opened.manager.controlPanelWindow as FakeWindow;
	return { ...opened, panel };
}

test("the panel begins as small as its splash and grows once, when the splash is over", async () => {
	const { manager, panel } = await openPanel();
	expect(panel.bounds).toMatchObject({ width: 520, height: 400 });
	expect(panel).toMatchObject({ isVisible: true, isCentred: true, isResizable: false, isMaximized: false });
	manager.exitSplashWindowMode();
	expect(panel).toMatchObject({ isMaximized: true, isResizable: true, isFocused: true });
	expect(panel.minimumSize).toEqual({ width: 1024, height: 640 });
	panel.unmaximize();
	// These are the bounds that were set just before maximising, which is why they appear once the
	// window is unmaximised.
	expect(panel).toMatchObject({ isCentred: true, bounds: { width: 1280, height: 800 } });
	// Neither a second report nor the old time limit may maximise the window again after the user
	// has made it smaller.
	manager.exitSplashWindowMode();
	vi.advanceTimersByTime(15_000);
	expect(panel.isMaximized).toBe(false);
});

test("who types in another program when the splash ends keeps the keyboard", async () => {
	const { manager, panel } = await openPanel();
	// Now no window of the application has the focus, which the panel takes as a sign that the
	// user is elsewhere.
	panel.blur();
	manager.exitSplashWindowMode();
	expect(panel).toMatchObject({ isMaximized: true, isFocused: false });
});

// Each side of the minimum is the smaller of the work area and 1024 by 640, so 960 by 540 stays as
// it is. A change of displays works it out again without the window being moved.
test("on a small display the panel may be as small as that, also when the larger one goes", async () => {
	const small = display({ width: 960, height: 540 });
	const { manager, panel, shell } = await openPanel({ displays: [small] });
	manager.exitSplashWindowMode();
	expect(panel.minimumSize).toEqual({ width: 960, height: 540 });
	shell.screen.change(display());
	expect(panel.minimumSize).toEqual({ width: 1024, height: 640 });
	shell.screen.change(small);
	expect(panel.minimumSize).toEqual({ width: 960, height: 540 });
});

test("a panel whose display is gone comes to the one that is left when it is asked for", async () => {
	const { manager, panel, shell } = await openPanel();
	manager.exitSplashWindowMode();
	panel.unmaximize();
	const size = { width: 1024, height: 640 };
	const ask = async (x: number) => {
		panel.setBounds({ x, y: 40, ...size });
		await manager.createControlPanelWindow();
		return panel.bounds;
	};
	const { width } = shell.screen.primary().workArea;
	// The middle of the title is at width - 100 + 512, which is 412 beyond the right edge, so the
	// panel is pulled back until it fits.
	expect(await ask(width - 100)).toEqual({ x: width - 1024, y: 40, ...size });
	// Here the middle is at width - 600 + 512, still 88 inside the edge, so the panel stays
	// although 424 of it stick out.
	expect(await ask(width - 600)).toEqual({ x: width - 600, y: 40, ...size }); // the user has put it there
});

// The second call finds a window whose page has nothing to show yet and returns without showing
// it. The list with a single false proves both that one window was made and that it is still
// hidden.
test("a panel that is asked for twice at once isn't shown before it is drawn", async () => {
	const { manager, shell } = testWindowManager();
	const finishLoading = shell.windows.holdLoads();
	const opened = [manager.createControlPanelWindow(), manager.createControlPanelWindow()];
	expect(shell.windows.created.map(({ isVisible }) => isVisible)).toEqual([false]);
	finishLoading();
	await Promise.all(opened);
	expect(manager.controlPanelWindow?.isVisible).toBe(true);
});

// Nobody calls exitSplashWindowMode here, so only the time limit can have made the panel grow.
test("a page that never reports the end of its splash gets its window after 15 s", async () => {
	const { panel } = await openPanel();
	vi.advanceTimersByTime(15_000);
	expect(panel.isMaximized).toBe(true);
});

test("what the panel is asked for waits as long as it loads, and half a minute behind a first run", async () => {
	const { manager, panel } = await openPanel();
	const send = vi.spyOn(panel.page as ShellPage, "send");
	// The third argument of send is a function that tells whether the message is still worth
	// delivering; calling it at different times shows when it lapses.
	const isStillWanted = () => send.mock.lastCall?.[2]?.();
	expect(manager.sendToControlPanel("navigate-to-note", { noteId: 7, folderId: null })).toBe(true);
	// The 15 s limit has grown the window by now, but that doesn't count as the end of the splash:
	// only the page's own report starts the half minute.
	vi.advanceTimersByTime(60_000);
	expect(isStillWanted()).toBe(true);
	manager.exitSplashWindowMode();
	vi.advanceTimersByTime(29_999);
	expect(isStillWanted()).toBe(true);
	vi.advanceTimersByTime(1);
	expect(isStillWanted()).toBe(false);
	// Destroying the window empties the manager's field, so there is no page left to send to.
	panel.destroy();
	expect(manager.sendToControlPanel("show-settings")).toBe(false);
});

test("a panel that has crashed is loaded again", async () => {
	const { panel } = await openPanel();
	panel.page.events.emit("process-gone", { reason: "oom", exitCode: 1 });
	// The reload waits for a pause of one second; the async variant also lets the promises behind
	// the timer run.
	await vi.advanceTimersByTimeAsync(1000);
	expect(panel.page.loads).toHaveLength(2);
});

test.each([
	["hides where a tray icon brings it back", true, { isVisible: false, isMinimized: false }],
	["is minimised where none does", false, { isVisible: true, isMinimized: true }],
])("a closed panel %s", async (_case, hasTrayIcon, state) => {
	const { manager, panel, shell } = await openPanel();
	manager.hasTrayIcon = () => hasTrayIcon;
	panel.close();
	// The close is prevented in both cases, so the same window comes back below and no second one
	// is made.
	expect(panel).toMatchObject({ isDestroyed: false, ...state });
	await manager.createControlPanelWindow();
	expect(panel).toMatchObject({ isVisible: true, isMinimized: false, isFocused: true });
	expect(shell.windows.created).toHaveLength(1);
	// Once the application quits, the close is let through and the field becomes null.
	shell.app.quit();
	panel.close();
	expect(manager.controlPanelWindow).toBeNull();
});

test("presses of the record hotkey are one toggle, and don't raise an open panel", async () => {
	const { manager, shell } = testWindowManager();
	// All presses set the same slot to true, so they add up to one toggle, and taking it resets
	// the slot.
	for (let press = 0; press < 3; press++) await manager.queueNoteRecordingToggle();
	expect(shell.windows.created).toHaveLength(1);
	expect(manager.consumePendingNoteRecordingToggle()).toBe(true);
	expect(manager.consumePendingNoteRecordingToggle()).toBe(false);
	const panel = manager.controlPanelWindow as FakeWindow;
	// A hidden panel still exists, so it only gets the message; a window is opened just when there
	// is none.
	panel.hide();
	await manager.queueNoteRecordingToggle();
	expect(panel.isVisible).toBe(false);
});

test("of two notes that wait to be opened, the later one is", async () => {
	const { manager, panel } = await openPanel();
	manager.exitSplashWindowMode();
	const navigation = (noteId: number) => ({ noteId }) as MeetingNoteNavigation;
	await manager.queueMeetingNoteNavigation(navigation(1));
	await manager.queueMeetingNoteNavigation(navigation(2));
	// Both messages are sent, but the slot holds one value: the page gets note 2 at its first
	// request and null at the next.
	expect(panel.page.sentOn("meeting-note-navigation-pending")).toHaveLength(2);
	expect(manager.consumePendingMeetingNoteNavigation()).toEqual({ noteId: 2 });
	expect(manager.consumePendingMeetingNoteNavigation()).toBeNull();
});

const hour = 3_600_000;
/**
 * The end is reckoned from the faked clock, so the meeting has one hour to go when the test
 * begins.
 */
const planned = (trigger: MeetingNoteNavigation["trigger"]) =>
	({ trigger, event: { end_time: new Date(Date.now() + hour).toISOString() } }) as MeetingNoteNavigation;
test.each([
	["a moment", "hotkey", 1000, true],
	["the time of a first run", "hotkey", 60_000, false],
	["the time of a first run, though the meeting goes on", "calendar-auto", 60_000, true],
	["longer than the meeting", "calendar-auto", 2 * hour, false],
] as const)("what was to be recorded waits %s (%s)", async (_time, trigger, passedMs, isWanted) => {
	const { manager } = await openPanel();
	// Needed for anything to lapse: while the splash lasts, requests wait without limit.
	manager.exitSplashWindowMode();
	await manager.queueNoteRecordingToggle();
	await manager.queueMeetingNoteNavigation(planned(trigger));
	// Moves the clock without firing timers, so only the age of the requests changes.
	vi.setSystemTime(Date.now() + passedMs);
	// The toggle knows no meeting that could keep it alive, so it survives only the row with 1000
	// ms.
	expect(manager.consumePendingNoteRecordingToggle()).toBe(passedMs < 2000);
	expect(manager.consumePendingMeetingNoteNavigation() !== null).toBe(isWanted);
});

test("a planned meeting that records by itself takes the keyboard from nobody", async () => {
	const { manager, shell } = testWindowManager();
	// Stands for whatever the user is typing in, so that a stolen focus would show.
	const letter = shell.windows.create({ width: 1, height: 1 });
	letter.show();
	await manager.queueMeetingNoteNavigation(planned("calendar-auto"));
	const panel = manager.controlPanelWindow as FakeWindow;
	expect([panel.isVisible, letter.isFocused]).toEqual([true, true]); // only its splash
	// The panel came unasked, so the end of its splash hides it instead of bringing it forward;
	// the next planned meeting finds it there and leaves it hidden.
	manager.exitSplashWindowMode();
	await manager.queueMeetingNoteNavigation(planned("calendar-auto"));
	expect([panel.isVisible, letter.isFocused]).toEqual([false, true]);
});

test("in a meeting the panel takes the right third, although it may not be that narrow otherwise", async () => {
	const { manager, panel } = await openPanel({ displays: [display({ width: 1920, height: 1080 })] });
	manager.exitSplashWindowMode();
	panel.unmaximize();
	const before = { x: 100, y: 50, width: 1300, height: 900 };
	panel.setBounds(before);
	manager.snapControlPanelToMeetingMode();
	// The second call must not save the narrow bounds as those to return to.
	manager.snapControlPanelToMeetingMode();
	// A third of 1920 is 640, so the panel starts at 1280; the minimum width of 1024 has to be
	// lowered first.
	expect(panel.bounds).toEqual({ x: 1280, y: 0, width: 640, height: 1080 });
	manager.restoreControlPanelFromMeetingMode();
	expect(panel.bounds).toEqual(before);
	expect(panel.minimumSize).toEqual({ width: 1024, height: 640 });
	// Nothing is saved any more, so the panel falls back to its usual size in the centre.
	manager.restoreControlPanelFromMeetingMode();
	expect(panel).toMatchObject({ bounds: { width: 1280, height: 800 }, isCentred: true });
});
