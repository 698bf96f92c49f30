import type { UiLanguage } from "./uiLanguages.ts";

const tables: Record<Exclude<UiLanguage, "en">, () => Promise<{ default: object }>> = {
	es: () => import("./es/translation.json"),
	fr: () => import("./fr/translation.json"),
	de: () => import("./de/translation.json"),
	pt: () => import("./pt/translation.json"),
	it: () => import("./it/translation.json"),
	ru: () => import("./ru/translation.json"),
	ja: () => import("./ja/translation.json"),
	"zh-CN": () => import("./zh-CN/translation.json"),
	"zh-TW": () => import("./zh-TW/translation.json"),
};

/** For windows: each table is a file of its own, so that they load no language but theirs. */
export const importTable = async (language: string): Promise<object> =>
	(await tables[language as keyof typeof tables]()).default;
