import { as, domain, EXPECTED_NOW, rawEvent, request, signal } from "#bridge/define.ts";
import type {
	AppVersionResult,
	ManualUpdatePlan,
	UpdateCheckResult,
	UpdateDownloadProgress,
	UpdateInfoResult,
	UpdateOffer,
	UpdateResult,
	UpdateStatusResult,
} from "#types/updates.ts";

/** New versions of the application; the events go to the overlay and the control panel. */
export const updates = domain({
	checkForUpdates: request("check-for-updates", as<() => UpdateCheckResult>()),
	downloadUpdate: request("download-update", as<() => UpdateResult>()),
	installUpdate: request("install-update", as<() => UpdateResult>()),
	getManualUpdatePlan: request("get-manual-update-plan", as<() => ManualUpdatePlan>()),
	getAppVersion: request("get-app-version", as<() => AppVersionResult>()),
	getUpdateStatus: request("get-update-status", as<() => UpdateStatusResult>()),
	getUpdateInfo: request("get-update-info", as<() => UpdateInfoResult | null>()),
	onUpdateAvailable: rawEvent("update-available", as<UpdateOffer>(), EXPECTED_NOW),
	onUpdateNotAvailable: rawEvent("update-not-available", as<UpdateInfoResult>(), EXPECTED_NOW),
	onUpdateDownloaded: rawEvent("update-downloaded", as<UpdateOffer>(), EXPECTED_NOW),
	onUpdateDownloadProgress: rawEvent("update-download-progress", as<UpdateDownloadProgress>(), EXPECTED_NOW),
	onUpdateError: rawEvent("update-error", as<{ message: string }>(), EXPECTED_NOW),
	/** The control panel shows how to update by hand. */
	onOpenManualUpdate: signal("open-manual-update", EXPECTED_NOW),
});
