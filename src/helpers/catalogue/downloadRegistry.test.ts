/*
 * Drives the registry with downloads that the test itself reports on and finishes, and reads the
 * outcome from the jobs that are broadcast. `controlled` keeps a handle on each run in `runs`, so
 * its length tells how often work really began, while `heard` holds every job told, in order. The
 * last test checks apart from the registry which errors count as a stop.
 */
import { expect, test } from "vitest";
import type { DownloadJob } from "#types/downloads.ts";
import { DownloadRegistry, type DownloadWork, type ReportProgress } from "./downloadRegistry.ts";
import { cancelled, DownloadError } from "./downloads/downloadError.ts";
import { terminalStatusForError } from "./downloads/terminalStatus.ts";

const small = { id: "whisper:small", kind: "speech", modelId: "small" } as const;
const medium = { id: "whisper:medium", kind: "speech", modelId: "medium" } as const;

function start() {
	const heard: DownloadJob[] = [];
	const registry = new DownloadRegistry((job) => void heard.push(job));
	const told = (id: string) =>
		heard.filter((job) => job.id === id).map(({ status, receivedBytes }) => [status, receivedBytes]);
	return { registry, heard, told };
}
/** Reports a byte, and ends when it is told to or stopped. */
function controlled() {
	const runs: { report: ReportProgress; finish: (path: string) => void }[] = [];
	const work: DownloadWork<string> = (report, signal) =>
		new Promise((finish, fail) => {
			// A signal that is already aborted fires no further event, so this case is checked by
			// hand. The run is still recorded, which lets the tests count it.
			if (signal.aborted) fail(new Error("Download interrupted by user"));
			runs.push({ report, finish });
			report(1, 10);
			signal.addEventListener("abort", () => setTimeout(fail, 5, new Error("Download interrupted by user")));
		});
	return { work, runs };
}

test("a stop ends the one download that it names", async () => {
	const { registry, heard, told } = start();
	const [one, other] = [controlled(), controlled()];
	const stopped = registry.runDownload(small, one.work);
	const whole = registry.runDownload(medium, other.work);
	expect(registry.list().map(({ id }) => id)).toEqual([small.id, medium.id]);

	expect([registry.cancel(small.id), registry.cancel("whisper:large")]).toEqual([true, false]);
	await expect(stopped).rejects.toThrow("interrupted by user");
	expect(heard.at(-1)).toMatchObject({
		...small,
		status: "cancelled",
		error: "Download interrupted by user",
	});
	// Its row has left the registry, so this changes nothing: `small` keeps its three entries, for
	// 0 bytes, 1 byte and the stop.
	one.runs[0]?.report(9, 10); // late
	expect(registry.list()).toMatchObject([medium]);

	// Only 1 of 10 bytes was reported, but a completed download with a known total is told as
	// whole, hence the 10 below.
	other.runs[0]?.finish("path");
	expect(await whole).toBe("path");
	expect(told(medium.id)).toEqual([
		["downloading", 0],
		["downloading", 1],
		["completed", 10],
	]);
	expect(told(small.id)).toHaveLength(3);
	expect(registry.list()).toEqual([]);
});

test("what is on its way is fetched once; after a stop, the next one waits until nobody writes any more", async () => {
	const { registry } = start();
	const { work, runs } = controlled();
	const seen: number[] = [];
	const first = registry.runDownload(small, work);
	// Joins the first run, so `work` isn't called again; the listener comes after the first byte
	// and hears the 5 alone.
	const joined = registry.runDownload(small, work, (received) => void seen.push(received));
	runs[0]?.report(5, 10);
	expect([runs.length, seen]).toEqual([1, [5]]);

	registry.cancel(small.id);
	const stopped = Promise.allSettled([first, joined, registry.runDownload(small, work)]);
	expect(runs).toHaveLength(1);
	registry.cancel(small.id); // means the one that waits
	// Waits for the one just cancelled, which in turn waits for the first. That one still calls
	// `work`, with an aborted signal, so the run that succeeds is the third, `runs[2]`.
	const next = registry.runDownload(small, work);
	expect(await stopped).toMatchObject(Array(3).fill({ status: "rejected" }));
	await expect.poll(() => runs.length).toBe(3);
	runs[2]?.finish("path");
	expect(await next).toBe("path");
	expect(registry.list()).toEqual([]);
});

test("a refusal is a failure, and what is there already is done without a byte", async () => {
	const { registry, heard } = start();
	const refusal = { success: false, error: "No such model" };
	expect(await registry.runDownload(small, async () => refusal)).toBe(refusal);
	expect(heard.at(-1)).toMatchObject({ status: "failed", error: "No such model" });
	await registry.runDownload(small, async () => "path");
	// No report came, so the total stays null and the count of bytes isn't lifted to it.
	expect(heard.at(-1)).toMatchObject({
		status: "completed",
		receivedBytes: 0,
		totalBytes: null,
		error: null,
	});
});

test.each([
	[cancelled(), "cancelled"],
	[new Error("Download cancelled by user"), "cancelled"],
	[new Error("Download interrupted by user"), "cancelled"],
	[new DownloadError("The model is gone", { code: "DOWNLOAD_CANCELLED" }), "cancelled"],
	[new DownloadError("aborted", { code: "ECONNRESET" }), "failed"], // a lost connection
	[undefined, "failed"],
])("%s ends a download as %s", (error, status) => {
	expect(terminalStatusForError(error)).toBe(status);
});
