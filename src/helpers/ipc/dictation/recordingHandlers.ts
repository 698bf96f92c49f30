import type { dictation } from "#bridge/contract/dictation.ts";
import type { notices } from "#bridge/contract/notices.ts";
import { fromPage, type HandlersOf } from "#bridge/define.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import type { FFmpegUtils } from "#helpers/speech/ffmpegUtils.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { Remover, ShellPage } from "#types/shell.ts";
import { settle } from "#utils/lib/settle.ts";
import { planConsentNotice } from "#utils/meetings/planConsentNotice.ts";

interface RecordingNeeds extends Pick<Broadcasting, "broadcastToWindows"> {
	appNotifier: Pick<AppNotifier, "notifyRecordingStarted">;
	windowManager: WindowManager;
	databaseManager: Pick<DatabaseManager, "getNote">;
	ffmpeg: Pick<FFmpegUtils, "prepare">;
}

/** What pages say of their microphone, and what follows for everybody else. */
export const recordingHandlers = (hub: RecordingNeeds) => {
	const { windowManager, databaseManager } = hub;
	/** Those that record, with what watches them. */
	const recording = new Map<ShellPage, Remover[]>();
	/** The overlay's page, while it records; other pages record notes and meetings. */
	let dictating: ShellPage | null = null;
	/** Whose recording the notice tells of. */
	let announced: ShellPage | null = null;

	const stopped = (page: ShellPage) => {
		for (const forget of recording.get(page) ?? []) forget();
		recording.delete(page);
		windowManager.setDictationActive(recording.size > 0);
		if (announced === page) windowManager.dismissRecordingNotice();
		if (dictating !== page) return;
		dictating = null;
		hub.broadcastToWindows("dictation-recording-changed", false);
	};
	const started = (page: ShellPage) => {
		announced = page;
		windowManager.setDictationActive(true);
		if (recording.has(page)) return;
		// A page that closes, crashes or loads again can't say that its recording has ended.
		const ends = ["destroyed", "process-gone", "loaded"] as const;
		recording.set(
			page,
			ends.map((event) => page.on(event, () => stopped(page))),
		);
		if (page !== windowManager.mainWindow?.page) return;
		dictating = page;
		hub.broadcastToWindows("dictation-recording-changed", true);
	};
	const announce = async (noteId: number | null, systemAudioActive: boolean) => {
		hub.ffmpeg.prepare();
		await hub.appNotifier.notifyRecordingStarted({
			noteId,
			noteTitle: (noteId !== null && databaseManager.getNote(noteId)?.title) || null,
			systemAudioActive,
			consentNotice: planConsentNotice({ systemAudioActive, detectedApps: [] }), // calls aren't detected yet
		});
		return { success: true as const };
	};

	return {
		isDictationRecording: () => dictating !== null,
		notifyRecordingStarted: fromPage((page, { noteId, systemAudioActive }) => {
			started(page);
			return settle(announce(noteId ?? null, systemAudioActive === true));
		}),
		notifyRecordingStopped: fromPage((page) => {
			stopped(page);
			return { success: true };
		}),
	} satisfies Partial<HandlersOf<typeof notices & typeof dictation>>;
};
