import type { ConversationPreview } from "#types/chat.ts";
import { linkCallTimeMarkers } from "#utils/chat/callTime.ts";
import { linkNoteCitations } from "#utils/chat/citations.ts";
import { toNotePreviewText } from "#utils/notes/toNotePreviewText.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

const DAYS = { today: 0, yesterday: 1, previousWeek: 7 };
export type DateGroup = keyof typeof DAYS | "older";
export type ConversationListRow =
	{ type: "header"; group: DateGroup } | { type: "conversation"; data: ConversationPreview };

/** Its last message in one line, without the marks of its sources. */
export const previewOf = ({ last_message }: ConversationPreview): string =>
	toNotePreviewText(linkCallTimeMarkers(linkNoteCitations(last_message ?? "", []), []));

/** Headings before the conversations of today, of yesterday, of the week before and of the time before that. */
export function groupConversationsByDate(
	conversations: readonly ConversationPreview[],
	now = new Date(),
): ConversationListRow[] {
	const startOf = (daysAgo: number) =>
		new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo).getTime();
	const starts = Object.entries(DAYS).map(
		([group, daysAgo]) => [group as DateGroup, startOf(daysAgo)] as const,
	);
	let last: DateGroup | null = null;
	return conversations.flatMap((data): ConversationListRow[] => {
		const time = parseStoreTime(data.updated_at).getTime();
		const group = starts.find(([, start]) => time >= start)?.[0] ?? "older";
		const isNew = group !== last;
		last = group;
		return [...(isNew ? [{ type: "header", group } as const] : []), { type: "conversation", data }];
	});
}

/** The row that an arrow key opens; round and round. */
export function stepConversation(
	rows: readonly ConversationListRow[],
	activeId: number | null,
	step: 1 | -1,
): number | null {
	const ids = rows.flatMap((row) => (row.type === "conversation" ? row.data.id : []));
	const place = activeId === null ? -1 : ids.indexOf(activeId);
	const next = place < 0 ? (step > 0 ? 0 : ids.length - 1) : (place + step + ids.length) % ids.length;
	return ids[next] ?? null;
}
