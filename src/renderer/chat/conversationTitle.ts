import { cutText } from "#utils/lib/cutText.ts";
import { isPlaceholderNoteTitle } from "#utils/notes/isPlaceholderNoteTitle.ts";

const MAX_CHARS = 50;

/** A chat about a call is named like the call's note, once that has a name; others begin like their first question. */
export function conversationTitle(question: string, callTitle: string | null): string {
	if (callTitle && !isPlaceholderNoteTitle(callTitle)) return callTitle;
	return question.length > MAX_CHARS ? `${cutText(question, MAX_CHARS)}...` : question;
}
