import type { dictation } from "#bridge/contract/dictation.ts";
import type { notices } from "#bridge/contract/notices.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import { CHAT_POPOUT_ENABLED, LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import type { MeetingDetectionEngine } from "#helpers/meetings/detection/meetingDetectionEngine.ts";
import type { LiveCallTranscriber } from "#helpers/meetings/live/liveCallTranscriber.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import { onPageGone } from "#helpers/windows/onPageGone.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { Remover, ShellPage } from "#types/shell.ts";
import { settle } from "#utils/lib/settle.ts";
import { planConsentNotice } from "#utils/meetings/planConsentNotice.ts";

interface RecordingNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	appNotifier: Pick<AppNotifier, "notifyRecordingStarted">;
	windowManager: WindowManager;
	databaseManager: Pick<DatabaseManager, "getNote">;
	ffmpeg: Pick<FFmpegUtils, "prepare">;
	liveCallTranscriber: Pick<LiveCallTranscriber, "isRecording">;
	meetingDetectionEngine: Pick<MeetingDetectionEngine, "getRunningMeetingApps">;
}

/** What pages say of their microphone, and what follows for everybody else. */
export const recordingHandlers = (hub: RecordingNeeds) => {
	const { windowManager, databaseManager } = hub;
	/** Those that record, with what watches them. */
	const recording = new Map<ShellPage, Remover>();
	/** The overlay's page, while it records; other pages record notes and meetings. */
	let dictating: ShellPage | null = null;
	/** Whose recording the notice tells of. */
	let announced: ShellPage | null = null;

	const tellState = (page: ShellPage, isRecording: boolean) => {
		const isOverlay = page === dictating || page === windowManager.mainWindow?.page;
		if (isOverlay) windowManager.setDictationActive(isRecording);
		else windowManager.meetingDetectionEngine?.setUserRecording(isRecording, page);
	};
	const stopped = (page: ShellPage) => {
		recording.get(page)?.();
		recording.delete(page);
		tellState(page, false);
		if (announced === page) windowManager.dismissRecordingNotice();
		if (dictating !== page) return;
		dictating = null;
		hub.broadcastToWindows("dictation-recording-changed", false);
	};
	const started = (page: ShellPage) => {
		announced = page;
		tellState(page, true);
		if (recording.has(page)) return;
		recording.set(
			page,
			onPageGone(page, () => stopped(page)),
		);
		if (page !== windowManager.mainWindow?.page) return;
		dictating = page;
		hub.broadcastToWindows("dictation-recording-changed", true);
	};
	const announce = async (page: ShellPage, noteId: number | null, systemAudioActive: boolean) => {
		hub.ffmpeg.prepare();
		const detectedApps = systemAudioActive ? await hub.meetingDetectionEngine.getRunningMeetingApps() : [];
		if (!recording.has(page)) return { success: true as const }; // it was a very short one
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
		isDictationRecording: () => dictating !== null,
		notifyRecordingStarted: fromPage((page, { noteId, systemAudioActive }) => {
			started(page);
			return settle(announce(page, noteId ?? null, systemAudioActive === true));
		}),
		notifyRecordingStopped: fromPage((page) => {
			stopped(page);
			return { success: true };
		}),
	} satisfies Partial<HandlersOf<typeof notices & typeof dictation>>;
};
