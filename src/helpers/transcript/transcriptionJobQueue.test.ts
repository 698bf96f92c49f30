/*
 * Drives the job queue over a test store with an executor whose work stays open until the test
 * ends it, so slots, cancelling and failures can be looked at midway. A crash is played by
 * clearing the open work and putting a new queue on the same store: only the rows survive, and
 * start has to take them up. Work that is enqueued needs no start, since enqueue fills free slots
 * itself.
 */
import { beforeEach, expect, test } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import type { TranscriptionJob } from "#types/store.ts";
import type { SpeechChoice } from "#utils/speech/speechChoice.ts";
import { byService, onThisComputer } from "#utils/speech/whoHears.ts";
import { type JobResult, TranscriptionJobQueue } from "./transcriptionJobQueue.ts";

let opened: ReturnType<typeof openTestStore>;
let queue: TranscriptionJobQueue;
/** Jobs that are being worked on; the test ends them. */
let work: Map<number, { end: (result: JobResult) => void; choice: SpeechChoice | null; signal: AbortSignal }>;
/** What windows hear: id and status. */
let heard: string[];

const createQueue = () =>
	new TranscriptionJobQueue({
		databaseManager: opened.store,
		broadcast: (_channel, job) => {
			const { id, status } = job as TranscriptionJob;
			heard.push(`${id} ${status}`);
		},
		// The signal is kept but not obeyed: cancelled work stays open until the test ends it, as
		// with an engine that doesn't stop at once.
		executeJob: ({ id }, choice, signal) =>
			new Promise((resolve) => {
				const end = (result: JobResult) => {
					work.delete(id);
					resolve(result);
				};
				work.set(id, { end, choice, signal });
			}),
		log: { info: () => {}, error: () => {} },
	});
beforeEach(() => {
	opened = openTestStore();
	work = new Map();
	heard = [];
	queue = createQueue();
});

const local = { choice: { hearer: onThisComputer() } };
const away = { choice: { hearer: byService() } };
/**
 * Does nothing for a job that isn't being worked on, so a wrong id shows up only as a wait that
 * never ends or a wrong status later.
 */
const end = (id: number, result: JobResult = { success: true }) => work.get(id)?.end(result);

test("one local and two cloud jobs run at once, the oldest of each kind first", async () => {
	// A new store numbers from 1: jobs 1 to 3 are for the cloud, 4 and 5 local. With two cloud
	// slots and one local, 3 and 5 have to wait.
	for (const options of [away, away, away, local, local]) queue.enqueue(options);
	expect(new Set(work.keys())).toEqual(new Set([1, 2, 4]));
	const done = queue.waitForJob(4);
	end(4);
	await done;
	// Waiters are answered before the slot is given back, so job 5 starts only a little after the
	// outcome of 4 has arrived.
	await new Promise(setImmediate);
	expect(new Set(work.keys())).toEqual(new Set([1, 2, 5]));
	expect(heard.filter((entry) => entry.startsWith("4"))).toEqual(["4 queued", "4 processing", "4 completed"]);
});

test("everybody who waits gets the result, whoever comes later only the row", async () => {
	const { id } = queue.enqueue(local);
	const waiting = [queue.waitForJob(id), queue.waitForJob(id)];
	end(id, { success: false, error: "No speech detected", code: "NO_SPEECH_DETECTED" });
	const outcome = {
		success: false,
		error: "No speech detected",
		job: { status: "failed", progress_total: 1 },
	};
	for (const answer of await Promise.all(waiting)) {
		expect(answer).toMatchObject({ ...outcome, code: "NO_SPEECH_DETECTED" });
	}
	// The job has ended, so this answer is built from its row, which keeps the error text but not
	// the code.
	expect(await queue.waitForJob(id)).toMatchObject(outcome);
	expect(await queue.waitForJob(99)).toEqual({ success: false, error: "Job not found" });
});

test("a cancelled job ends as cancelled, even if its work succeeds", async () => {
	const running = queue.enqueue(local).id;
	// The only local slot is taken, so this one is still queued. Its cancelling closes the row at
	// once, while the running job is merely signalled and closes when its work ends.
	const waiting = queue.enqueue(local).id;
	const outcomes = [queue.waitForJob(running), queue.waitForJob(waiting)];
	expect(queue.cancel(waiting)).toMatchObject({ success: true, job: { error_message: "Cancelled" } });
	expect(queue.cancel(waiting)).toEqual({ success: false, error: "Job not found or not cancellable" });
	expect(queue.cancel(running)).toEqual({ success: true, cancelling: true });
	expect(queue.cancel(running)).toEqual({ success: true, cancelling: true, alreadyRequested: true });
	expect(work.get(running)?.signal.aborted).toBe(true);
	// Ends with success, which the queue replaces by the cancelled failure because the signal is
	// aborted.
	end(running);
	for (const outcome of await Promise.all(outcomes)) {
		expect(outcome).toMatchObject({ success: false, error: "Cancelled", job: { status: "failed" } });
	}
});

// A count above the total is cut down to it, so 7 of 5 is stored as 5 of 5. A total of 0 or a
// count that is no number is ignored, and the row keeps the 0 of 1 it began with.
test.each([
	[3, 8, [3, 8]],
	[7, 5, [5, 5]],
	[1, 0, [0, 1]],
	[Number.NaN, 4, [0, 1]],
])("progress: %d of %d", (current, total, stored) => {
	const { id } = queue.enqueue(local);
	queue.reportProgress(id, current, total);
	const row = opened.store.getTranscriptionJobById(id);
	expect([row?.progress_current, row?.progress_total]).toEqual(stored);
});

