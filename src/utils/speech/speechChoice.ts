import type { TranscriptionSettingsSnapshot } from "#types/inference.ts";
import { type SpeechHearer, settingsOf, whoHears } from "./whoHears.ts";

/** Who recognises, and what helps them. */
export interface SpeechChoice {
	hearer: SpeechHearer;
	/** A base code such as "en"; absent: detected. */
	language?: string;
	/** Words that should be spelled right. */
	initialPrompt?: string;
}

/** As windows send it, and jobs are stored. */
export function readChoice(settings: Partial<TranscriptionSettingsSnapshot>): SpeechChoice {
	const { preferredLanguage = "auto" } = settings;
	const language = preferredLanguage === "auto" ? undefined : preferredLanguage.split("-")[0];
	return { hearer: whoHears(settings), language };
}
export const writeChoice = ({ hearer, language }: SpeechChoice) => ({
	...settingsOf(hearer),
	preferredLanguage: language,
});
