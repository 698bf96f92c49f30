import { createStore } from "zustand/vanilla";
import type { AppBridge } from "#bridge/appBridge.ts";
import type { AutoBrewStatus } from "#types/brews.ts";
import type { DownloadJob } from "#types/downloads.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { downloadFraction, meanFraction } from "#utils/catalogue/downloadProgress.ts";
import { joinStops } from "#utils/lib/joinStops.ts";

interface Activity {
	jobs: TranscriptionJob[];
	brews: AutoBrewStatus[];
}
type ActivityBridge = Pick<
	AppBridge,
	"listTranscriptionJobs" | "onTranscriptionJobUpdated" | "onAutoBrewStatus"
>;

const isRunning = ({ status }: { status: string }): boolean => status === "processing";
const isActive = (work: { status: string }): boolean => work.status === "queued" || isRunning(work);

/** Keeps what still runs; whatever has ended leaves the list. A late message doesn't put running work back into the queue. */
function put<T extends { status: string }>(list: T[], entry: T, idOf: (entry: T) => unknown): T[] {
	const listed = list.find((other) => idOf(other) === idOf(entry));
	if (!isActive(entry)) return list.filter((other) => other !== listed);
	if (!listed) return [...list, entry];
	return isRunning(listed) && !isRunning(entry) ? list : list.with(list.indexOf(listed), entry);
}
const byId = (one: TranscriptionJob, other: TranscriptionJob) => one.id - other.id;
const runningFirst = (one: AutoBrewStatus, other: AutoBrewStatus) =>
	Number(isRunning(other)) - Number(isRunning(one)) || one.noteId - other.noteId;

/** What the whole application works on beside its downloads, as the main process tells of it. */
export function createActivityQueue(main: ActivityBridge) {
	const store = createStore<Activity>(() => ({ jobs: [], brews: [] }));
	const { setState } = store;
	const listen = () => {
		const stop = joinStops([
			main.onTranscriptionJobUpdated((job) =>
				setState(({ jobs }) => ({ jobs: put(jobs, job, ({ id }) => id).toSorted(byId) })),
			),
			main.onAutoBrewStatus((brew) =>
				setState(({ brews }) => ({ brews: put(brews, brew, ({ noteId }) => noteId).toSorted(runningFirst) })),
			),
		]);
		void main.listTranscriptionJobs({ activeOnly: true, limit: 100 }).then(
			({ jobs }) => setState({ jobs: jobs.filter(isActive).toSorted(byId) }),
			() => {}, // the next change tells of each job
		);
		return stop;
	};
	return { store, listen };
}

const share = (done: number | null | undefined, total: number | null | undefined): number | null =>
	total && total > 1 ? Math.min(1, (done ?? 0) / total) : null;
export const fractionOf = {
	job: ({ progress_current, progress_total }: TranscriptionJob) => share(progress_current, progress_total),
	/** The part that is named is still being worked on. */
	brew: ({ chunkIndex, chunkTotal }: AutoBrewStatus) =>
		chunkIndex ? share(chunkIndex - 1, chunkTotal) : null,
};

export const overallFraction = (
	{ jobs, brews }: Activity,
	downloads: readonly DownloadJob[],
): number | null =>
	meanFraction([
		...downloads.map(downloadFraction),
		...jobs.map(fractionOf.job),
		...brews.map(fractionOf.brew),
	]);
