import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import {
	jobProgress,
	replaceTranscriptionJobs,
	upsertTranscriptionJob,
} from "#renderer/notes/recordings/transcriptionJobStore.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { downloadFraction, meanFraction } from "#utils/catalogue/downloadProgress.ts";
import { putActive } from "#utils/lib/activeWork.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

type ActivityBridge = Pick<
	AppBridge,
	"listTranscriptionJobs" | "onTranscriptionJobUpdated" | "onAutoBrewStatus"
>;
const runningFirst = (one: AutoBrewStatus, other: AutoBrewStatus) =>
	Number(other.status === "processing") - Number(one.status === "processing") || one.noteId - other.noteId;

/** What the whole application works on beside its downloads, as the main process tells of it. */
export function createActivityQueue(main: ActivityBridge) {
	const store = createStore<{ brews: AutoBrewStatus[] }>(() => ({ brews: [] }));
	const listen = () => {
		const stop = joinStops([
			main.onTranscriptionJobUpdated(upsertTranscriptionJob),
			main.onAutoBrewStatus((brew) =>
				store.setState(({ brews }) => ({
					brews: putActive(brews, brew, ({ noteId }) => noteId).toSorted(runningFirst),
				})),
			),
		]);
		void main.listTranscriptionJobs({ activeOnly: true, limit: 100 }).then(
			({ jobs }) => replaceTranscriptionJobs(jobs),
			() => {}, // the next change tells of each job
		);
		return stop;
	};
	return { store, listen };
}

/** Null while nobody knows. The part that is named is still being worked on. */
export const brewProgress = ({ chunkIndex, chunkTotal = 0 }: AutoBrewStatus): number | null =>
	chunkIndex && chunkTotal > 1 ? Math.min(1, (chunkIndex - 1) / chunkTotal) : null;

export const overallFraction = (
	jobs: readonly TranscriptionJob[],
	brews: readonly AutoBrewStatus[],
	downloads: readonly DownloadJob[],
): number | null =>
	meanFraction([...downloads.map(downloadFraction), ...jobs.map(jobProgress), ...brews.map(brewProgress)]);
