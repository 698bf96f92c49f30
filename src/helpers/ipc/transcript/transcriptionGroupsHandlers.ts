/*
 * Serves requests about groups of transcriptions. Reads hand over the store's own functions, while
 * writes go to the store first and then to recordingChanges, so that others hear only of what was
 * written. Deleting a group is left to recordingChanges entirely.
 */
import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";
import type { RecordingChanges } from "#helpers/transcript/recordingChanges.ts";

export interface TranscriptionGroupsNeeds {
	databaseManager: DatabaseManager;
	recordingChanges: RecordingChanges;
}

/**
 * The store's read functions are taken off their object here, so they must work without the store
 * as their `this`.
 */
export const transcriptionGroupsHandlers = ({
	databaseManager: store,
	recordingChanges,
}: TranscriptionGroupsNeeds) =>
	({
		getActiveTranscriptionGroup: store.getActiveGroup,
		getTranscriptionGroups: store.getGroups,
		getTranscriptionGroup: store.getGroupById,
		getGroupTranscriptions: store.getGroupTranscriptions,
		getLatestTranscriptionForGroup: store.getLatestTranscriptionForGroup,
		getTranscriptionsWithoutGroup: store.getTranscriptionsWithoutGroup,
		getLastTranscriptionTimestamp: store.getLastTranscriptionTimestamp,

		createTranscriptionGroup: (title) => {
			const created = store.createGroup(title);
			// Unlike the other writes there is no success check: a created group is taken to be in
			// the result.
			recordingChanges.groupAdded(created.group);
			return created;
		},
		updateTranscriptionGroup: (id, fields) => {
			const updated = store.updateGroup(id, fields);
			// The group is read only once success is known; a refused update is returned without
			// being announced.
			if (updated.success) recordingChanges.groupChanged(updated.group);
			return updated;
		},
		closeTranscriptionGroup: (id) => {
			const closed = store.closeGroup(id);
			if (closed.success) recordingChanges.groupClosed(closed.group);
			return closed;
		},
		deleteTranscriptionGroup: (id) => recordingChanges.deleteGroup(id),
		assignTranscriptionToGroup: (transcriptionId, groupId) => {
			const assigned = store.assignTranscriptionToGroup(transcriptionId, groupId);
			if (assigned.success) recordingChanges.changed(assigned.transcription);
			return assigned;
		},
		assignTranscriptionsToGroup: (ids, groupId) => {
			const affected = store.assignTranscriptionsToGroup(ids, groupId);
			// The whole list is announced once at least one row changed: with three ids and
			// affected at 2, all three are passed on. With 0 nothing is announced, yet the answer
			// is still a success.
			if (affected > 0) recordingChanges.assignedToGroup(ids, groupId);
			return { success: true, affected };
		},
	}) satisfies Partial<HandlersOf<typeof transcriptions>>;
