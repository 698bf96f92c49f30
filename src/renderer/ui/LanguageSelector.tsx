import { useTranslation } from "react-i18next";
import { TRANSCRIPTION_LANGUAGES } from "#locales/transcriptionLanguages.ts";
import { Select, type SelectOption, type SelectProps } from "./Select.tsx";

const LANGUAGES: readonly SelectOption[] = TRANSCRIPTION_LANGUAGES.map(({ code, label, flag }) => ({
	value: code,
	label,
	flag,
}));

/** Offers the languages that can be transcribed, unless it is given others. */
export function LanguageSelector(
	props: Omit<SelectProps, "options"> & { options?: readonly SelectOption[] },
) {
	const { t } = useTranslation();
	const spoken = LANGUAGES.map((language) =>
		language.value === "auto" ? { ...language, label: t("settings.language.autoDetect") } : language,
	);
	return <Select options={spoken} unknownFlag="🌐" {...props} />;
}
