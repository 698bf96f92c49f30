/*
 * Gathers the downloads, transcriptions and summaries that are queued or running in one zustand
 * store, and works out how far they are. After listen is called, each event of the main process
 * passes through put, which adds, replaces or removes one entry. The functions for the shares hold
 * no state and work on whatever activity they get.
 */
import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { TranscriptionJob } from "#types/store.ts";

export interface Activity {
	downloads: DownloadJob[];
	jobs: TranscriptionJob[];
	brews: AutoBrewStatus[];
}
/**
 * All optional: what the bridge lacks is skipped, and a test can hand in a single method.
 */
type ActivityBridge = Partial<
	Pick<
		AppBridge,
		"listTranscriptionJobs" | "onTranscriptionJobUpdated" | "onDownloadJobUpdated" | "onAutoBrewStatus"
	>
>;

/** Keeps what still runs; whatever has ended leaves the list. */
function put<T>(list: T[], entry: T, idOf: (entry: T) => unknown, isActive: boolean): T[] {
	const place = list.findIndex((listed) => idOf(listed) === idOf(entry));
	// With an unknown entry place is -1, which no index equals, so the list stays as it was.
	if (!isActive) return list.filter((_, index) => index !== place);
	return place < 0 ? [...list, entry] : list.with(place, entry);
}

/** Background work of the whole application, as the main process tells of it. */
export function createActivityQueue(main: ActivityBridge) {
	const store = createStore<Activity>(() => ({ downloads: [], jobs: [], brews: [] }));
	const { setState } = store;
	const listen = () => {
		const removers = [
			main.onTranscriptionJobUpdated?.((job) => {
				const isActive = job.status === "queued" || job.status === "processing";
				// Sorting in place is fine here, because put returns a new array in all its
				// branches and the one in the store isn't touched.
				setState(({ jobs }) => ({
					jobs: put(jobs, job, ({ id }) => id, isActive).sort((a, b) => a.id - b.id),
				}));
			}),
			main.onDownloadJobUpdated?.((_event, job) => {
				const isActive = job.status === "queued" || job.status === "downloading";
				setState(({ downloads }) => ({ downloads: put(downloads, job, ({ id }) => id, isActive) }));
			}),
			main.onAutoBrewStatus?.((brew) => {
				const isActive = brew.status === "queued" || brew.status === "processing";
				// Known by its note, so there is at most one entry for each.
				setState(({ brews }) => ({ brews: put(brews, brew, ({ noteId }) => noteId, isActive) }));
			}),
		];
		// Asked after the listeners are attached, so no change falls between the two. The reply
		// replaces the whole list of jobs.
		void main.listTranscriptionJobs?.({ activeOnly: true }).then(
			({ jobs }) => setState({ jobs }),
			() => {}, // the next change tells of each job
		);
		return () => {
			for (const remove of removers) remove?.();
		};
	};
	return { store, listen };
}

/**
 * A total that is missing, 0 or 1 says nothing about progress and gives null. 3 of 4 gives 0.75,
 * and 5 of 4 is held at 1.
 */
const share = (done: number | null | undefined, total: number | null | undefined): number | null =>
	total && total > 1 ? Math.min(1, (done ?? 0) / total) : null;
export const fractionOf = {
	download: ({ receivedBytes, totalBytes }: DownloadJob) => share(receivedBytes, totalBytes),
	job: ({ progress_current, progress_total }: TranscriptionJob) => share(progress_current, progress_total),
	brew: ({ chunkIndex, chunkTotal }: AutoBrewStatus) => share(chunkIndex, chunkTotal),
};

/** Rows that don't know how far they are count as not begun; null when none knows. */
export function overallFraction({ downloads, jobs, brews }: Activity): number | null {
	const fractions = [
		...downloads.map(fractionOf.download),
		...jobs.map(fractionOf.job),
		...brews.map(fractionOf.brew),
	];
	// True for empty lists too, which keeps the division below from being 0 / 0.
	if (fractions.every((fraction) => fraction === null)) return null;
	// Divides by all rows, also those without a share: 0.5 and null give 0.25.
	return fractions.reduce<number>((sum, fraction) => sum + (fraction ?? 0), 0) / fractions.length;
}
