import { expect, test } from "vitest";
import { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import type { FakePage } from "#testing/fakeShell.ts";
import { silentLog } from "#testing/silentLog.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { RunningRecording } from "#types/meetings.ts";
import { recordingHandlers } from "./recordingHandlers.ts";

async function openDesk() {
	const { manager: windowManager, runningRecordings } = testWindowManager();
	const ended: unknown[] = [];
	windowManager.meetingDetectionEngine = {
		onConversationBegin() {},
		onRecordingEnd: (by, recording, isStopped) => void ended.push([by, recording?.noteId, isStopped]),
		setMeetingModeActive() {},
		handleNotificationTimeout() {},
	};
	const notifications = { isSupported: async () => false, show: async () => ({ close() {} }) };
	const handlers = recordingHandlers({
		runningRecordings,
		windowManager,
		appNotifier: new AppNotifier({ windowManager, notifications, log: silentLog }),
		databaseManager: { getNote: (id) => (id === 7 ? ({ title: "Offsite" } as never) : null) },
		ffmpeg: { prepare: () => {} },
		clipboardManager: { excuseLastPress: () => {} },
		liveCallTranscriber: { isRecording: () => true },
		meetingDetectionEngine: { getRunningMeetingApps: async () => [] },
	});
	await windowManager.createMainWindow();
	await windowManager.createControlPanelWindow();
	const overlay = windowManager.mainWindow?.page as FakePage;
	const panel = windowManager.controlPanelWindow?.page as FakePage;
	const start = (page: FakePage, isConversation = false) =>
		handlers.notifyRecordingStarted.fromPage(page, { noteId: 7, systemAudioActive: true, isConversation });
	const stop = (page: FakePage) => handlers.notifyRecordingStopped.fromPage(page);
	return { windowManager, ended, handlers, overlay, panel, start, stop };
}

test("a recording's notice names its note, and counts as a recording of the user", async () => {
	const { windowManager, ended, overlay, start, stop } = await openDesk();
	await start(overlay);
	expect(windowManager.isDictationActive()).toBe(true);
	expect(windowManager.getPendingRecordingNoticeData()).toMatchObject({
		noteId: 7,
		noteTitle: "Offsite",
		consentNotice: { offer: true, reason: "no-app" },
		liveCall: true,
	});
	await stop(overlay);
	expect([windowManager.isDictationActive(), windowManager.recordingNoticeWindow]).toEqual([false, null]);
	expect(ended).toEqual([["overlay", 7, true]]);
});

test("a conversation's notice outlasts a dictation within it", async () => {
	const { windowManager, overlay, panel, start, stop } = await openDesk();
	await start(panel, true);
	const notice = windowManager.recordingNoticeWindow;
	await start(overlay);
	await stop(overlay);
	expect([notice === null, windowManager.recordingNoticeWindow]).toEqual([false, notice]);
	await stop(panel);
	expect(windowManager.recordingNoticeWindow).toBe(null);
});

test("every window knows what is recorded into which note, also after a crash, and can stop it", async () => {
	const { handlers, overlay, panel, start, stop } = await openDesk();
	const told = () =>
		(panel.sentOn("running-recordings-changed") as RunningRecording[][]).map((recordings) =>
			recordings.map(({ by, noteId, isConversation }) => [by, noteId, isConversation]),
		);
	const [call, note] = [
		["overlay", 7, true],
		["controlPanel", 7, true],
	];
	await start(overlay, true);
	await start(overlay, true); // the computer's sound has joined
	await start(panel, true);
	expect(told()).toEqual([[call], [call, note]]);

	handlers.stopRunningRecording(handlers.getRunningRecordings()[0]!.id);
	expect([overlay, panel].map((page) => page.sentOn("stop-recording").length)).toEqual([1, 0]);
	await stop(overlay);
	panel.events.emit("process-gone", { reason: "crashed", exitCode: 1 });
	expect(told().slice(2)).toEqual([[note], []]);
	expect([1, 2].map(() => handlers.takeInterruptedRecording())).toEqual([{ noteId: 7 }, null]); // whoever speaks on must know
	await start(overlay); // a new one
	expect(handlers.getRunningRecordings()).toMatchObject([{ isConversation: false }]);
});

test("a required update waits until a call is no longer recorded", async () => {
	const { windowManager, overlay, start, stop } = await openDesk();
	windowManager.showDictationPanel();
	await start(overlay, true);
	windowManager.setForceUpdateLock(true);
	expect([windowManager.isDictationPanelVisible(), overlay.sentOn("stop-dictation")]).toEqual([true, []]);
	await stop(overlay);
	expect(windowManager.isDictationPanelVisible()).toBe(false);
});

test("a dictation's end leaves the notice of a note's recording, which goes with a crash of its window", async () => {
	const { windowManager, ended, overlay, panel, start, stop } = await openDesk();
	await start(panel);
	await stop(overlay); // also what a start that fails says
	expect([ended, windowManager.recordingNoticeWindow !== null]).toEqual([
		[["overlay", undefined, true]],
		true,
	]);
	panel.events.emit("process-gone", { reason: "crashed", exitCode: 1 });
	expect([ended[1], windowManager.recordingNoticeWindow]).toEqual([["controlPanel", 7, false], null]);
});

test("the trouble of a call stays in the overlay that records it, whoever turns to the control panel", async () => {
	const { handlers, overlay, panel } = await openDesk();
	const trouble = { title: "The microphone is gone", duration: 0 };
	void handlers.tellRecordingTrouble.fromPage(overlay, trouble);
	void handlers.tellRecordingTrouble.fromPage(panel, null);
	expect(overlay.sentOn("recording-trouble")).toEqual([trouble]);
	void handlers.tellRecordingTrouble.fromPage(overlay, null);
	expect(overlay.sentOn("recording-trouble")).toEqual([trouble, null]);
});
