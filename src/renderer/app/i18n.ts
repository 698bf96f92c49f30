import { initReactI18next } from "react-i18next";
import { createTranslator } from "#locales/createTranslator.ts";
import { normalizeUiLanguage } from "#locales/uiLanguages.ts";

/**
 * This window's translator, ready before anything is drawn. The platform's language only bridges the time until the
 * main process, which keeps the language of record, has answered.
 */
export const i18n = createTranslator(
	normalizeUiLanguage(localStorage.getItem("uiLanguage") || navigator.language || navigator.languages[0]),
	{ returnEmptyString: true },
);
initReactI18next.init(i18n);

/** Screen readers speak it, and Japanese and Chinese texts get their own forms of shared characters. */
const tellPage = (language: string) => {
	document.documentElement.lang = language;
};
tellPage(i18n.language);
i18n.on("languageChanged", tellPage);
