/*
 * Opens the page of the system's settings that belongs to a permission or a sound device. The
 * address is looked up by platform and kind; where there is none, a translated hint is returned as
 * the error and nothing is opened.
 */
import type { Result } from "#types/result.ts";
import type { ShellSystem } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";
import type { Log } from "#utils/lib/log.ts";
import { debugLogger } from "./debugLogger.ts";
import { i18nMain } from "./i18nMain.ts";

export type SystemSettingsKind = "microphone" | "sound" | "accessibility" | "systemAudio";

const MAC_SETTINGS = "x-apple.systempreferences:com.apple.preference";
/**
 * Partial on both levels makes the lookup admit gaps: Linux has no entry at all, and Windows has
 * none for accessibility and systemAudio.
 */
const SYSTEM_SETTINGS_URLS: Partial<Record<string, Partial<Record<SystemSettingsKind, string>>>> = {
	darwin: {
		microphone: `${MAC_SETTINGS}.security?Privacy_Microphone`,
		sound: `${MAC_SETTINGS}.sound?input`,
		accessibility: `${MAC_SETTINGS}.security?Privacy_Accessibility`,
		systemAudio: `${MAC_SETTINGS}.security?Privacy_ScreenCapture`,
	},
	win32: { microphone: "ms-settings:privacy-microphone", sound: "ms-settings:sound" },
};

/** Where the system has no such page, the answer tells people what to do instead. */
export async function openSystemSettings(
	kind: SystemSettingsKind,
	system: Pick<ShellSystem, "openExternal">,
	platform: string = process.platform,
	log: Pick<Log, "error"> = debugLogger,
): Promise<Result> {
	const url = SYSTEM_SETTINGS_URLS[platform]?.[kind];
	if (!url) return { success: false, error: i18nMain.t(`systemSettings.${kind}`) };
	// The platform's own failure to open the page goes through attempt with this message, unlike a
	// missing page, which isn't logged.
	return attempt(log, `Failed to open ${kind} settings`, async () => {
		await system.openExternal(url);
		return { success: true };
	});
}
