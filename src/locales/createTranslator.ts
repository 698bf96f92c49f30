import { createInstance, type i18n as Translator } from "i18next";
import en from "./en/translation.json";
import { PROMPTS_BY_LOCALE, type PromptBundle } from "./prompts.ts";
import { SUPPORTED_UI_LANGUAGES, type UiLanguage } from "./uiLanguages.ts";

/** "summaries_plural" is the form for other counts, which i18next looks for as "summaries_other". */
type CountForms<T> = {
	[K in keyof T as K extends `${infer Base}_plural` ? `${Base}_other` : K]: T[K] extends string
		? string
		: CountForms<T[K]>;
};
type Texts = CountForms<typeof en>;

declare module "i18next" {
	interface CustomTypeOptions {
		defaultNS: "translation";
		resources: { translation: Texts; prompts: PromptBundle };
	}
}

const withCountForms = (table: object): Texts =>
	JSON.parse(JSON.stringify(table).replaceAll('_plural":', '_other":'));

/** A language without a table shows English. */
const TRANSLATIONS_BY_LOCALE: Partial<Record<UiLanguage, object>> = { en };

/** Ready at once: all texts are in memory. */
export function createTranslator(
	language: UiLanguage,
	{ returnEmptyString }: { returnEmptyString: boolean },
): Translator {
	const translator = createInstance();
	const resources = Object.fromEntries(
		SUPPORTED_UI_LANGUAGES.map((code) => [
			code,
			{
				translation: withCountForms(TRANSLATIONS_BY_LOCALE[code] ?? {}),
				prompts: { ...PROMPTS_BY_LOCALE[code] },
			},
		]),
	);
	void translator.init({
		lng: language,
		fallbackLng: "en",
		supportedLngs: [...SUPPORTED_UI_LANGUAGES],
		load: "currentOnly",
		ns: ["translation", "prompts"],
		defaultNS: "translation",
		resources,
		initAsync: false,
		returnEmptyString,
		interpolation: { escapeValue: false },
	});
	return translator;
}
