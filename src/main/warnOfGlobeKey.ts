import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import type { GlobeKeyManager } from "#helpers/hotkeys/listeners/globeKeyManager.ts";
import type { ShellDialogs } from "#types/shell.ts";
import { inBackground } from "#utils/lib/inBackground.ts";

/** Once in a run. */
export function warnOfGlobeKey(
	dialogs: Pick<ShellDialogs, "message">,
	globeKeyManager: GlobeKeyManager,
): void {
	globeKeyManager.once("error", (error) => {
		const t = (key: "message" | "title") => i18nMain.t(`startup.globeHotkey.${key}`);
		const hint = process.env.NODE_ENV === "development" ? "devHint" : "reinstallHint";
		const detail = [
			error.message || i18nMain.t("startup.globeHotkey.details.unknown"),
			i18nMain.t("startup.globeHotkey.details.fallback"),
			i18nMain.t(`startup.globeHotkey.details.${hint}`),
		].join("\n\n");
		const box = dialogs.message({ type: "warning", title: t("title"), message: t("message"), detail });
		inBackground(debugLogger, "The warning of the Globe key", box);
	});
}
