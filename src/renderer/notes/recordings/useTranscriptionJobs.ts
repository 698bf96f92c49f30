/*
 * Asks over the bridge for a recording to be transcribed again or for a job to be cancelled, and
 * shows a toast when the request fails. A job that comes with the answer goes into the shared
 * store, from which lists and cards draw.
 */
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { getCurrentTranscriptionSettings } from "#renderer/dictation/routes/transcriptionSettings.ts";
import { retryFailure } from "#renderer/notices/workNotices.ts";
import { useToast } from "#renderer/ui/toasts/ToastProvider.tsx";
import { settle } from "#utils/lib/settle.ts";
import { upsertTranscriptionJob } from "./transcriptionJobStore.ts";

/** Both only ask: the job itself tells what becomes of it. */
export function useTranscriptionJobs() {
	const { t } = useTranslation();
	const { toast } = useToast();
	return {
		retranscribe: async (transcriptionId: number): Promise<void> => {
			// Read when asked, not when rendered, so the job gets the settings of that moment.
			const settings = getCurrentTranscriptionSettings();
			const answer = await settle(
				bridge.enqueueTranscriptionJob({ transcriptionId, settings, kind: "retranscribe" }),
			);
			// The answer may come after the job has already ended; the store then ignores it, so
			// it can't be listed as running.
			if (!answer.success) toast(retryFailure(answer.error));
			else if (answer.job) upsertTranscriptionJob(answer.job);
		},
		/** Answers whether it will end. */
		cancel: async (jobId: number): Promise<boolean> => {
			const { success, error: description } = await settle(bridge.cancelTranscriptionJob(jobId));
			if (!success) toast({ title: t("notes.recordings.cancelFailed"), description, variant: "destructive" });
			return success;
		},
	};
}
