import { cutText } from "#utils/lib/cutText.ts";
import { withoutQuotes } from "#utils/lib/withoutQuotes.ts";
import { plainWords } from "#utils/reasoning/withoutFence.ts";
import { headingText } from "./headingText.ts";

const TITLE_SYSTEM_PROMPT =
	"Generate a concise 3-8 word title for these notes. Return ONLY the title text, nothing else — no quotes, no prefix, no explanation.";
const READ_CHARS = 2000;
const LABEL = /^(?:title|titel|titre|título|titolo|заголовок|название|タイトル|标题|標題)\s*[:：]\s*/i;
/** A longer answer is no title. */
const MAX_TITLE_CHARS = 99;
/** A record, or a model that says what it can't do. */
const NO_TITLE = /^[{[]|^(?:i['’]m sorry|sorry\b|i (?:can['’]?t|cannot|am unable)\b)/i;

/** A title for a text; empty when the model has none. */
export async function generateTitle(
	text: string,
	ask: (text: string, systemPrompt: string) => Promise<string>,
): Promise<string> {
	const title = titleIn(await ask(cutText(text, READ_CHARS), TITLE_SYSTEM_PROMPT));
	return title.length <= MAX_TITLE_CHARS && !NO_TITLE.test(title) ? title : "";
}

/** Models like to dress it up. */
function titleIn(answer: string): string {
	const lines = plainWords(answer).split(/\s*\n\s*/);
	const line = lines.find((one) => !one.endsWith(":")) ?? "";
	return withoutQuotes(headingText(line).replace(LABEL, ""));
}
