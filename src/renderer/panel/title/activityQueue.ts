import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

export interface Activity {
	downloads: DownloadJob[];
	jobs: TranscriptionJob[];
	brews: AutoBrewStatus[];
}
type ActivityBridge = Pick<
	AppBridge,
	| "listTranscriptionJobs"
	| "getDownloadJobs"
	| "onTranscriptionJobUpdated"
	| "onDownloadJobUpdated"
	| "onAutoBrewStatus"
>;

const RUNNING = ["processing", "downloading"];
const isRunning = ({ status }: { status: string }): boolean => RUNNING.includes(status);
const isActive = (work: { status: string }): boolean => work.status === "queued" || isRunning(work);

/** Keeps what still runs; whatever has ended leaves the list. A late message doesn't put running work back into the queue. */
function put<T extends { status: string }>(list: T[], entry: T, idOf: (entry: T) => unknown): T[] {
	const listed = list.find((other) => idOf(other) === idOf(entry));
	if (!isActive(entry)) return list.filter((other) => other !== listed);
	if (!listed) return [...list, entry];
	return isRunning(listed) && !isRunning(entry) ? list : list.with(list.indexOf(listed), entry);
}
const byId = (one: TranscriptionJob, other: TranscriptionJob) => one.id - other.id;
const byStart = (one: DownloadJob, other: DownloadJob) => one.startedAt - other.startedAt;
const runningFirst = (one: AutoBrewStatus, other: AutoBrewStatus) =>
	Number(isRunning(other)) - Number(isRunning(one)) || one.noteId - other.noteId;

/** Background work of the whole application, as the main process tells of it. */
export function createActivityQueue(main: ActivityBridge) {
	const store = createStore<Activity>(() => ({ downloads: [], jobs: [], brews: [] }));
	const { setState } = store;
	const listen = () => {
		const stop = joinStops([
			main.onTranscriptionJobUpdated((job) =>
				setState(({ jobs }) => ({ jobs: put(jobs, job, ({ id }) => id).toSorted(byId) })),
			),
			main.onDownloadJobUpdated((_event, job) =>
				setState(({ downloads }) => ({ downloads: put(downloads, job, ({ id }) => id).toSorted(byStart) })),
			),
			main.onAutoBrewStatus((brew) =>
				setState(({ brews }) => ({ brews: put(brews, brew, ({ noteId }) => noteId).toSorted(runningFirst) })),
			),
		]);
		const ignore = () => {}; // the next change tells of each job
		void main
			.listTranscriptionJobs({ activeOnly: true, limit: 100 })
			.then(({ jobs }) => setState({ jobs: jobs.filter(isActive).toSorted(byId) }), ignore);
		void main
			.getDownloadJobs()
			.then((downloads) => setState({ downloads: downloads.filter(isActive).toSorted(byStart) }), ignore);
		return stop;
	};
	return { store, listen };
}

const share = (done: number | null | undefined, total: number | null | undefined): number | null =>
	total && total > 1 ? Math.min(1, (done ?? 0) / total) : null;
export const fractionOf = {
	download: ({ receivedBytes, totalBytes }: DownloadJob) => share(receivedBytes, totalBytes),
	job: ({ progress_current, progress_total }: TranscriptionJob) => share(progress_current, progress_total),
	/** The part that is named is still being worked on. */
	brew: ({ chunkIndex, chunkTotal }: AutoBrewStatus) =>
		chunkIndex ? share(chunkIndex - 1, chunkTotal) : null,
};

/** Rows that don't know how far they are count as not begun; null when none knows. */
export function overallFraction({ downloads, jobs, brews }: Activity): number | null {
	const fractions = [
		...downloads.map(fractionOf.download),
		...jobs.map(fractionOf.job),
		...brews.map(fractionOf.brew),
	];
	if (fractions.every((fraction) => fraction === null)) return null;
	return fractions.reduce<number>((sum, fraction) => sum + (fraction ?? 0), 0) / fractions.length;
}
