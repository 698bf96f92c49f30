import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { IntegrationPushPayload } from "#types/integrations.ts";
import { wholeNoteText } from "#utils/brews/wholeNoteText.ts";
import { refuseSelectionPush, type SelectionRefusal } from "#utils/integrations/selectionPush.ts";
import type { PushContent } from "./pushAdapters.ts";

type Words = Pick<PushContent, "title" | "markdown">;

/** What is sent: the stored text, or a passage that stands in it. */
export function readPushContent(
	store: Pick<DatabaseManager, "getNote" | "getBrewsForNote" | "getShownBrews">,
	payload: IntegrationPushPayload,
): Words | { refusal: SelectionRefusal | "NOT_FOUND" } {
	const note = store.getNote(
		payload.kind === "brew" || payload.kind === "selection" ? payload.noteId : payload.id,
	);
	if (!note || note.deleted_at) return { refusal: "NOT_FOUND" };
	const title = note.title || null;
	if (payload.kind === "brew") {
		const brew = store.getBrewsForNote(note.id).find(({ id }) => id === payload.id);
		return brew ? { title, markdown: brew.content } : { refusal: "NOT_FOUND" };
	}
	if (payload.kind === "selection") {
		const refusal = refuseSelectionPush(payload.markdown, note.content);
		return refusal ? { refusal } : { title, markdown: payload.markdown };
	}
	// What people write for themselves stays here, once there is a summary for the others.
	const [latest] = store.getShownBrews(note);
	return { title, markdown: note.enhanced_content || latest?.content || wholeNoteText(note, []) };
}
