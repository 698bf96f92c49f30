import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { TRANSCRIPTION_LANGUAGES } from "#locales/transcriptionLanguages.ts";
import { Select, type SelectOption, type SelectProps } from "./Select.tsx";

/** Chinese is told apart by its script, not by its country. */
const SCRIPTS: Record<string, string> = { "zh-CN": "zh-Hans", "zh-TW": "zh-Hant" };

/** Named and sorted as in the interface's language. */
function spokenLanguages(language: string): SelectOption[] {
	const names = new Intl.DisplayNames(language, {
		type: "language",
		style: "short",
		languageDisplay: "standard",
	});
	const nameOf = (code: string) => {
		const name = names.of(SCRIPTS[code] ?? code) ?? code;
		return name.charAt(0).toLocaleUpperCase(language) + name.slice(1);
	};
	const { compare } = new Intl.Collator(language);
	return TRANSCRIPTION_LANGUAGES.filter(({ code }) => code !== "auto")
		.map(({ code, label, flag }) => ({ value: code, label: nameOf(code), flag, otherName: label }))
		.sort((one, other) => compare(one.label, other.label));
}

/** Offers the languages that can be transcribed, unless it is given others. */
export function LanguageSelector(
	props: Omit<SelectProps, "options"> & { options?: readonly SelectOption[] },
) {
	const { t, i18n } = useTranslation();
	const spoken = useMemo(() => spokenLanguages(i18n.language), [i18n.language]);
	const auto = { value: "auto", label: t("settings.language.autoDetect"), flag: "🌐" };
	return <Select options={[auto, ...spoken]} unknownFlag="🌐" {...props} />;
}