test("what a crash left is taken up by the next run", () => {
	const { id: recording } = opened.store.createPendingTranscription();
	const { id } = queue.enqueue({ ...local, transcriptionId: recording });
	// The old queue never hears of the job again, and its row still says "processing".
	work.clear();
	queue = createQueue();
	queue.start();
	// A second start must do nothing: resetting again would put the job that has just begun back
	// in the queue.
	queue.start();
	expect([...work.keys()]).toEqual([id]);
	expect(opened.store.getTranscriptionJobById(id)).toMatchObject({ status: "processing", attempts: 1 });
	expect(opened.store.getTranscriptionById(recording)).toMatchObject({
		status: "failed",
		error_message: "Interrupted",
	});
});

test("a job that ends each run is given up, one that gets on isn't", () => {
	const stuck = queue.enqueue(local);
	const long = queue.enqueue(away);
	// Both jobs are cut off five times. Only the long one reports progress before each crash, and
	// that keeps it from being given up.
	for (let run = 0; run < 5; run++) {
		queue.reportProgress(long.id, 2, 9);
		work.clear();
		queue = createQueue();
		queue.start();
	}
	expect([stuck, long].map(({ id }) => opened.store.getTranscriptionJobById(id)?.status)).toEqual([
		"failed",
		"processing",
	]);
});

test("what earlier runs left waits for a network without a slot, and goes on with one; new work doesn't wait", async () => {
	for (const options of [away, away, away]) queue.enqueue(options);
	work.clear();
	queue = createQueue();
	queue.start();
	// Enqueued after start, so its id, 4, lies above the newest job that was left, 3. That is how
	// the queue tells new work from old.
	const asked = queue.enqueue(away);
	expect([...work.keys()]).toEqual([1, 2]);
	const whenOffline = (id: number) => queue.whenOffline(opened.store.getTranscriptionJobById(id)!);
	const back: number[] = [];
	const isThere = Promise.resolve();
	// Going offline frees the slot before the call returns, so 3 and then 4 start without a turn
	// in between.
	for (const id of [1, 2]) void whenOffline(id)?.(isThere).then(() => back.push(id));
	expect([...work.keys()]).toEqual([1, 2, 3, asked.id]);
	expect([whenOffline(3), whenOffline(asked.id)]).toEqual([expect.any(Function), undefined]);
	await new Promise(setImmediate);
	// The network is back, but 3 and 4 hold both cloud slots. Ending 4 frees one, which goes to
	// job 1; job 2 still waits.
	expect(back).toEqual([]);
	end(asked.id);
	await new Promise(setImmediate);
	expect(back).toEqual([1]);
});

test("work that ends with the application is no failure: the next run goes on", async () => {
	for (const options of [local, local]) queue.enqueue(options);
	// Puts the running row back to "queued" first, so the failure that follows is dropped and the
	// next start counts no attempt, unlike after a crash. The list below has the newest job first.
	queue.end();
	end(1, { success: false, error: "The engine has ended" });
	await new Promise(setImmediate);
	queue = createQueue();
	queue.start();
	expect(queue.list().map(({ status, attempts }) => [status, attempts])).toEqual([
		["queued", 0],
		["processing", 0],
	]);
});

test("a recording that transcribes itself shows in the list and answers who waits for it", async () => {
	const { id: transcriptionId } = opened.store.createPendingTranscription();
	const begin = () => queue._beginCaptureTranscriptionJob({ transcriptionId }, local.choice) ?? 0;
	const id = begin();
	queue.enqueue(local); // its slot is free
	expect([...work.keys()]).toEqual([id + 1]);
	expect(queue.cancel(id)).toMatchObject({ success: false });
	const outcome = queue.waitForJob(id);
	queue._endCaptureTranscriptionJob(id, false, "disk full");
	expect(await outcome).toMatchObject({ success: false, error: "disk full", job: { status: "failed" } });
	expect(heard).toContain(`${id} failed`);

	// Left open on purpose. The other local job has to be finished before the restart, as it is
	// older and would get the only local slot first.
	const cutShort = begin();
	const other = queue.waitForJob(id + 1);
	end(id + 1);
	await other;
	queue = createQueue();
	queue.start();
	expect(work.get(cutShort)?.choice).toMatchObject(local.choice);
	expect(queue._beginCaptureTranscriptionJob({}, away.choice)).toBeNull();
});

test("a full disk leaves nobody waiting, and no recording blocked", async () => {
	const { id: transcriptionId } = opened.store.createPendingTranscription();
	const captured = queue._beginCaptureTranscriptionJob({ transcriptionId }, local.choice) ?? 0;
	const { id } = queue.enqueue(local);
	const outcomes = [queue.waitForJob(captured), queue.waitForJob(id)];
	// From here on each update of a job row fails, so it may come only once both jobs are under
	// way. The outcome and the broadcast "failed" then come from the error, not from a stored
	// status.
	opened.query(
		"CREATE TRIGGER full BEFORE UPDATE ON transcription_jobs BEGIN SELECT raise(ABORT, 'disk full'); END",
	);
	queue._endCaptureTranscriptionJob(captured, true);
	end(id);
	for (const outcome of await Promise.all(outcomes)) {
		expect(outcome).toMatchObject({ success: false, error: "disk full" });
	}
	// The running entry is removed only after the waiters are answered.
	await new Promise(setImmediate);
	expect(heard.slice(-2)).toEqual([`${captured} failed`, `${id} failed`]);
	expect([queue.isRunning(captured), queue.isRunning(id)]).toEqual([false, false]);
});

test("a store that fails at the end leaves nobody waiting", async () => {
	const { id } = queue.enqueue(local);
	const outcome = queue.waitForJob(id);
	// Unlike with the full disk, the row can't even be read again, so the waiter has to be
	// answered before that is tried.
	opened.store.db?.close();
	end(id);
	expect(await outcome).toMatchObject({ success: false, error: "The database connection is not open" });
});
