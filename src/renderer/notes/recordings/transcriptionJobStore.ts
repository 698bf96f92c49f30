import { useMemo } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import type { TranscriptionJob } from "#types/store.ts";
import { isActive, putActive } from "#utils/lib/activeWork.ts";

type Jobs = readonly TranscriptionJob[];
const sorted = (jobs: Jobs) => jobs.toSorted((one, other) => one.id - other.id);

/** The transcriptions that wait or run, the oldest first: one list for the status bar and the recordings of notes. */
export const transcriptionJobStore = createStore<{ jobs: Jobs }>(() => ({ jobs: [] }));

/** One that fails at once has ended before its request is answered. */
const ended = new Set<number>();
export function upsertTranscriptionJob(job: TranscriptionJob): void {
	if (!isActive(job)) ended.add(job.id);
	else if (ended.has(job.id)) return;
	transcriptionJobStore.setState(({ jobs }) => ({ jobs: sorted(putActive(jobs, job, ({ id }) => id)) }));
}
export const replaceTranscriptionJobs = (jobs: Jobs): void =>
	transcriptionJobStore.setState({ jobs: sorted(jobs.filter(isActive)) });

export const useActiveTranscriptionJobs = (): Jobs => useStore(transcriptionJobStore, ({ jobs }) => jobs);
/** By the id of their recording. */
export function useLatestTranscriptionJobs(): ReadonlyMap<number | null, TranscriptionJob> {
	const jobs = useActiveTranscriptionJobs();
	return useMemo(() => new Map(jobs.map((job) => [job.transcription_id, job])), [jobs]);
}

/** Null while nobody knows how far it is: engines of this computer work on all of it at once. */
export const jobProgress = ({ progress_current, progress_total }: TranscriptionJob): number | null =>
	progress_total > 1 ? Math.min(1, Math.max(0, progress_current) / progress_total) : null;
