import { cutText } from "#utils/lib/cutText.ts";

const TITLE_SYSTEM_PROMPT =
	"Generate a concise 3-8 word title for these notes. Return ONLY the title text, nothing else — no quotes, no prefix, no explanation.";
const READ_CHARS = 2000;
/** A longer answer is no title. */
const MAX_TITLE_CHARS = 99;

/** A title for a text; empty when the model has none. */
export async function generateTitle(
	text: string,
	ask: (text: string, systemPrompt: string) => Promise<string>,
): Promise<string> {
	const answer = await ask(cutText(text, READ_CHARS), TITLE_SYSTEM_PROMPT);
	const title = answer.trim().replace(/^["']|["']$/g, "");
	return title.length <= MAX_TITLE_CHARS ? title : "";
}
