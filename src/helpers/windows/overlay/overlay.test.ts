/*
 * Exercises the overlay window through the manager: where it appears and when, how it takes
 * clicks, how it is resized and dragged, and what becomes of it when displays change. The fake
 * shell supplies displays and a pointer that tests set by hand, and time moves only when a test
 * advances it. An idle overlay measures 144 by 144 and keeps 4 pixels from the edges of the work
 * area, which explains most of the coordinates below.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { display, type FakeWindow } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Gives back an overlay that has finished loading. Tests that need settings made beforehand, or a
 * load that is still running, build the manager themselves.
 */
async function openOverlay(options?: Parameters<typeof testWindowManager>[0]) {
	const opened = testWindowManager(options);
	await opened.manager.createMainWindow();
	const overlay = opened.manager.mainWindow as FakeWindow;
	return { ...opened, overlay };
}

test("the overlay appears where the pointer is, and leaves the focus alone", async () => {
	const { manager, shell } = testWindowManager({ displays: [display(), display({ x: 1440 })] });
	shell.screen.pointer = { x: 2000, y: 300 };
	// Size and corner are set before the window exists, as they decide its first bounds.
	manager.setOverlaySize("large");
	manager.setPanelStartPosition("bottom-left");
	await manager.createMainWindow();
	const overlay = manager.mainWindow as FakeWindow;
	// On the second display, 4 pixels from its left and lower edges: 1440 + 4 = 1444 and 900 - 168
	// - 4 = 728.
	expect(overlay.bounds).toEqual({ x: 1444, y: 728, width: 168, height: 168 });
	expect(overlay).toMatchObject({ isVisible: true, isFocused: false });
});

test.each([
	["linux", false],
	["darwin", true],
])("on %s an idle overlay lets all clicks through: %s", async (platform, isClickThrough) => {
	const { manager, overlay } = await openOverlay({ platform });
	manager.setMainWindowInteractivity(true);
	expect(overlay.isClickThrough).toBe(false);
	manager.setMainWindowInteractivity(false);
	expect(overlay.isClickThrough).toBe(isClickThrough);
});

test("an overlay that never reports to be ready is shown after a while, a hidden one never", async () => {
	const { manager, shell } = testWindowManager();
	shell.windows.holdLoads();
	// Not awaited, because the load is held back and doesn't finish in this test.
	void manager.createMainWindow();
	const late = manager.mainWindow;
	vi.advanceTimersByTime(10_000);
	expect(late?.isVisible).toBe(true);
	late?.destroy();

	manager.setFloatingIconAutoHide(true);
	void manager.createMainWindow();
	vi.advanceTimersByTime(10_000);
	expect(manager.isDictationPanelVisible()).toBe(false);
});

test("an overlay that its page holds back doesn't appear once it is drawn", async () => {
	const { manager, shell } = testWindowManager();
	const finishLoading = shell.windows.holdLoads();
	const created = manager.createMainWindow();
	manager.hideDictationPanel();
	finishLoading();
	await created;
	// Waits past the time after which a silent overlay is shown anyway: hiding it during the load
	// must hold back that fallback, too.
	vi.advanceTimersByTime(10_000);
	expect(manager.isDictationPanelVisible()).toBe(false);
	manager.showDictationPanel();
	expect(manager.isDictationPanelVisible()).toBe(true);
});

test.each([
	["wayland", [{ inside: true }, { inside: false }, { inside: true }]],
	["x11", [{ inside: true }]],
])("on %s, a pointer that rests on the pill for long: %j", async (session, told) => {
	const { manager, shell, overlay } = await openOverlay({ environment: { XDG_SESSION_TYPE: session } });
	const { x, y } = overlay.bounds;
	// The pill spans 44 to 100 in both directions of a view as large as the window, so a pointer
	// at 60, 60 within it is on the pill.
	manager.setOverlayHitRect({ x: 44, y: 44, width: 56, height: 56, viewWidth: 144, viewHeight: 144 });
	shell.screen.pointer = { x: x + 60, y: y + 60 };
	vi.advanceTimersByTime(5000);
	// One pixel is enough: on Wayland a pointer that has stood still for long is taken to have
	// left, and any movement on the pill brings it back.
	shell.screen.pointer = { x: x + 61, y: y + 60 };
	vi.advanceTimersByTime(1000);
	expect(overlay.page.sentOn("overlay-pointer")).toEqual(told);
});

