/*
 * Gives the other speaker of a two-person note a name, taken from the invite unless the store
 * already knows one. The returned function takes a changed note's id and defers the work; the note
 * is then read afresh, so what counts is its state at that time. Participants and lines are
 * checked first, then the name is stored along with the rewritten transcript, and windows are told
 * last.
 */
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { OneOnOneAttendee } from "#types/meetings.ts";
import type { NoteItem } from "#types/store.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { nameVoice, otherVoice } from "#utils/transcript/otherVoice.ts";
import { otherParticipant } from "#utils/transcript/participants.ts";
import {
	existingSegmentsFromNoteTranscript,
	serializeTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";

type Accounts = Pick<DatabaseManager, "getGoogleAccounts">;
interface OneOnOneNeeds {
	databaseManager: Accounts &
		Pick<
			DatabaseManager,
			"getNote" | "getSpeakerMappings" | "setSpeakerMapping" | "updateNote" | "transaction"
		>;
	noteChanges: Pick<NoteChanges, "changed">;
	log?: Pick<Log, "info" | "warn">;
}

/** With whom a note's owner speaks, if it is one person. */
export const resolveOneOnOneOtherParticipant = (
	store: Accounts,
	participants: string | null,
): OneOnOneAttendee | null =>
	otherParticipant(
		participants,
		store.getGoogleAccounts().map(({ email }) => email),
	);

/**
 * Names the other voice of a conversation of two, once the note has both its participants and its lines: one other person
 * and one other voice belong together. Comes after the answer to whoever changed the note.
 */
export function createOneOnOneLabels({
	databaseManager: store,
	noteChanges,
	log = debugLogger,
}: OneOnOneNeeds) {
	const label = (noteId: number): void => {
		const note = store.getNote(noteId);
		const attendee = note && resolveOneOnOneOtherParticipant(store, note.participants);
		if (!note || note.deleted_at || !attendee) return;
		const segments = existingSegmentsFromNoteTranscript(note.transcript);
		const speaker = otherVoice(segments);
		if (!speaker) return;
		// A name that was stored for this voice before wins over the one in the invite.
		const known = store.getSpeakerMappings(noteId).find(({ speaker_id }) => speaker_id === speaker);
		const name = known?.display_name ?? attendee.displayName;
		const named = nameVoice(segments, speaker, name, known !== undefined);
		if (!named) return;
		// Mapping and transcript are written together or not at all, so the stored name and the
		// lines can't drift apart.
		const { note: updated } = store.transaction(() => {
			store.setSpeakerMapping(noteId, speaker, name);
			return store.updateNote(noteId, { transcript: serializeTranscriptSegments(named) });
		});
		if (!updated) return;
		noteChanges.changed(updated);
		log.info("Named the other voice on a 1-on-1 from the invite", { noteId, speakerId: speaker }, "speaker");
	};
	return ({ id: noteId }: Pick<NoteItem, "id">): void => {
		// Nobody waits for this turn any more, so an error must be caught here: it would otherwise
		// surface as an uncaught exception of the process.
		setImmediate(() => {
			try {
				label(noteId);
			} catch (error) {
				log.warn("Auto-label 1-on-1 failed", { noteId, error: errorMessage(error) }, "speaker");
			}
		});
	};
}
