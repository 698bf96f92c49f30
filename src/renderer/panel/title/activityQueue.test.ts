import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import { transcriptionJobStore } from "#renderer/notes/recordings/transcriptionJobStore.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { followTranscriptions, overallFraction } from "./activityQueue.ts";

const job = (change: Partial<TranscriptionJob>) =>
	({ id: 1, status: "processing", progress_current: 0, progress_total: 0, ...change }) as TranscriptionJob;

test("jobs come, move on and go", () => {
	let tell = (_job: TranscriptionJob) => {};
	followTranscriptions(
		standInBridge({
			onTranscriptionJobUpdated: (callback) => {
				tell = callback;
				return () => {};
			},
		}),
	);
	const jobs = () => transcriptionJobStore.getState().jobs;
	tell(job({ id: 2, status: "queued" }));
	tell(job({ progress_current: 1, progress_total: 4 }));
	tell(job({ status: "queued" })); // late
	expect(jobs().map(({ id, status }) => `${id} ${status}`)).toEqual(["1 processing", "2 queued"]);
	expect(overallFraction(jobs(), [], [])).toBe(0.125);
	tell(job({ status: "completed" }));
	expect(jobs().map(({ id }) => id)).toEqual([2]);
	expect(overallFraction(jobs(), [], [])).toBeNull();
});