test("the page hears once that the pointer came onto the pill, and once that it left", async () => {
	const { manager, shell, overlay } = await openOverlay({ platform: "darwin" });
	const { x, y } = overlay.bounds;
	const report = { x: 44, y: 44, width: 56, height: 56, viewWidth: 144, viewHeight: 144 };
	manager.setOverlayHitRect(report);
	// The pointer is not on the pill yet, and the page is told nothing: it hears of changes, not
	// of each look.
	vi.advanceTimersByTime(1000);
	shell.screen.pointer = { x: x + 60, y: y + 60 };
	vi.advanceTimersByTime(2000);
	expect(overlay.isClickThrough).toBe(false); // whatever its page is busy with
	shell.screen.pointer = { x: 0, y: 0 };
	vi.advanceTimersByTime(1000);
	expect(overlay.isClickThrough).toBe(true);
	expect(overlay.page.sentOn("overlay-pointer")).toEqual([{ inside: true }, { inside: false }]);

	shell.screen.pointer = { x: x + 60, y: y + 60 };
	vi.advanceTimersByTime(1000);
	// The pointer stays where it is. Hiding the overlay alone has to count as leaving, or the page
	// would go on believing that the pointer is there.
	manager.hideDictationPanel();
	vi.advanceTimersByTime(1000);
	expect(overlay.page.sentOn("overlay-pointer").slice(2)).toEqual([{ inside: true }, { inside: false }]);
});

test("who has hidden the overlay and starts the application again has it back, unless it hides itself", async () => {
	const { manager, overlay } = await openOverlay();
	manager.showDictationPanel();
	manager.hideDictationPanel();
	// An overlay that hides itself is meant to be out of sight, so starting the application again
	// doesn't bring it up.
	manager.setFloatingIconAutoHide(true);
	manager.bringBackDictationPanel();
	expect(overlay.isVisible).toBe(false);
	manager.setFloatingIconAutoHide(false);
	manager.bringBackDictationPanel();
	expect(overlay.isVisible).toBe(true);
});

test("a menu at the screen's edge moves the overlay only for as long as it is open", async () => {
	const { manager, overlay } = await openOverlay();
	overlay.setBounds({ x: 500, y: 0 });
	const { bounds } = overlay;
	manager.resizeMainWindowBounds(320, 400);
	// Growing keeps the lower edge in place, which would put the top at 0 + 144 - 400 = -256; it
	// is held at 0 instead.
	expect(overlay.bounds).toMatchObject({ y: 0, height: 400 });
	manager.resizeMainWindowBounds(bounds.width, bounds.height);
	// Shrinking from the lower edge of the moved window would give y 256. The place from before
	// the menu has to be remembered for the overlay to return to 0.
	expect(overlay.bounds).toEqual(bounds);
});

test("the overlay takes the size that its page asks for, within limits", async () => {
	const { manager, overlay } = await openOverlay();
	const { x, y, width, height } = overlay.bounds;
	const resized = manager.resizeMainWindowBounds(1000, 10);
	// 1000 is cut to 520 and 10 is raised to 96, while the lower right corner stays where it was.
	const bounds = { x: x + width - 520, y: y + height - 96, width: 520, height: 96 };
	expect(resized).toEqual({ success: true, bounds });
	expect(overlay.bounds).toEqual(bounds);
	const moves = overlay.moves.length;
	// Asking for the size it already has succeeds without moving the window, and a size that is
	// not a number is refused; the count of moves proves both.
	expect(manager.resizeMainWindowBounds(520, 96)).toEqual({ success: true, bounds });
	expect(manager.resizeMainWindowBounds(Number.NaN, 96).success).toBe(false);
	expect(overlay.moves).toHaveLength(moves);
	expect(manager.resizeMainWindow("WITH_MENU").bounds).toMatchObject({ width: 320, height: 220 });
	// Every object inherits something called `toString`, so a plain lookup by name would find it.
	// It has to be treated as an unknown size, which gives the base size.
	expect(manager.resizeMainWindow("toString").bounds).toMatchObject({ width: 144, height: 144 });
});

