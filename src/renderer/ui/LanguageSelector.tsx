import { TRANSCRIPTION_LANGUAGES } from "#locales/transcriptionLanguages.ts";
import { Select, type SelectOption, type SelectProps } from "./Select.tsx";

const spoken: readonly SelectOption[] = TRANSCRIPTION_LANGUAGES.map(({ code, label, flag }) => ({
	value: code,
	label,
	flag,
}));

/** Offers the languages that can be transcribed, unless it is given others. */
export function LanguageSelector(
	props: Omit<SelectProps, "options"> & { options?: readonly SelectOption[] },
) {
	return <Select options={spoken} unknownFlag="🌐" {...props} />;
}
