/*
 * Answers the calls about actions, brews, and the recordings behind a note. The store does the
 * work and reports success in its result; the handlers here then tell those who must know:
 * noteChanges for a note whose content changed, the windows for an action, and the runner for
 * words that are already covered. Announcements follow a successful result, so a refused change
 * stays silent. The handlers that catch errors turn them into a logged failure through one shared
 * helper.
 */
import type { brews } from "#bridge/contract/brews.ts";
import type { keys } from "#bridge/contract/keys.ts";
import type { notes } from "#bridge/contract/notes.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { AutoBrewRunner } from "#helpers/brews/autoBrewRunner.ts";
import type { NoteChanges } from "#helpers/notes/noteChanges.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";
import type { Broadcasting } from "#helpers/windows/broadcast.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { resolveNoteTranscriptSlices } from "#utils/transcript/noteTranscript.ts";
import {
	existingSegmentsFromNoteTranscript,
	serializeTranscriptSegments,
} from "#utils/transcript/storedTranscript.ts";

export interface BrewsNeeds extends Pick<Broadcasting, "broadcastNextTurn"> {
	databaseManager: DatabaseManager;
	noteChanges: NoteChanges;
	recordingChanges: Pick<RecordingChanges, "changed">;
	autoBrewRunner: Pick<AutoBrewRunner, "beginAnew" | "cancelBrew" | "request" | "setPrefs" | "wordsRead">;
}

