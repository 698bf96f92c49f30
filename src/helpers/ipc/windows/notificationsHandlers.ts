/*
 * Handles what windows report about notices: changed preferences, a finished brew and the button
 * pressed on the recording notice. Preferences live in the window manager's object and are changed
 * in place. "Don't show again" is applied at once and then told to the control panel; until that
 * succeeds, each sync of preferences applies it anew, so that old settings from a window can't
 * undo it.
 */
import type { notices } from "#bridge/contract/notices.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { CHAT_POPOUT_ENABLED, LIVE_CALL_CHAT_ENABLED } from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import type { AppNotifier } from "#helpers/windows/notices/appNotifier.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import type { NotificationPreference } from "#types/notices.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { settle } from "#utils/lib/settle.ts";

interface NotificationsNeeds extends Broadcasting {
	appNotifier: AppNotifier;
	windowManager: WindowManager;
	databaseManager: Pick<DatabaseManager, "getNote">;
}

/** What windows ask to be announced, and what they say of the user's wishes. */
export const notificationsHandlers = (hub: NotificationsNeeds) => {
	const { appNotifier, windowManager, databaseManager } = hub;
	// The manager's own object and not a copy, so a write here is seen by whoever reads the
	// preferences there. It is taken once, so the manager must not swap it for another.
	const { notificationPrefs } = windowManager;
	/** "Don't show again", while no control panel exists that keeps it: the next one would switch the notice on again. */
	let isSilenceUntold = false;
	const silenceRecordingNotice = () => {
		notificationPrefs.notifyRecordingStarted = false;
		const off = { key: "notifyRecordingStarted" } as const;
		// A falsy answer means the panel was not reached, and the flag stays up for the next sync.
		isSilenceUntold = !windowManager.sendToControlPanel("app-notification-pref-off", off);
	};

	const announceBrew = async (noteId: number, actionName: string | null | undefined) => {
		// A brew whose note is gone is still announced, with title and folder undefined.
		const note = databaseManager.getNote(noteId);
		const folderId = note?.folder_id;
		await appNotifier.notifyBrewComplete({ noteId, noteTitle: note?.title, actionName, folderId });
		return { success: true as const };
	};

	return {
		syncNotificationPreferences: (preferences) => {
			// Refuses null and plain values, on which the `in` below would throw.
			if (!(preferences instanceof Object)) return { success: false, error: "Invalid preferences" };
			// Goes through the known keys, so unknown ones are ignored and absent ones keep their
			// value. What is given becomes a boolean: 0 turns into false.
			for (const key of Object.keys(notificationPrefs) as NotificationPreference[]) {
				if (key in preferences) notificationPrefs[key] = Boolean(preferences[key]);
			}
			// Must follow the loop, which may just have switched the notice on again from old
			// settings.
			if (isSilenceUntold) silenceRecordingNotice();
			return { success: true };
		},

		notifyBrewComplete: async ({ noteId, actionName }) =>
			Number.isFinite(noteId)
				? settle(announceBrew(noteId, actionName))
				: { success: false, error: "Invalid noteId" },

		recordingNoticeRespond: (action) => {
			// Returns early so that the notice stays open after copying.
			if (action === "copied") {
				debugLogger.info("Recording consent notice copied by user", undefined, "meeting");
				return { success: true };
			}
			// With either feature off, this action just closes the notice. Opening is not awaited,
			// so the answer doesn't wait for it.
			if (action === "openLiveCall" && LIVE_CALL_CHAT_ENABLED && CHAT_POPOUT_ENABLED) {
				inBackground(debugLogger, "The live transcript", windowManager.openLiveCallInChatPopout());
			}
			if (action === "dontShowAgain") {
				silenceRecordingNotice();
				// The overlay writes it to the settings that all windows share.
				hub.broadcastToWindows("setting-updated", { key: "notifyRecordingStarted", value: false });
			}
			windowManager.dismissRecordingNotice();
			return { success: true };
		},
	} satisfies Partial<HandlersOf<typeof notices>>;
};
