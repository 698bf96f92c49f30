import { getBaseLanguageCode } from "#locales/transcriptionLanguages.ts";

/** The older models take one of each. These refuse a list that comes beside its former field, and terms with other signs. */
const TAKES_LISTS = /^gpt-(live-)?transcribe/;

/** What OpenAI's models are told of the speech that follows; `prompt` is the custom dictionary. */
export function openAiHints(
	model: string,
	{ language, prompt = "" }: { language?: string; prompt?: string },
): Record<string, string | string[]> {
	const code = getBaseLanguageCode(language);
	if (!TAKES_LISTS.test(model)) return { ...(code && { language: code }), ...(prompt && { prompt }) };
	const keywords = prompt.split(", ").flatMap((term) => term.replace(/[<>\s]+/g, " ").trim() || []);
	return { ...(code && { languages: [code] }), ...(keywords.length > 0 && { keywords }) };
}
