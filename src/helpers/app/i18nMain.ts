import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { createTranslator } from "#locales/createTranslator.ts";
import { normalizeUiLanguage, type UiLanguage } from "#locales/uiLanguages.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { debugLogger } from "./debugLogger.ts";

let folders: string[] = [];

/** Tells where the application lies, and with it the texts of the languages other than English. */
export function findTextsIn({ resourcesPath, appPath }: Pick<ShellApp, "resourcesPath" | "appPath">): void {
	folders = [resourcesPath, appPath].filter((folder) => folder !== null);
}

/** One table is read in a few milliseconds. Built in like the English one, all of them would delay every start. */
function readTable(language: string): object {
	const files = folders.map((folder) => join(folder, "src", "locales", language, "translation.json"));
	return JSON.parse(readFileSync(files.find(existsSync) ?? `${files.at(-1)}`, "utf8"));
}

/** The main process's translator: tray, menus, window titles, message boxes and notices. */
export const i18nMain = createTranslator({ returnEmptyString: false, readTable });
i18nMain.on("failedLoading", (language: string, _, error: unknown) =>
	debugLogger.error("Texts could not be read", { language, error: errorMessage(error) }),
);

/** Switches at once. Answers the code that is now in force. */
export function changeLanguage(language: string | null | undefined): UiLanguage {
	const code = normalizeUiLanguage(language);
	if (code !== i18nMain.language) void i18nMain.changeLanguage(code);
	return code;
}
