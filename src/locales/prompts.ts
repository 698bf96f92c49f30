import de from "./de/prompts.json";
import en from "./en/prompts.json";
import es from "./es/prompts.json";
import fr from "./fr/prompts.json";
import it from "./it/prompts.json";
import ja from "./ja/prompts.json";
import pt from "./pt/prompts.json";
import ru from "./ru/prompts.json";
import type { UiLanguage } from "./uiLanguages.ts";
import zhCn from "./zh-CN/prompts.json";
import zhTw from "./zh-TW/prompts.json";

export interface PromptBundle {
	cleanupPrompt: string;
	fullPrompt: string;
	dictionarySuffix: string;
}
export const PROMPTS_BY_LOCALE: Record<UiLanguage, PromptBundle> = {
	en,
	es,
	fr,
	de,
	pt,
	it,
	ru,
	ja,
	"zh-CN": zhCn,
	"zh-TW": zhTw,
};

/** Through a function, because "$&" in a name would otherwise copy a piece of the prompt. */
export const insertAgentName = (prompt: string, name: string): string =>
	prompt.replaceAll("{{agentName}}", () => name);
