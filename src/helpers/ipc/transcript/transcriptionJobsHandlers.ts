/*
 * Passes requests to edit or repeat a transcription on to one Retranscription object. Speech
 * settings go through readChoice first, with missing settings read as an empty object. The three
 * handlers for queued jobs turn a thrown error into a failed answer with its message.
 */
import type { transcriptions } from "#bridge/contract/transcriptions.ts";
import type { HandlersOf } from "#bridge/define.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { Retranscription } from "#helpers/transcript/retranscription.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { readChoice } from "#utils/speech/speechChoice.ts";

/** Recordings that are transcribed again. */
export const transcriptionJobsHandlers = ({ retranscription }: { retranscription: Retranscription }) =>
	({
		/** The window that asks takes the row from the answer. */
		updateTranscriptionText: (id, text, rawText) => {
			const failure = "Failed to update transcription text";
			return attempt(debugLogger, { failure, scope: "audio-storage", about: { id } }, () => ({
				success: true as const,
				transcription: retranscription.updateText(id, text, rawText),
			}));
		},
		takeWordsIntoNote: (id, words) => {
			// The former value goes back with the answer; a falsy one is reported as failure.
			const former = retranscription.takeWords(id, words);
			return former ? { success: true, former } : { success: false };
		},
		// An error thrown here goes on to the caller, unlike in the job handlers below.
		retryTranscription: (id, settings) => retranscription.retry(id, readChoice(settings ?? {})),
		enqueueTranscriptionJob: ({ transcriptionId, id, settings, kind }) => {
			// The fallback to id happens only on null or undefined. A transcriptionId of 0 is
			// therefore kept and then refused by the next check, even if id is 5.
			const recording = transcriptionId ?? id;
			if (!recording) return { success: false, error: "transcriptionId is required" };
			try {
				return retranscription.enqueue(recording, readChoice(settings ?? {}), kind);
			} catch (error) {
				return { success: false, error: errorMessage(error) };
			}
		},
		listTranscriptionJobs: (filter) => {
			try {
				return { success: true, jobs: retranscription.queue.list(filter) };
			} catch (error) {
				// The empty list keeps the jobs field present, so a caller can go through it on
				// failure too.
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
