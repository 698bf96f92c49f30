import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import type { Retranscription } from "#helpers/transcript/retranscription.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

/** Recordings that are transcribed again. */
export const transcriptionJobsHandlers = ({ retranscription }: { retranscription: Retranscription }) =>
	({
		retryTranscription: (id, settings) => retranscription.retry(id, settings),
		enqueueTranscriptionJob: ({ transcriptionId, id, settings, kind }) => {
			const recording = transcriptionId ?? id;
			if (!recording) return { success: false, error: "transcriptionId is required" };
			try {
				return retranscription.enqueue(recording, settings, kind);
			} catch (error) {
				return { success: false, error: errorMessage(error) };
			}
		},
		listTranscriptionJobs: (filter) => {
			try {
				return { success: true, jobs: retranscription.queue.list(filter) };
			} catch (error) {
				return { success: false, jobs: [], error: errorMessage(error) };
			}
		},
		cancelTranscriptionJob: (jobId) => {
			try {
				return retranscription.queue.cancel(jobId);
			} catch (error) {
				return { success: false, error: errorMessage(error) };
			}
		},
	}) satisfies Partial<HandlersOf<typeof transcriptions>>;
