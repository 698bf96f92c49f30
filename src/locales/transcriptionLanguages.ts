import registry from "./languageRegistry.json";

interface TranscriptionLanguage {
	code: string;
	label: string;
	flag: string;
	whisper: boolean;
	parakeet: boolean;
	assemblyai: boolean;
	instruction?: string;
}
export const TRANSCRIPTION_LANGUAGES: readonly TranscriptionLanguage[] = registry.languages;

const instructions = new Map(TRANSCRIPTION_LANGUAGES.map(({ code, instruction }) => [code, instruction]));

/** What a language model is told about the language of the speech. */
export function getLanguageInstruction(code: string | null | undefined): string {
	if (!code) return "";
	return instructions.get(code) ?? registry._genericTemplate.replace("{{code}}", () => code);
}

/** The language that speech engines receive; none lets them detect it. */
export function getBaseLanguageCode(code: string | null | undefined): string | undefined {
	return !code || code === "auto" ? undefined : code.split("-")[0];
}

/** Each code with and without its region. */
export const WHISPER_LANGUAGES: ReadonlySet<string> = new Set(
	TRANSCRIPTION_LANGUAGES.filter(({ whisper }) => whisper).flatMap(({ code }) => [code, code.split("-")[0]!]),
);
