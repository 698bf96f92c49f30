/*
 * Tests the handlers for windows, the overlay, the chat pop-out and the recording lock on one
 * window manager with a fake shell. The setup opens the main window and the control panel anew for
 * each test. Handlers that depend on who asks are called through fromPage with the asking page,
 * which lets a test speak as a particular window.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { chatPopoutHandlers } from "#helpers/ipc/chat/chatPopoutHandlers.ts";
import type { FakeWindow } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { smallWindowsHandlers } from "./smallWindowsHandlers.ts";
import { overlayHandlers, windowsHandlers } from "./windowsHandlers.ts";

let manager: ReturnType<typeof testWindowManager>["manager"];
let shell: ReturnType<typeof testWindowManager>["shell"];
let handlers: ReturnType<typeof windowsHandlers>;
beforeEach(async () => {
	({ manager, shell } = testWindowManager());
	handlers = windowsHandlers({ ...shell, windowManager: manager });
	await manager.createMainWindow();
	await manager.createControlPanelWindow();
	// The control panel is maximized once this setup is through, and the first test relies on it.
	manager.exitSplashWindowMode();
});

test("a window's buttons act on that window, those of a page without one on the control panel", async () => {
	const panel = manager.controlPanelWindow as FakeWindow;
	await manager.showModelWizardWindow();
	const wizard = manager.modelWizardWindow as FakeWindow;
	await handlers.windowClose.fromPage(wizard.page);
	expect([wizard.isDestroyed, panel.isDestroyed]).toEqual([true, false]);
	// The wizard is closed, so its page has no window and the answer is about the control panel,
	// which is maximized.
	expect(handlers.windowIsMaximized.fromPage(wizard.page)).toBe(true);
	// On a maximized window the same button restores it, so it works as a toggle.
	await handlers.windowMaximize.fromPage(panel.page);
	expect(panel.isMaximized).toBe(false);
	panel.destroy();
	// With the panel gone as well there is no window left to ask about, and the answer is false.
	expect(handlers.windowIsMaximized.fromPage(wizard.page)).toBe(false);
});

test("the overlay changes whether it may take the focus only when asked to", () => {
	const overlay = manager.mainWindow as FakeWindow;
	// Leaving the second argument undefined makes the overlay take clicks without making it
	// focusable.
	expect(handlers.setMainWindowInteractivity(true, undefined)).toEqual({ success: true });
	expect(overlay).toMatchObject({ isClickThrough: false, isFocusable: false });
	// Passing true makes it focusable and also gives it the focus.
	handlers.setMainWindowInteractivity(true, true);
	expect(overlay).toMatchObject({ isFocusable: true, isFocused: true });
});

test("only the overlay itself says where its pill is", async () => {
	const { reportOverlayHitRect } = overlayHandlers({ windowManager: manager });
	const { x, y } = manager.mainWindow?.bounds ?? { x: 0, y: 0 };
	// Ten pixels in from the overlay's corner on both axes, which lies within the 144 by 144 area
	// reported below.
	shell.screen.pointer = { x: x + 10, y: y + 10 };
	const report = { x: 0, y: 0, width: 144, height: 144, viewWidth: 144, viewHeight: 144 };
	const overlay = manager.mainWindow as FakeWindow;
	// The same report from the control panel's page must lead to no message, so that the one
	// expected later can only come from the overlay's own report.
	await reportOverlayHitRect.fromPage((manager.controlPanelWindow as FakeWindow).page, report);
	expect(overlay.page.sentOn("overlay-pointer")).toEqual([]);
	await reportOverlayHitRect.fromPage(overlay.page, report);
	expect(overlay.page.sentOn("overlay-pointer")).toEqual([{ inside: true }]);
});

test("leaving the meeting layout lets the next call be detected", () => {
	const setMeetingModeActive = vi.fn<(isActive: boolean) => void>();
	// Only this function is watched; the empty ones complete the engine's type.
	manager.meetingDetectionEngine = {
		setMeetingModeActive,
		onConversationBegin() {},
		onRecordingEnd() {},
		handleNotificationTimeout() {},
	};
	handlers.restoreFromMeetingMode();
	expect(setMeetingModeActive).toHaveBeenCalledExactlyOnceWith(false);
});

test("a build without the pop-out refuses to open it, and only that", async () => {
	// The second argument switches the pop-out off, whatever the product's configuration says.
	const chat = chatPopoutHandlers({ windowManager: manager }, false);
	const refusal = { success: false, message: "The Chat pop-out is not enabled" };
	expect(await chat.chatPopoutShow()).toEqual(refusal);
	expect(await chat.chatPopoutToggle()).toEqual(refusal);
	expect(await chat.liveCallOpenInChat()).toEqual({ success: false, reason: "disabled" });
	expect(manager.chatPopoutWindow).toBeNull();
	// Pinning is still answered with a state and not with the refusal. The string gets past the
	// type by a cast, and the answer is not pinned.
	expect(chat.chatPopoutSetPinned("true" as unknown as boolean)).toEqual({ pinned: false });
});

test("one recording at a time holds the lock", () => {
	const { acquireRecordingLock, releaseRecordingLock } = smallWindowsHandlers({ windowManager: manager });
	// An empty name succeeds without holding anything, which is why "meeting" can take the lock
	// next.
	expect(acquireRecordingLock("")).toEqual({ success: true });
	expect(acquireRecordingLock("meeting")).toEqual({ success: true });
	expect(acquireRecordingLock("note")).toEqual({ success: false, holder: "meeting" });
	// Not the holder, so this changes nothing, as the next line shows: "meeting" still has the
	// lock, and even an empty name is refused.
	releaseRecordingLock("note");
	expect(acquireRecordingLock("")).toEqual({ success: false, holder: "meeting" });
	releaseRecordingLock("meeting");
	expect(acquireRecordingLock("note")).toEqual({ success: true });
});
