export const SUPPORTED_UI_LANGUAGES = [
	"en",
	"es",
	"fr",
	"de",
	"pt",
	"it",
	"ru",
	"ja",
	"zh-CN",
	"zh-TW",
] as const;
export type UiLanguage = (typeof SUPPORTED_UI_LANGUAGES)[number];

const findLanguage = (code: string): UiLanguage | undefined =>
	SUPPORTED_UI_LANGUAGES.find((language) => language.toLowerCase() === code.toLowerCase());

/** Every language passes here before it is stored, sent or shown; what we don't speak becomes English. */
export function normalizeUiLanguage(language?: string | null): UiLanguage {
	const code = (language ?? "").trim();
	const base = code.split(/[-_]/)[0]!;
	return findLanguage(code.replace("_", "-")) ?? findLanguage(base) ?? "en";
}
