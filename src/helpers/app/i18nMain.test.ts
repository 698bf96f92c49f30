/*
 * Switches the main process's translator to German with the real table, and to French with none to
 * be found.
 */
import { expect, test, vi } from "vitest";

/** As at a start: each language is read once, also when it could not be. */
async function start() {
	// The logger must be imported after the reset too, else the spy would sit on another instance
	// than the translator uses.
	vi.resetModules();
	return { ...(await import("./i18nMain.ts")), ...(await import("./debugLogger.ts")) };
}

test("another language is spoken at once", async () => {
	const { findTextsIn, changeLanguage, i18nMain } = await start();
	// The first folder has no table, so the second one is read.
	findTextsIn({ resourcesPath: "/nowhere", appPath: process.cwd() });
	expect(changeLanguage("de_AT")).toBe("de");
	expect(i18nMain.t("appMenu.file.title")).toBe("Datei");
	expect(i18nMain.t("reasoning.enterprise.accessKeyId")).toBe("Access Key ID"); // stays English
});

test("texts that can't be read are told, and English shows", async () => {
	const { findTextsIn, changeLanguage, i18nMain, debugLogger } = await start();
	const log = vi.spyOn(debugLogger, "error").mockImplementation(() => {});
	// Null drops out, which leaves a single folder without a table.
	findTextsIn({ resourcesPath: null, appPath: "/nowhere" });
	expect(changeLanguage("fr")).toBe("fr");
	expect(i18nMain.t("appMenu.file.title")).toBe("File");
	expect(log).toHaveBeenCalledOnce();
});