/** VeskTasks and brews. A brew is announced to nobody: the window that stored it shows it. */
export const brewsHandlers = (hub: BrewsNeeds) => {
	const { databaseManager: store, noteChanges } = hub;
	// Logs the error with the ids it concerns and gives the window a plain failure, so that the
	// call is answered and not rejected.
	const failed = (failure: string, error: unknown, about: object) => {
		debugLogger.error(failure, { ...about, error: errorMessage(error) });
		return { success: false as const, error: errorMessage(error) };
	};

	// The first group is handed over as it is: the arguments and results pass unchanged, and these
	// functions must not depend on `this` being the store.
	return {
		getActions: store.getActions,
		getAction: store.getAction,
		countNotesUsingAction: store.countNotesUsingAction,
		getBrew: store.getBrew,
		getBrewsForNote: store.getBrewsForNote,
		getUnreadBrewCounts: store.getUnreadBrewCounts,
		getTranscriptionsForNote: store.getTranscriptionsForNote,
		linkTranscriptionToNote: store.linkTranscriptionToNote,
		previewNoteRepair: store.previewNoteRepetitionRepair,
		getChatContextForNote: store.getChatContextForNote,

		createBrew: (noteId, actionId, actionName, content, hash, recordingId, readIds = []) => {
			const created = store.createBrew(noteId, actionId, actionName, content, hash, recordingId);
			// The runner is told which recordings this brew has read, but only once it is stored,
			// or their words would count as read without a brew to show for it. Without readIds
			// the list is empty.
			if (created.success) hub.autoBrewRunner.wordsRead(noteId, readIds);
			return created;
		},
		deleteBrew: (id) => {
			// The store names the notes that the deletion changed. They are announced here and
			// left out of the answer, which carries just the success.
			const { success, changed } = store.deleteBrew(id);
			for (const note of changed) noteChanges.changed(note);
			return { success };
		},
		updateBrew: (id, updates) => {
			const updated = store.updateBrew(id, updates);
			// One brew can stand in several notes, so each of them is announced.
			if (updated.success) for (const note of store.getNotesWithBrew(updated.brew)) noteChanges.changed(note);
			return updated;
		},

		createAction: (name, description, prompt, icon) => {
			const created = store.createAction(name, description, prompt, icon);
			if (created.success) hub.broadcastNextTurn("action-created", created.action);
			return created;
		},
		updateAction: (id, updates) => {
			const updated = store.updateAction(id, updates);
			if (updated.success) {
				// An update can end in a new action, which the store marks with forkedFrom.
				// Windows must then add an entry and not look for one to replace, so it is
				// announced as created.
				const event = updated.forkedFrom === undefined ? "action-updated" : "action-created";
				hub.broadcastNextTurn(event, updated.action);
			}
			return updated;
		},
		setDefaultAction: (id) => {
			const changed = store.setDefaultAction(id);
			if (changed.success) {
				// The action that loses the default is announced before the one that gains it, so
				// that a window applying the events in order doesn't end with the old one marked.
				// There may be no previous default.
				if (changed.previous) hub.broadcastNextTurn("action-updated", changed.previous);
				hub.broadcastNextTurn("action-updated", changed.action);
			}
			return changed;
		},
		deleteAction: (id) => {
			const deleted = store.deleteAction(id);
			if (deleted.success) hub.broadcastNextTurn("action-deleted", { id });
			return deleted;
		},

		markBrewsSeen: (noteId) => {
			// The id is turned into a number and must be a positive integer: "7" is taken as 7,
			// while 0, -1, 2.5 and "abc" are refused without asking the store.
			const id = Number(noteId);
			return Number.isInteger(id) && id > 0 ? store.markBrewsSeen(id) : { success: false, changed: 0 };
		},
		repairNoteRepetition: (noteId) => {
			const repair = store.repairNoteRepetition(noteId);
			// A repair can succeed without having found anything to change; then there is nothing
			// to announce.
			if (repair.success && repair.repaired && repair.note) noteChanges.changed(repair.note);
			return repair;
		},

		getNoteTranscriptSlices: (noteId) => {
			try {
				const note = store.getNote(noteId);
				if (!note) return { success: false, error: "note_not_found" };
				const recordings = store.getTranscriptionsForNote(noteId);
				// Plain text is what the owner has dictated, and belongs to recordings as lines do.
				const lines = existingSegmentsFromNoteTranscript(note.transcript);
				// The slices are worked out on this rewritten text and not on the stored one, so
				// the two are returned together. A caller that applied the slices to
				// note.transcript could cut in the wrong places.
				const transcript = serializeTranscriptSegments(lines);
				return { success: true, transcript, ...resolveNoteTranscriptSlices(transcript, recordings) };
			} catch (error) {
				return failed("Finding the recordings in a transcript failed", error, { noteId });
			}
		},
		moveTranscriptionToNote: (transcriptionId, noteId) => {
			try {
				const moved = store.moveTranscriptionToNote(transcriptionId, noteId);
				// A refused move goes back as the store worded it, before anything is announced.
				if (!moved.success) return moved;
				const { sourceNote, targetNote } = moved;
				// The target has gained words, so besides the change itself its brew is reported
				// as rewritten.
				noteChanges.changed(targetNote);
				noteChanges.brewRewritten(targetNote);
				// The recording may have belonged to no note before; then there is just the target
				// to deal with.
				if (sourceNote) {
					noteChanges.changed(sourceNote);
					hub.autoBrewRunner.wordsRead(sourceNote.id, []); // a summary that would only come for them doesn't
					hub.autoBrewRunner.beginAnew(sourceNote.id);
				}
				// Comes last, when both notes have been announced.
				hub.recordingChanges.changed(moved.transcription);
				return moved;
			} catch (error) {
				return failed("Moving a recording to another note failed", error, { transcriptionId, noteId });
			}
		},

		requestAutoBrew: async (noteId) => {
			try {
				// The await is needed: without it a rejection would pass by this catch and reach
				// the window unlogged.
				return await hub.autoBrewRunner.request(noteId);
			} catch (error) {
				return failed("A requested summary failed", error, { noteId });
			}
		},
		cancelAutoBrew: (noteId) => hub.autoBrewRunner.cancelBrew(noteId),
		syncNoteFormattingPreferences: (preferences) => {
			try {
				hub.autoBrewRunner.setPrefs(preferences);
				const brewsNewNotes = preferences.autoBrewNewNotesDefault;
				// Anything but a boolean leaves the stored default alone, so preferences that lack
				// the field don't reset it.
				if (typeof brewsNewNotes === "boolean") store.setDefaultAutoGenerateBrews(brewsNewNotes);
				store.setBrewContextDefaults(preferences);
				return { success: true };
			} catch (error) {
				return failed("Taking over the settings for brews failed", error, {});
			}
		},
	} satisfies HandlersOf<typeof brews> & Partial<HandlersOf<typeof keys> & HandlersOf<typeof notes>>;
};
