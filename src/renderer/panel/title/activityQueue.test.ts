import { expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { DownloadJob } from "#types/downloads.ts";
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
	expect(overallFraction(store.getState())).toBe(0.125);
	tell(job({ status: "completed" }));
	expect(store.getState().jobs.map(({ id }) => id)).toEqual([2]);
	expect(overallFraction(store.getState())).toBeNull();
});

test("a window that opens late shows what runs already, and late messages take nothing back", async () => {
	let tell = (_event: unknown, _job: DownloadJob) => {};
	const running = { id: "a", status: "downloading", startedAt: 2 } as DownloadJob;
	const earlier = { id: "b", status: "queued", startedAt: 1 } as DownloadJob;
	const { store, listen } = createActivityQueue(
		standInBridge({
			getDownloadJobs: async () => [running, earlier, { ...running, id: "c", status: "failed" }],
			onDownloadJobUpdated: (callback) => {
				tell = callback as typeof tell;
				return () => {};
			},
		}),
	);
	listen();
	await vi.waitFor(() => expect(store.getState().downloads).toEqual([earlier, running]));
	tell({}, { ...running, status: "queued" });
	expect(store.getState().downloads).toEqual([earlier, running]);
});

test.each([
	[{ chunkIndex: 3, chunkTotal: 4 }, 0.5],
	[{ chunkIndex: 1, chunkTotal: 4 }, 0],
	[{ chunkIndex: 1, chunkTotal: 1 }, null],
	[{}, null],
])("a summary at %o has done %s of its parts", (chunks, done) => {
	expect(fractionOf.brew({ noteId: 1, status: "processing", ...chunks })).toBe(done);
});
