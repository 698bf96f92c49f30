import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { Broadcasting } from "#helpers/ipc/broadcast.ts";
import type { DatabaseManager } from "#helpers/store/databaseManager.ts";

export interface TranscriptionGroupsNeeds extends Broadcasting {
	databaseManager: DatabaseManager;
}

export const transcriptionGroupsHandlers = (hub: TranscriptionGroupsNeeds) => {
	const { databaseManager: store } = hub;

	return {
		getActiveTranscriptionGroup: store.getActiveGroup,
		getTranscriptionGroups: store.getGroups,
		getTranscriptionGroup: store.getGroupById,
		getGroupTranscriptions: store.getGroupTranscriptions,
		getLatestTranscriptionForGroup: store.getLatestTranscriptionForGroup,
		getTranscriptionsWithoutGroup: store.getTranscriptionsWithoutGroup,
		getLastTranscriptionTimestamp: store.getLastTranscriptionTimestamp,

		createTranscriptionGroup: (title) => {
			const created = store.createGroup(title);
			hub.broadcastNextTurn("transcription-group-created", created.group);
			return created;
		},
		updateTranscriptionGroup: (id, fields) => {
			const updated = store.updateGroup(id, fields);
			if (updated.success) hub.broadcastNextTurn("transcription-group-updated", updated.group);
			return updated;
		},
		closeTranscriptionGroup: (id) => {
			const closed = store.closeGroup(id);
			if (closed.success) hub.broadcastNextTurn("transcription-group-closed", closed.group);
			return closed;
		},
		deleteTranscriptionGroup: (id) => {
			const deleted = store.deleteGroup(id);
			if (deleted.success) hub.broadcastNextTurn("transcription-group-deleted", { id });
			return deleted;
		},
		assignTranscriptionToGroup: (transcriptionId, groupId) => {
			const assigned = store.assignTranscriptionToGroup(transcriptionId, groupId);
			if (assigned.success) hub.broadcastNextTurn("transcription-updated", assigned.transcription);
			return assigned;
		},
		assignTranscriptionsToGroup: (ids, groupId) => {
			const affected = store.assignTranscriptionsToGroup(ids, groupId);
			if (affected > 0) hub.broadcastToWindows("transcriptions-assigned-to-group", { ids, groupId });
			return { success: true, affected };
		},
	} satisfies Partial<HandlersOf<typeof transcriptions>>;
};
