/*
 * Checks which route a notification takes as the control panel, the system's support and the
 * preferences change. AppNotifier is real, the window manager is the test one, and the system's
 * notifications are a fake that collects what it is asked to show. Time comes from the test desk's
 * clock, so the ten seconds for repeats pass without waiting.
 */
import { beforeEach, expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { ShellNotifications } from "#types/shell.ts";
import { AppNotifier } from "./appNotifier.ts";

let desk: ReturnType<typeof testWindowManager>;
let notifier: AppNotifier;
let shown: Parameters<ShellNotifications["show"]>[0][];
let isSupported: boolean;

beforeEach(() => {
	desk = testWindowManager();
	shown = [];
	isSupported = true;
	notifier = new AppNotifier({
		windowManager: desk.manager,
		notifications: {
			// Reads the variable at each call, so a test can switch support in the middle.
			isSupported: async () => isSupported,
			show: async (notification) => {
				// Keeps the whole request, so a test can call its onClick like a user.
				shown.push(notification);
				return { close() {} };
			},
		},
		log: silentLog,
		now: () => desk.clock.now,
	});
});

/**
 * A function, because the window is made only during the test.
 */
const panel = () => desk.shell.windows.created[0];
/**
 * Leaves the panel in the state in which notices arrive as toasts.
 */
async function openPanel() {
	await desk.manager.createControlPanelWindow();
	desk.manager.exitSplashWindowMode();
}
const brew = { noteId: 7, noteTitle: "Offsite", folderId: 2 };

test("a summary is told where the user looks", async () => {
	isSupported = false;
	expect(await notifier.notifyBrewComplete(brew)).toBe("suppressed"); // nobody could see it
	isSupported = true;
	// The suppressed attempt just before left no trace, or this one would count as its repeat.
	expect(await notifier.notifyBrewComplete(brew)).toBe("native");
	expect(shown).toMatchObject([{ title: "Summary ready", body: "Summary finished for Offsite" }]);

	shown[0]?.onClick?.();
	await expect.poll(() => panel()?.isVisible).toBe(true);
	desk.manager.exitSplashWindowMode();
	expect(panel()?.page.sentOn("navigate-to-note")).toEqual([{ noteId: 7, folderId: 2 }]);

	// Another note, so the delivery just made doesn't hold it back. The missing title and folder
	// show the fallbacks.
	expect(await notifier.notifyBrewComplete({ noteId: 8, actionName: "Minutes" })).toBe("toast");
	const params = { action: "Minutes", note: "Untitled Note" };
	expect(panel()?.page.sentOn("app-notification")).toEqual([
		{ kind: "brewComplete", noteId: 8, folderId: null, params },
	]);
	panel()?.minimize();
	isSupported = false;
	// Minimised, the panel still gets the toast when the system can't show a notification.
	expect(await notifier.notifyBrewComplete({ noteId: 9 })).toBe("toast");
});

test("a repeat for the same note within ten seconds is left out", async () => {
	await openPanel();
	const told = [];
	// Note 7 is told at 0 and held back at 5000, while note 8 counts for itself. At 10000 the full
	// ten seconds since 0 are over; the held-back attempt didn't start them again.
	for (const [now, noteId] of [
		[0, 7],
		[5000, 7],
		[5000, 8],
		[10_000, 7],
	] as const) {
		desk.clock.now = now;
		told.push(await notifier.notifyBrewComplete({ noteId }));
	}
	expect(told).toEqual(["toast", "suppressed", "toast", "toast"]);
});

test("each recording opens its notice at once, so that one that ends right away closes it", async () => {
	const recording = { noteId: null, noteTitle: null, systemAudioActive: true, consentNotice: null };
	// Not awaited on purpose: the notice's data must be there before the promise settles.
	const telling = notifier.notifyRecordingStarted(recording);
	expect(desk.manager.getPendingRecordingNoticeData()).toMatchObject({ systemAudioActive: true });
	desk.manager.dismissRecordingNotice();
	expect(await telling).toBe("overlay");
	expect(desk.shell.windows.all()).toEqual([]);
	// The same recording without a note is told again at the same clock time, so recordings are
	// not held back as repeats.
	expect(await notifier.notifyRecordingStarted(recording)).toBe("overlay");
	desk.manager.notificationPrefs.notificationsEnabled = false;
	expect(await notifier.notifyRecordingStarted(recording)).toBe("suppressed");
});

test("a failure is an answer", async () => {
	// A throw while the route is being decided must come back as "error", not as a rejection.
	desk.manager.getControlPanelSurface = () => {
		throw new Error("gone");
	};
	expect(await notifier.notifyBrewComplete(brew)).toBe("error");
});
