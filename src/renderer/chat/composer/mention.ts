import type { ChatAttachment } from "#types/chat.ts";
import { isWrittenWithoutBlanks } from "#utils/lib/isWrittenWithoutBlanks.ts";
import type { NoteCandidate } from "./noteCandidates.ts";

interface Mention {
	/** Where its "@" stands. */
	start: number;
	/** What stands between that and the caret. */
	query: string;
}
const MAX_QUERY_CHARS = 40;
const MENTIONED_NOTES = 5;

/** The note that somebody is naming: "@" at the start of a word, and what follows it. Wide keyboards write "＠". */
export function findMentionAtCaret(text: string, caret: number): Mention | null {
	if (caret === 0) return null;
	const start = Math.max(text.lastIndexOf("@", caret - 1), text.lastIndexOf("＠", caret - 1));
	const before = text[start - 1] ?? "";
	if (start < 0 || (/\S/.test(before) && !isWrittenWithoutBlanks(before))) return null;
	const query = text.slice(start + 1, caret);
	return query.length > MAX_QUERY_CHARS || /^\s|[\r\n]|\s\s/.test(query) ? null : { start, query };
}

/** The text without it, and where the caret is then. */
export function removeMentionText(text: string, { start, query }: Mention, caret: number) {
	const before = text.slice(0, start);
	const after = text.slice(Math.max(caret, start + 1 + query.length));
	return { text: before + (before.endsWith(" ") ? after.replace(/^ /, "") : after), caret: start };
}

export const buildMentionOptions = (
	candidates: readonly NoteCandidate[],
	untitled: string,
): ChatAttachment[] =>
	candidates.slice(0, MENTIONED_NOTES).flatMap(({ id, title, hasSummary, hasTranscript }) => {
		const of = { noteId: id, title: title || untitled };
		return [
			{ ...of, part: "note" },
			...(hasSummary ? [{ ...of, part: "summary" } as const] : []),
			...(hasTranscript ? [{ ...of, part: "transcript" } as const] : []),
		];
	});
