/*
 * Passes the requests of notice pages on to the window manager and keeps no state of its own. Each
 * kind of notice has two calls: one gives the page its pending data, the other shows the window
 * once the page reports that it is ready.
 */
import type { notices } from "#bridge/contract/notices.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";

/** What notice pages ask for, and what waits in the main process for the control panel. */
export const noticeWindowsHandlers = ({ windowManager }: { windowManager: WindowManager }) =>
	({
		syncOnboardingState: (active) => {
			windowManager.setOnboardingActive(active);
			return { success: true };
		},

		getMeetingNotificationData: () => windowManager.getPendingNotificationData(),
		// The page passes its height along, as the update notice does below; the recording notice
		// is shown without one.
		meetingNotificationReady: (height) => windowManager.showNotificationWindow(height),
		getUpdateNotificationData: () => windowManager.getPendingUpdateNotificationData(),
		updateNotificationReady: (height) => windowManager.showUpdateNotificationWindow(height),
		getRecordingNoticeData: () => windowManager.getPendingRecordingNoticeData(),
		recordingNoticeReady: () => {
			// Success is answered here whatever the window manager returns, while the two other
			// ready calls pass its result on.
			windowManager.showRecordingNoticeWindow();
			return { success: true };
		},

		getPendingMeetingNoteNavigation: () => windowManager.consumePendingMeetingNoteNavigation(),
		consumePendingNoteRecordingToggle: () => windowManager.consumePendingNoteRecordingToggle(),
	}) satisfies Partial<HandlersOf<typeof notices>>;
