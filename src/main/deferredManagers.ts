/*
 * Starts the helpers that the first windows do not wait for, and shows a dialog if the Globe key
 * listener fails. The clipboard, calendar and meeting objects must have been made before; only the
 * Globe key manager is made here. The calendar and the meeting detection start only as far as the
 * product flags allow.
 */
import {
	CALL_DETECTION_ENABLED,
	MEETING_CAPTURE_ENABLED,
	MEETINGS_ENABLED,
} from "#config/productFeatures.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { make, type Start } from "./start.ts";

/** What the first windows can do without. */
export function initializeDeferredManagers(start: Start): void {
	const { made } = start;
	made.clipboardManager.preWarmAccessibility();
	make(start, "globeKeyManager");
	warnOfGlobeKey(start);
	if (MEETING_CAPTURE_ENABLED) made.googleCalendarManager.start();
	if (MEETINGS_ENABLED || CALL_DETECTION_ENABLED) made.meetingDetectionEngine.start();
}

/** Once in a run. */
function warnOfGlobeKey({ shell, made }: Start): void {
	if (shell.app.platform !== "darwin") return;
	made.globeKeyManager.once("error", (error) => {
		const t = (key: "message" | "title") => i18nMain.t(`startup.globeHotkey.${key}`);
		const hint = process.env.NODE_ENV === "development" ? "devHint" : "reinstallHint";
		// An error with an empty message still gives three paragraphs: the translated "unknown"
		// text stands in for it, above the fallback and the hint.
		const detail = [
			error.message || i18nMain.t("startup.globeHotkey.details.unknown"),
			i18nMain.t("startup.globeHotkey.details.fallback"),
			i18nMain.t(`startup.globeHotkey.details.${hint}`),
		].join("\n\n");
		const box = shell.dialogs.message({ type: "warning", title: t("title"), message: t("message"), detail });
		inBackground(debugLogger, "The warning of the Globe key", box);
	});
}
