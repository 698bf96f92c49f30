/*
 * Passes update requests from windows to the update manager and acts on the button pressed in the
 * update notice. Where the platform updates by hand, "update" opens the manual guide instead of
 * downloading. Pressing a button closes the notice first and starts the work in the background, so
 * the answer says only that the press was taken, not that the update succeeded.
 */
import type { notices } from "#bridge/contract/notices.ts";
import type { updates } from "#bridge/contract/updates.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import {
	type ManualInstallNeeds,
	manualUpdatePlan,
	openManualUpdate,
} from "#helpers/windows/updates/manualInstall.ts";
import type { UpdateManager } from "#helpers/windows/updates/updateManager.ts";
import type { WindowManager } from "#helpers/windows/windowManager.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { updatesByHand } from "#utils/windows/manualUpdate.ts";

interface UpdatesNeeds extends ManualInstallNeeds {
	updateManager: UpdateManager;
	windowManager: WindowManager;
}

export const updatesHandlers = (hub: UpdatesNeeds) => {
	const { updateManager } = hub;
	return {
		checkForUpdates: () => updateManager.checkForUpdates(),
		downloadUpdate: () => updateManager.downloadUpdate(),
		installUpdate: () => updateManager.installUpdate(),
		getManualUpdatePlan: () => manualUpdatePlan(hub),
		getAppVersion: () => updateManager.getAppVersion(),
		getUpdateStatus: () => updateManager.getUpdateStatus(),
		getUpdateInfo: () => updateManager.getUpdateInfo(),
	} satisfies HandlersOf<typeof updates>;
};

/** The buttons of the update notice. */
export const updateNoticeHandlers = (hub: UpdatesNeeds) => {
	const { updateManager, windowManager, app } = hub;
	return {
		updateNotificationRespond: (action) => {
			// Read before the notice is dismissed, so the version is known whatever the dismissal
			// does to the pending data. Empty if none is pending.
			const version = windowManager.getPendingUpdateNotificationData()?.version ?? "";
			// Whatever is neither "install" nor "update" counts as a refusal. It persists only for
			// an optional update: "dismiss" gives true there and false for a required one, and
			// "install" gives false in both cases.
			const isRefused = action !== "install" && action !== "update";
			// A required update comes back with the next check.
			windowManager.dismissUpdateNotification({ persistent: isRefused && !updateManager.forceUpdate });
			if (action === "install") {
				inBackground(debugLogger, "Installing the update", updateManager.installUpdate());
			} else if (action === "update") {
				// A function and not a started promise: neither the guide nor the download begins
				// until inBackground calls it.
				const update = () =>
					updatesByHand(app.platform) ? openManualUpdate(hub, version) : updateManager.downloadUpdate();
				inBackground(debugLogger, "The update", update);
			}
			return { success: true };
		},
	} satisfies Partial<HandlersOf<typeof notices>>;
};
