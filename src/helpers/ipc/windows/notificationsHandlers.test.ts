/*
 * Tests the notification handlers with a window manager on a fake shell and a real AppNotifier.
 * Each test begins with the main window alone, so the control panel is missing until a test
 * creates it, which the test of "Don't show again" depends on.
 */
import { beforeEach, expect, test } from "vitest";
import { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import type { FakePage } from "#testing/fakeShell.ts";
import { silentLog } from "#testing/silentLog.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { notificationsHandlers } from "./notificationsHandlers.ts";

let desk: ReturnType<typeof testWindowManager>;
let handlers: ReturnType<typeof notificationsHandlers>;

beforeEach(async () => {
	desk = testWindowManager();
	const { shell, manager: windowManager } = desk;
	// System notifications count as unsupported here; show is filled in only to complete the
	// object.
	const notifications = { isSupported: async () => false, show: async () => ({ close() {} }) };
	// Sends to each window's page at once. It also serves as broadcastNextTurn, so no test has to
	// wait a turn.
	const broadcastToWindows = (channel: string, ...value: unknown[]) => {
		for (const { page } of shell.windows.all()) page.send(channel, ...value);
	};
	handlers = notificationsHandlers({
		windowManager,
		appNotifier: new AppNotifier({ windowManager, notifications, log: silentLog }),
		databaseManager: { getNote: () => null },
		broadcastToWindows,
		broadcastNextTurn: broadcastToWindows,
	});
	await windowManager.createMainWindow();
});

test("a recording's notice stays until it is answered", async () => {
	await desk.manager.showRecordingNotice({});
	// "copied" must leave the notice open, otherwise the check after "dismiss" would prove
	// nothing.
	handlers.recordingNoticeRespond("copied");
	expect(desk.manager.recordingNoticeWindow).not.toBeNull();
	handlers.recordingNoticeRespond("dismiss");
	expect(desk.manager.recordingNoticeWindow).toBeNull();
});

test('"Don\'t show again" holds, also while no control panel exists that would store it', async () => {
	// Settings from before the choice: they still have the recording notice on. The false
	// notifyUpdates shows that the other keys are taken over even while the silence holds.
	const stale = { notifyRecordingStarted: true, notifyUpdates: false };
	handlers.recordingNoticeRespond("dontShowAgain");
	const overlay = desk.manager.mainWindow?.page as FakePage;
	expect(overlay.sentOn("setting-updated")).toEqual([{ key: "notifyRecordingStarted", value: false }]);

	// Still no control panel, so the silence stays untold and the next sync tries again.
	handlers.syncNotificationPreferences(stale); // by the overlay
	await desk.manager.createControlPanelWindow();
	desk.manager.exitSplashWindowMode();
	handlers.syncNotificationPreferences(stale);
	expect(desk.manager.notificationPrefs).toMatchObject({
		notifyRecordingStarted: false,
		notifyUpdates: false,
	});
	const panel = desk.manager.controlPanelWindow?.page as FakePage;
	// One message and no more, though the silence was applied three times: only the last time was
	// there a panel to receive it.
	expect(panel.sentOn("app-notification-pref-off")).toEqual([{ key: "notifyRecordingStarted" }]);

	// The panel has been told by now, so true is kept and no longer overruled.
	handlers.syncNotificationPreferences({ notifyRecordingStarted: true }); // the user's new choice there
	expect(desk.manager.notificationPrefs.notifyRecordingStarted).toBe(true);
});

test("what can't be meant is refused", async () => {
	expect(handlers.syncNotificationPreferences(null as never)).toMatchObject({ error: "Invalid preferences" });
	// NaN is a number to the type checker, so only the check at run time can refuse it.
	expect(await handlers.notifyBrewComplete({ noteId: Number.NaN })).toMatchObject({
		error: "Invalid noteId",
	});
});
