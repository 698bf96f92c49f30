import type { AppBridge } from "#bridge/appBridge.ts";
import {
	jobProgress,
	replaceTranscriptionJobs,
	upsertTranscriptionJob,
} from "#renderer/notes/recordings/transcriptionJobStore.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { type ActiveBrew, brewFraction } from "#utils/brews/run/brewRuns.ts";
import { downloadFraction, meanFraction } from "#utils/catalogue/downloadProgress.ts";

/** Answers how to stop. */
export function followTranscriptions(
	main: Pick<AppBridge, "listTranscriptionJobs" | "onTranscriptionJobUpdated">,
): () => void {
	const stop = main.onTranscriptionJobUpdated(upsertTranscriptionJob);
	void main.listTranscriptionJobs({ activeOnly: true, limit: 100 }).then(
		({ jobs }) => replaceTranscriptionJobs(jobs),
		() => {}, // the next change tells of each job
	);
	return stop;
}

export const overallFraction = (
	jobs: readonly TranscriptionJob[],
	brews: readonly ActiveBrew[],
	downloads: readonly DownloadJob[],
): number | null =>
	meanFraction([...downloads.map(downloadFraction), ...jobs.map(jobProgress), ...brews.map(brewFraction)]);
