import type { AgentMessageItem } from "#types/chat.ts";

const CHUNK_SIZE = 5;
const CHUNK_OVERLAP = 2;
/** A single message at the end stands in the chunk before. */
const SHORTEST_CHUNK = 2;
/** More than a text model reads. */
const MAX_EMBEDDED_CHARACTERS = 1500;

/** What stands for a note: its summary where there is one. */
export const noteEmbedText = (title: string, content: string, enhancedContent?: string | null): string =>
	`${title}\n${enhancedContent || content}`.slice(0, MAX_EMBEDDED_CHARACTERS);

export interface ConversationChunk {
	chunkIndex: number;
	text: string;
}

/** A conversation in overlapping pieces, so that a search by meaning finds what was said in the middle of it. */
export function chunkConversation(
	title: string,
	messages: readonly Pick<AgentMessageItem, "role" | "content">[],
): ConversationChunk[] {
	const said = messages.filter(({ role }) => role !== "system");
	const chunks: ConversationChunk[] = [];
	for (let start = 0; start < said.length; start += CHUNK_SIZE - CHUNK_OVERLAP) {
		const window = said.slice(start, start + CHUNK_SIZE);
		if (start > 0 && (window.length < SHORTEST_CHUNK || said.length <= CHUNK_SIZE)) break;
		const lines = [title, ...window.map(({ role, content }) => `${role}: ${content}`)];
		chunks.push({ chunkIndex: chunks.length, text: lines.join("\n").slice(0, MAX_EMBEDDED_CHARACTERS) });
	}
	return chunks;
}
