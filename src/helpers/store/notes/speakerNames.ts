/*
 * Stores, lists and deletes the display names of speakers in speaker_mappings, where a row is
 * found by note id and speaker id together. Every function runs a single statement through
 * ctx.attempt and keeps nothing in memory, so a read goes to the table and sees the last write.
 */
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type { SpeakerMapping } from "#types/store.ts";

export type SpeakerNamesStore = ReturnType<typeof speakerNamesStore>;

/** Names that people gave the speakers of one note; an id means nothing in another. */
export const speakerNamesStore = (ctx: StoreContext) => ({
	setSpeakerMapping: ctx.attempt(
		"Error setting speaker mapping",
		"database",
		(noteId: number, speakerId: string, displayName: string) => {
			ctx
				.sql("INSERT OR REPLACE INTO speaker_mappings (note_id, speaker_id, display_name) VALUES (?, ?, ?)")
				.run(noteId, speakerId, displayName);
			return { success: true as const };
		},
	),

	getSpeakerMappings: ctx.attempt("Error getting speaker mappings", "database", (noteId: number) =>
		ctx.sql<SpeakerMapping>("SELECT * FROM speaker_mappings WHERE note_id = ?").all(noteId),
	),

	removeSpeakerMapping: ctx.attempt(
		"Error removing speaker mapping",
		"database",
		(noteId: number, speakerId: string) => {
			ctx.sql("DELETE FROM speaker_mappings WHERE note_id = ? AND speaker_id = ?").run(noteId, speakerId);
			// Also the answer when the pair had no row.
			return { success: true as const };
		},
	),
});
