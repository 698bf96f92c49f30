import { expect, test } from "vitest";
import type { ConversationPreview } from "#types/chat.ts";
import { groupConversationsByDate, previewOf, stepConversation } from "./conversationList.ts";

const now = new Date(2026, 2, 10, 12);
/** As the store writes it, which is in UTC. */
const at = (...parts: [day: number, hour?: number, minute?: number, second?: number]) =>
	new Date(2026, 2, ...parts).toISOString().slice(0, 19).replace("T", " ");
const rowsOf = (...times: string[]) =>
	groupConversationsByDate(
		times.map((updated_at, index) => ({ id: index + 1, updated_at }) as ConversationPreview),
		now,
	);

test("conversations stand under the day of their last message", () => {
	const rows = rowsOf(at(10, 0), at(9, 23, 59), at(9, 0), at(3, 0), at(2, 23, 59, 59), at(1));
	const said = rows.map((row) => (row.type === "header" ? row.group : row.data.id));
	expect(said).toEqual(["today", 1, "yesterday", 2, 3, "previousWeek", 4, "older", 5, 6]);
});

test.each([
	["from the last", 3, 1, 1],
	["from the first", 1, -1, 3],
	["from none, down", null, 1, 1],
	["from none, up", null, -1, 3],
	["from one that isn't listed", 9, 1, 1],
] as const)("the arrow keys go round: %s", (_case, active, step, expected) => {
	expect(stepConversation(rowsOf(at(10), at(9), at(8)), active, step)).toBe(expected);
	expect(stepConversation([], active, step)).toBeNull();
});

test("a preview has neither the marks of sources nor those of the text", () => {
	const last_message = "It is **sage**. [[note:7]]\n\n- Ask Mira [[t:1:02]]";
	expect(previewOf({ last_message } as ConversationPreview)).toBe("It is sage. Ask Mira");
});
