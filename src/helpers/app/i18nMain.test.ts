import { afterEach, expect, test, vi } from "vitest";
import { debugLogger } from "./debugLogger.ts";
import { changeLanguage, findTextsIn, i18nMain } from "./i18nMain.ts";

afterEach(() => void changeLanguage("en"));

test("another language is spoken at once", () => {
	findTextsIn({ resourcesPath: "/nowhere", appPath: process.cwd() });
	expect(changeLanguage("de_AT")).toBe("de");
	expect(i18nMain.t("appMenu.file.title")).toBe("Datei");
	expect(i18nMain.t("hotkey.errors.reserved")).toBe("That shortcut is reserved by your system.");
});

test("texts that can't be read are told, and English shows", () => {
	const log = vi.spyOn(debugLogger, "error").mockImplementation(() => {});
	findTextsIn({ resourcesPath: null, appPath: "/nowhere" });
	expect(changeLanguage("fr")).toBe("fr");
	expect(i18nMain.t("appMenu.file.title")).toBe("File");
	expect(log).toHaveBeenCalledOnce();
	log.mockRestore();
});
