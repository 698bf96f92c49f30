/*
 * Checks that a late "processing" can't bring back a job already reported as failed.
 */
import { expect, test } from "vitest";
import type { TranscriptionJob } from "#types/store.ts";
import { transcriptionJobStore, upsertTranscriptionJob } from "./transcriptionJobStore.ts";

test("a job that has failed before its request was answered doesn't run on in the list", () => {
	const job = (id: number, status: string) => ({ id, status }) as TranscriptionJob;
	// Job 1 ends before it was ever listed, so its later state is ignored; job 2 shows that others
	// still get in.
	for (const one of [job(1, "failed"), job(2, "processing"), job(1, "processing")])
		upsertTranscriptionJob(one);
	expect(transcriptionJobStore.getState().jobs).toEqual([job(2, "processing")]);
});
