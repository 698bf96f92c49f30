import type { meetings } from "#bridge/contract/meetings.ts";
import type { notices } from "#bridge/contract/notices.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { CHAT_POPOUT_ENABLED, LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import type { ClipboardManager } from "#helpers/insertion/clipboardManager.ts";
import type { RunningRecordings } from "#helpers/meetings/capture/runningRecordings.ts";
import type { MeetingDetectionEngine } from "#helpers/meetings/detection/meetingDetectionEngine.ts";
import type { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import { sendEvent } from "#helpers/windows/sendEvent.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { RecordingTrouble } from "#types/meetings.ts";
import type { ShellPage } from "#types/shell.ts";
import { settle } from "#utils/lib/settle.ts";
import { planConsentNotice } from "#utils/meetings/planConsentNotice.ts";

interface RecordingNeeds {
	runningRecordings: RunningRecordings;
	appNotifier: Pick<AppNotifier, "notifyRecordingStarted">;
	windowManager: WindowManager;
	databaseManager: Pick<DatabaseManager, "getNote">;
	ffmpeg: Pick<FFmpegUtils, "prepare">;
	clipboardManager: Pick<ClipboardManager, "excuseLastPress">;
	liveCallTranscriber: Pick<LiveCallTranscriber, "isRecording">;
	meetingDetectionEngine: Pick<MeetingDetectionEngine, "getRunningMeetingApps">;
}

/** What pages say of their microphone, and what follows for everybody else. */
export const recordingHandlers = (hub: RecordingNeeds) => {
	const { windowManager, databaseManager, runningRecordings } = hub;
	/** Whose recording the notice tells of. */
	let announced: ShellPage | null = null;
	/** Whose trouble the overlay tells of. */
	let troubled: ReturnType<typeof recorderOf> | null = null;

	const recorderOf = (page: ShellPage) =>
		page === windowManager.mainWindow?.page ? "overlay" : "controlPanel";
	/** The control panel has a notice of its own. While a part of that can be pressed, nothing may lie over it. */
	const isReadThere = (page: ShellPage, { hasButton }: RecordingTrouble) => {
		const { visible, minimized, focused } = windowManager.getControlPanelSurface(); // a hidden page takes itself for seen
		return recorderOf(page) === "controlPanel" && (hasButton ? visible && !minimized : focused);
	};
	const ended = (page: ShellPage, isStopped: boolean) => {
		const recording = runningRecordings.end(page);
		const by = recording?.by ?? recorderOf(page);
		if (by === "overlay") windowManager.setDictationActive(false);
		windowManager.meetingDetectionEngine?.onRecordingEnd(by, recording, isStopped);
		if (announced === page) windowManager.dismissRecordingNotice();
	};
	const started = (page: ShellPage, noteId: number | null, isConversation: boolean) => {
		const by = recorderOf(page);
		if (by === "overlay") windowManager.setDictationActive(true);
		const isNew = !runningRecordings.isRecording(page); // it is told again when the computer's sound has joined
		runningRecordings.begin(page, { noteId, by, isConversation }, () => ended(page, false));
		if (isNew && isConversation) windowManager.meetingDetectionEngine?.onConversationBegin(noteId);
	};
	const announce = async (page: ShellPage, noteId: number | null, systemAudioActive: boolean) => {
		hub.ffmpeg.prepare();
		const detectedApps = systemAudioActive ? await hub.meetingDetectionEngine.getRunningMeetingApps() : [];
		if (!runningRecordings.isRecording(page)) return { success: true as const }; // it was a very short one
		await hub.appNotifier.notifyRecordingStarted({
			noteId,
			noteTitle: (noteId !== null && databaseManager.getNote(noteId)?.title) || null,
			systemAudioActive,
			consentNotice: planConsentNotice({ systemAudioActive, detectedApps }),
			liveCall: LIVE_CALL_CHAT_ENABLED && CHAT_POPOUT_ENABLED && hub.liveCallTranscriber.isRecording(),
		});
		return { success: true as const };
	};

	return {
		getRunningRecordings: () => runningRecordings.list(),
		stopRunningRecording: (id) => runningRecordings.stop(id),
		takeInterruptedRecording: () => {
			const interrupted = runningRecordings.takeInterrupted();
			const isQuiet = runningRecordings.list().length === 0;
			// The overlay may have told of it while there was no control panel.
			if (interrupted && isQuiet) sendEvent(windowManager.mainWindow?.page, "recording-trouble", null);
			return interrupted;
		},
		tellRecordingTrouble: fromPage((page, trouble) => {
			const by = recorderOf(page);
			const isNews = trouble ? !isReadThere(page, trouble) : by === troubled;
			if (!isNews) return;
			troubled = trouble && by;
			sendEvent(windowManager.mainWindow?.page, "recording-trouble", trouble);
		}),
		notifyRecordingStarted: fromPage((page, { noteId = null, systemAudioActive, isConversation = false }) => {
			started(page, noteId, isConversation);
			hub.clipboardManager.excuseLastPress();
			// The notice of a conversation stays while its user dictates a sentence elsewhere.
			if (!isConversation && runningRecordings.findConversation()) return { success: true };
			announced = page;
			return settle(announce(page, noteId, systemAudioActive === true));
		}),
		notifyRecordingStopped: fromPage((page) => {
			ended(page, true);
			hub.clipboardManager.excuseLastPress();
			return { success: true };
		}),
	} satisfies Partial<HandlersOf<typeof notices & typeof meetings>>;
};
