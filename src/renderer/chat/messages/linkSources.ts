import type { Message } from "#renderer/chat/agent/chatMessage.ts";
import { collectCallTimes, linkCallTimeMarkers } from "#utils/chat/callTime.ts";
import { collectNoteCitations, linkNoteCitations } from "#utils/chat/citations.ts";

/** An answer whose markers are links, numbered like the list of its sources; while it grows, as they appear. */
export function linkSources({
	content,
	citations = collectNoteCitations(content),
	callSources,
}: Pick<Message, "content" | "citations" | "callSources">): string {
	const times = callSources?.map(({ seconds }) => seconds) ?? collectCallTimes(content);
	return linkCallTimeMarkers(linkNoteCitations(content, citations), times, citations.length);
}
