import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { bridge } from "#renderer/app/bridge.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { createDownloadJobs } from "./downloadJobs.ts";

export const downloadJobs = createDownloadJobs(bridge);

/** All downloads that run, in the order in which they came. */
export function useDownloadJobs(): readonly DownloadJob[] {
	useEffect(() => downloadJobs.follow(), []);
	const jobs = useStore(downloadJobs.store, (state) => state.jobs);
	return useMemo(() => [...jobs.values()], [jobs]);
}
