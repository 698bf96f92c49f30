import { expect, test } from "vitest";
import { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import type { FakePage } from "#testing/fakeShell.ts";
import { silentLog } from "#testing/silentLog.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { recordingHandlers } from "./recordingHandlers.ts";

async function openDesk() {
	const { manager: windowManager } = testWindowManager();
	const recorders = new Set<unknown>();
	windowManager.meetingDetectionEngine = {
		setUserRecording(isOn, recorder) {
			if (isOn) recorders.add(recorder);
			else recorders.delete(recorder);
		},
		setMeetingModeActive() {},
		handleNotificationTimeout() {},
	};
	const notifications = { isSupported: async () => false, show: async () => ({ close() {} }) };
	const told: unknown[] = [];
	const handlers = recordingHandlers({
		windowManager,
		appNotifier: new AppNotifier({ windowManager, notifications, log: silentLog }),
		databaseManager: { getNote: (id) => (id === 7 ? ({ title: "Offsite" } as never) : null) },
		ffmpeg: { prepare: () => {} },
		liveCallTranscriber: { isRecording: () => true },
		meetingDetectionEngine: { getRunningMeetingApps: async () => [] },
		broadcastToWindows: (_channel, ...value) => void told.push(...value),
	});
	await windowManager.createMainWindow();
	await windowManager.createControlPanelWindow();
	const overlay = windowManager.mainWindow?.page as FakePage;
	const panel = windowManager.controlPanelWindow?.page as FakePage;
	const start = (page: FakePage) =>
		handlers.notifyRecordingStarted.fromPage(page, { noteId: 7, systemAudioActive: true });
	const stop = (page: FakePage) => handlers.notifyRecordingStopped.fromPage(page);
	return { windowManager, recorders, handlers, told, overlay, panel, start, stop };
}

test("a recording's notice names its note, and counts as a recording of the user", async () => {
	const { windowManager, recorders, overlay, start, stop } = await openDesk();
	await start(overlay);
	expect([windowManager.isDictationActive(), recorders.size]).toEqual([true, 1]);
	expect(windowManager.getPendingRecordingNoticeData()).toMatchObject({
		noteId: 7,
		noteTitle: "Offsite",
		consentNotice: { offer: true, reason: "no-app" },
		liveCall: true,
	});
	await stop(overlay);
	expect([recorders.size, windowManager.recordingNoticeWindow]).toEqual([0, null]);
});

test("every window hears of a dictation's recording, also of its end by a crash", async () => {
	const { handlers, told, overlay, panel, start, stop } = await openDesk();
	await start(panel); // of a note: no dictation
	expect([handlers.isDictationRecording(), told]).toEqual([false, []]);
	await start(overlay);
	await stop(panel);
	expect([handlers.isDictationRecording(), told]).toEqual([true, [true]]);
	await stop(overlay);
	await start(overlay);
	overlay.events.emit("process-gone", { reason: "crashed", exitCode: 1 });
	expect([handlers.isDictationRecording(), told]).toEqual([false, [true, false, true, false]]);
});

test("a dictation's end leaves the notice of a note's recording, which goes with a crash of its window", async () => {
	const { windowManager, recorders, overlay, panel, start, stop } = await openDesk();
	await start(panel);
	await stop(overlay); // also what a start that fails says
	expect([recorders.has(panel), windowManager.recordingNoticeWindow !== null]).toEqual([true, true]);
	panel.events.emit("process-gone", { reason: "crashed", exitCode: 1 });
	expect([recorders.size, windowManager.recordingNoticeWindow]).toEqual([0, null]);
});
