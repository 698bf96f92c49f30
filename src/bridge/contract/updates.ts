import { as, domain, rawEvent, request, signal } from "#bridge/define.ts";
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
	onUpdateAvailable: rawEvent("update-available", as<UpdateOffer>()),
	onUpdateNotAvailable: rawEvent("update-not-available", as<UpdateInfoResult>()),
	onUpdateDownloaded: rawEvent("update-downloaded", as<UpdateOffer>()),
	onUpdateDownloadProgress: rawEvent("update-download-progress", as<UpdateDownloadProgress>()),
	onUpdateError: rawEvent("update-error", as<{ message: string }>()),
	/** The control panel shows how to update by hand. */
	onOpenManualUpdate: signal("open-manual-update"),
});