test("a dragged overlay stays where it is until the user works on another display", async () => {
	const { manager, shell, overlay } = await openOverlay({ displays: [display(), display({ x: 1440 })] });
	overlay.setBounds({ x: 200, y: 300 });
	manager.hideDictationPanel();
	manager.showDictationPanel();
	// The pointer is still on the same display, so showing the overlay again respects the place it
	// was dragged to.
	expect(overlay.bounds).toMatchObject({ x: 200, y: 300 });
	manager.hideDictationPanel();
	shell.screen.pointer = { x: 1500, y: 10 };
	manager.showDictationPanel();
	// On the other display it starts in its usual corner: 1440 + 1440 - 144 - 4 = 2732 and 900 -
	// 144 - 4 = 752.
	expect(overlay.bounds).toMatchObject({ x: 2732, y: 752 });
});

test.each([
	["that its user chose, as far as there is room", { x: 2700, y: 700 }, { x: 1776, y: 700 }],
	["of its own", {}, { x: 1772, y: 1052 }],
])("when displays change, the overlay keeps the place %s", async (_case, chosen, expected) => {
	const { shell, overlay } = await openOverlay({ displays: [display(), display({ x: 1440 })] });
	overlay.setBounds(chosen);
	shell.screen.change(display({ width: 1024, height: 768 }));
	// The second change comes before the first has been acted on. Fitting the overlay into 1024 by
	// 768 at once would have pushed it up to y 624, and the chosen 700 would be lost.
	vi.advanceTimersByTime(100);
	shell.screen.change(display({ width: 1920, height: 1200 }));
	vi.advanceTimersByTime(300);
	// A chosen place is only moved as far as needed, to 1920 - 144 = 1776 flush with the edge. The
	// overlay's own place is worked out anew with its margin: 1920 - 144 - 4 = 1772.
	expect(overlay.bounds).toMatchObject(expected);
});

test("the overlay follows the pointer while it is dragged, and stays inside the work area", async () => {
	const { manager, shell, overlay, clock } = await openOverlay({ displays: [display({ bar: 30 })] });
	overlay.setBounds({ x: 500, y: 500 });
	shell.screen.pointer = { x: 620, y: 430 }; // the press was at 520, 530, before the window had grown
	// The page saw itself 134 wide, the window is 144 by now and has grown to the left and
	// upwards. So the press was at 500 + 10 + 10 = 520 and 500 + 10 + 20 = 530, which is 20, 30
	// inside the window.
	const pressed = { x: 10, y: 20, width: 1, height: 1, viewWidth: 134, viewHeight: 134 };
	expect(await manager.startWindowDrag(pressed)).toEqual({ success: true });
	vi.advanceTimersByTime(16);
	expect(overlay.bounds).toMatchObject({ x: 600, y: 400 });
	shell.screen.pointer = { x: 620, y: 5 };
	vi.advanceTimersByTime(16);
	// The pointer asks for 5 - 30 = -25, but the work area begins below the bar at 30.
	expect(overlay.bounds).toMatchObject({ x: 600, y: 30 });

	clock.now = 60_000;
	// A drag that is still going on counts as recent, however far the clock has moved.
	expect(manager.isOverlayInteractionRecent()).toBe(true);
	shell.screen.pointer = { x: 420, y: 430 };
	await manager.stopWindowDrag();
	// No timer has run since the pointer moved: the release itself takes the window to its last
	// position.
	expect(overlay.bounds).toMatchObject({ x: 400, y: 400 });
	shell.screen.pointer = { x: 0, y: 0 };
	vi.advanceTimersByTime(100);
	expect(overlay.bounds).toMatchObject({ x: 400, y: 400 });
	clock.now += 1000;
	expect(manager.isOverlayInteractionRecent()).toBe(false);
});

test("without an overlay its operations say so or do nothing", async () => {
	const { manager, overlay } = await openOverlay();
	overlay.destroy();
	const refusal = { success: false, message: "Window not available" };
	expect(manager.resizeMainWindowBounds(200, 200)).toEqual(refusal);
	expect(manager.setMainWindowFocusable(true)).toEqual(refusal);
	const pressed = { x: 1, y: 1, width: 1, height: 1, viewWidth: 144, viewHeight: 144 };
	expect(await manager.startWindowDrag(pressed)).toEqual(refusal);
	manager.showDictationPanel();
	// Refused for want of an overlay; neither this nor the call before it may throw.
	manager.sendToggleDictation();
	expect(manager.isDictationPanelVisible()).toBe(false);
});
