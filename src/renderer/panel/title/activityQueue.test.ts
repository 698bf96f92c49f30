import { expect, test } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { TranscriptionJob } from "#types/store.ts";
import { createActivityQueue, fractionOf, overallFraction } from "./activityQueue.ts";

const job = (change: Partial<TranscriptionJob>) =>
	({ id: 1, status: "processing", progress_current: 0, progress_total: 0, ...change }) as TranscriptionJob;

test("jobs come, move on and go", () => {
	let tell = (_job: TranscriptionJob) => {};
	const { store, listen } = createActivityQueue(
		standInBridge({
			onTranscriptionJobUpdated: (callback) => {
				tell = callback;
				return () => {};
			},
		}),
	);
	listen();
	tell(job({ id: 2, status: "queued" }));
	tell(job({ progress_current: 1, progress_total: 4 }));
	expect(store.getState().jobs.map(({ id }) => id)).toEqual([1, 2]);
	expect(overallFraction(store.getState(), [])).toBe(0.125);
	tell(job({ status: "completed" }));
	expect(store.getState().jobs.map(({ id }) => id)).toEqual([2]);
	expect(overallFraction(store.getState(), [])).toBeNull();
});

test.each([
	[{ chunkIndex: 3, chunkTotal: 4 }, 0.5],
	[{ chunkIndex: 1, chunkTotal: 4 }, 0],
	[{ chunkIndex: 1, chunkTotal: 1 }, null],
	[{}, null],
])("a summary at %o has done %s of its parts", (chunks, done) => {
	expect(fractionOf.brew({ noteId: 1, status: "processing", ...chunks })).toBe(done);
});
