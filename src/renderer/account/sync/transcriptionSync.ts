/*
 * Sends recordings to the cloud in batches, tells it of deletions and fetches recordings made
 * elsewhere. The client_transcription_id travels with each recording and joins the two sides: it
 * matches the cloud's answers to local rows and finds the local row during a pull. Once sent, a
 * local row is marked with the cloud's id, which later serves for deleting it. Batch failures are
 * logged by tryEach, and the next batch still runs.
 */
import type { TranscriptionItem } from "#types/store.ts";
import { chunksOf, pull, type SyncNeeds, tryEach } from "./syncSteps.ts";

/**
 * Also the page size of the pull, where a page with fewer rows ends the loop. With 250 recordings
 * to send, chunksOf makes batches of 100, 100 and 50.
 */
const TRANSCRIPTION_BATCH_SIZE = 100;

const newTranscription = (recording: TranscriptionItem) => ({
	client_transcription_id: recording.client_transcription_id,
	text: recording.text,
	raw_text: recording.raw_text,
	provider: recording.provider,
	model: recording.model,
	audio_duration_ms: recording.audio_duration_ms,
	status: recording.status,
	created_at: recording.created_at,
});

export const transcriptionSync = ({ bridge, cloud: { transcriptionsApi }, storage }: SyncNeeds) => ({
	pushPendingTranscriptions: async (): Promise<void> => {
		const pending = (await bridge.getPendingTranscriptions?.()) ?? [];
		// Recordings whose text is blank are left out of the batches, and so are not marked as
		// synced here.
		const chunks = chunksOf(
			pending.filter(({ text }) => text.trim()),
			TRANSCRIPTION_BATCH_SIZE,
		);
		await tryEach(chunks, "Transcription batch create failed:", async (recordings) => {
			const { created } = await transcriptionsApi.batchCreate(recordings.map(newTranscription));
			// Matched by client id and not by position, so the answer may come in another order or
			// lack some rows. A recording missing from it stays unmarked.
			for (const { client_transcription_id, id } of created) {
				const local = recordings.find((row) => row.client_transcription_id === client_transcription_id);
				if (local) await bridge.markTranscriptionSynced?.(local.id, id);
			}
		});
	},
	pushTranscriptionDeletes: async (): Promise<void> => {
		const deletes = (await bridge.getPendingTranscriptionDeletes?.()) ?? [];
		const chunks = chunksOf(deletes, TRANSCRIPTION_BATCH_SIZE);
		await tryEach(chunks, "Transcription batch delete failed:", async (recordings) => {
			// An empty array stands for a missing cloud id and flatMap drops it: "a", null, "b"
			// becomes "a", "b".
			const ids = recordings.flatMap(({ cloud_id }) => cloud_id ?? []);
			const { deleted } = await transcriptionsApi.batchDelete(ids);
			// The local row goes only when the cloud has named its id as deleted; otherwise it
			// stays.
			for (const { id, cloud_id } of recordings)
				if (cloud_id && deleted.includes(cloud_id)) await bridge.hardDeleteTranscription?.(id);
		});
	},
	pullTranscriptions: (): Promise<void> =>
		pull(
			{
				kind: "transcriptions",
				pageSize: TRANSCRIPTION_BATCH_SIZE,
				failure: "Transcription pull failed:",
				list: async (page) => (await transcriptionsApi.list(page)).transcriptions,
				find: (row) => bridge.getTranscriptionByClientId?.(row.client_transcription_id ?? ""),
				store: (row) => bridge.upsertTranscriptionFromCloud?.(row),
				remove: (id) => bridge.hardDeleteTranscription?.(id),
				// Replaces the comparison by time: a recording already here is not overwritten,
				// even by a newer cloud row, and one without text is not stored. Rows deleted in
				// the cloud are dealt with before this is asked.
				isWanted: (row, local) => !local && Boolean(row.text),
			},
			storage,
		),
	// A recording that has a cloud id already is not sent again. Unlike in the batches, a failure
	// here reaches the caller.
	pushTranscription: async (id: number): Promise<void> => {
		const recording = await bridge.getTranscriptionById(id);
		if (!recording || recording.cloud_id) return;
		const { id: cloudId } = await transcriptionsApi.create(newTranscription(recording));
		await bridge.markTranscriptionSynced?.(id, cloudId);
	},
});
