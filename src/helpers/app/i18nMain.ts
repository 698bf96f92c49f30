import { createTranslator } from "#locales/createTranslator.ts";
import { normalizeUiLanguage, type UiLanguage } from "#locales/uiLanguages.ts";

/** The main process's translator: tray, menus, window titles, message boxes and notices. */
export const i18nMain = createTranslator(normalizeUiLanguage(process.env.UI_LANGUAGE), {
	returnEmptyString: false,
});

/** Switches at once, since all texts are in memory. Answers the code that is now in force. */
export function changeLanguage(language: string | null | undefined): UiLanguage {
	const code = normalizeUiLanguage(language);
	if (code !== i18nMain.language) void i18nMain.changeLanguage(code);
	return code;
}
