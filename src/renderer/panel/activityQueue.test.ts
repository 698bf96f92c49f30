/*
 * Plays the main process for the activity queue and checks that jobs are added in order, counted
 * in the overall share and removed when completed.
 */
import { expect, test } from "vitest";
import type { TranscriptionJob } from "#types/store.ts";
import { createActivityQueue, overallFraction } from "./activityQueue.ts";

/**
 * Without a change the total is 0, so the job doesn't know its share.
 */
const job = (change: Partial<TranscriptionJob>) =>
	({ id: 1, status: "processing", progress_current: 0, progress_total: 0, ...change }) as TranscriptionJob;

test("jobs come, move on and go", () => {
	let tell = (_job: TranscriptionJob) => {};
	const { store, listen } = createActivityQueue({
		onTranscriptionJobUpdated: (callback) => {
			tell = callback;
			return () => {};
		},
	});
	listen();
	// The higher id comes first, so the expected [1, 2] shows that the list is sorted.
	tell(job({ id: 2, status: "queued" }));
	tell(job({ progress_current: 1, progress_total: 4 }));
	expect(store.getState().jobs.map(({ id }) => id)).toEqual([1, 2]);
	// Job 1 is at 1/4, the queued job 2 counts as 0: 0.25 / 2 = 0.125.
	expect(overallFraction(store.getState())).toBe(0.125);
	tell(job({ status: "completed" }));
	expect(store.getState().jobs.map(({ id }) => id)).toEqual([2]);
	expect(overallFraction(store.getState())).toBeNull();
});
