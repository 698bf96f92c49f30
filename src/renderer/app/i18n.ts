import { initReactI18next } from "react-i18next";
import { createTranslator } from "#locales/createTranslator.ts";
import { importTable } from "#locales/importTable.ts";
import { normalizeUiLanguage } from "#locales/uiLanguages.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { logger } from "./logger.ts";

export const i18n = createTranslator({ returnEmptyString: true, readTable: importTable });
initReactI18next.init(i18n);
i18n.on("failedLoading", (language: string, _, error: unknown) =>
	logger.error("Texts could not be loaded", { language, error: errorMessage(error) }, "settings"),
);

/** Screen readers speak it, and Japanese and Chinese texts get their own forms of shared characters. */
const tellPage = (language: string) => {
	document.documentElement.lang = language;
};
i18n.on("languageChanged", tellPage);

/**
 * Nothing is drawn before. The platform's language only bridges the time until the main process, which keeps the language
 * of record, has answered.
 */
export const textsAreThere: Promise<unknown> = i18n.changeLanguage(
	normalizeUiLanguage(localStorage.getItem("uiLanguage") || navigator.language || navigator.languages[0]),
);
