import { cutText } from "#utils/lib/cutText.ts";
import { withoutQuotes } from "#utils/lib/withoutQuotes.ts";
import { isIntroduction } from "#utils/reasoning/isIntroduction.ts";
import { plainWords } from "#utils/reasoning/withoutFence.ts";
import { headingText } from "./headingText.ts";

const TITLE_SYSTEM_PROMPT =
	"Generate a concise 3-8 word title for these notes. Return ONLY the title text, nothing else — no quotes, no prefix, no explanation.";
const READ_CHARS = 2000;
const TITLE = "(?:title|titel|titre|título|titolo|заголовок|название|タイトル|标题|標題)";
const LABEL = new RegExp(`^${TITLE}\\s*[:：]\\s*`, "i");
/** "Here is a title for these notes: " */
const INTRODUCED = new RegExp(`^[^:：]*${TITLE}[^:：]*[:：]\\s*`, "i");
/** Of several that it offers. With one alone, "1. Mai" may be a day. */
const FIRST = /^1[.)]\s+(?=.*\n\s*2[.)])/;
/** A longer answer is no title. */
const MAX_TITLE_CHARS = 99;
/** A record, or a model that says what it can't do. */
const NO_TITLE =
	/^(?:\{|\[\s*["{[])|^(?:i['’]m sorry|sorry, )|^i (?:can['’]?t|cannot|am unable to) (?:\w+ )?(?:create|generate|give|help|make|provide|write)\b/i;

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
	const lines = plainWords(answer)
		.replace(FIRST, "")
		.split(/\s*\n\s*/);
	const line = lines.find((one) => !one.endsWith(":")) ?? lines[0] ?? "";
	return withoutQuotes(
		headingText(line)
			.replace(LABEL, "")
			.replace(INTRODUCED, (words) => (isIntroduction(words) ? "" : words))
			.replace(/:$/, ""),
	);
}
