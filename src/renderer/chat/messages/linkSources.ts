import type { Message } from "#renderer/chat/agent/chatMessage.ts";
import { collectCallTimes, linkCallTimeMarkers } from "#utils/chat/callTime.ts";
import { collectNoteCitations, linkNoteCitations } from "#utils/chat/citations.ts";

/** Where a badge follows a word it stands against it; the blank after a list's mark stays. */
const BLANK_BEFORE_BADGE = /(?<!^[ \t]*(?:[-*+>]|#{1,6}|\d{1,9}[.)])) (?=\[\d+\]\(note:)/gm;

/** Badges stand for sources that were checked. A link that the model has written itself isn't one of them. */
const OWN_LINK = /( ?)(?:\[([^[\]]*)\]\(\s*<?(?:note|calltime):[^()]*\)|<(?:note|calltime):[^<>]*>)/gi;
const withoutOwnLinks = (text: string): string =>
	text.replace(OWN_LINK, (_link, blank: string, name = "") => (/^\d*$/.test(name) ? "" : blank + name));

/** An answer whose markers are links, numbered like the list of its sources; while it grows, as they appear. */
export function linkSources({
	content,
	citations = collectNoteCitations(content),
	callSources,
}: Pick<Message, "content" | "citations" | "callSources">): string {
	const times = callSources?.map(({ seconds }) => seconds) ?? collectCallTimes(content);
	const linked = linkNoteCitations(withoutOwnLinks(content), citations).replace(BLANK_BEFORE_BADGE, "");
	return linkCallTimeMarkers(linked, times, citations.length);
}
