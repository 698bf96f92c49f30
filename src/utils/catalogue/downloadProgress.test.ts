/*
 * The counter's text, its locale and the fraction behind progress bars are checked here with
 * minimal jobs. The cases sit where rounding, an unknown size or an ended job changes the answer.
 */
import { expect, test } from "vitest";
import type { DownloadJob } from "#types/downloads.ts";
import { aggregateDownloadProgress, downloadFraction, formatDownloadCounter } from "./downloadProgress.ts";

const job = (
	receivedBytes: number,
	totalBytes: number | null,
	status: DownloadJob["status"] = "downloading",
) => ({ receivedBytes, totalBytes, status }) as DownloadJob;

// Precision follows the unrounded amount: 99,960 B is 99.96 KB, below 100, so it keeps one digit
// and rounds to "100.0 KB", whereas 100.4 MB drops its decimal. A total of 0 counts as unknown,
// like null.
test.each([
	[1_200_000_000, 4_700_000_000, "1.2 / 4.7 GB"],
	[980_000_000, 4_700_000_000, "1.0 / 4.7 GB"],
	[12, 999, "12 / 999 B"],
	[99_960, null, "100.0 KB"],
	[99_400_000, null, "99.4 MB"],
	[100_400_000, 0, "100 MB"],
])("%i of %s bytes", (received, total, text) => {
	expect(formatDownloadCounter(job(received, total))).toBe(text);
});

test("numbers are written as the language writes them", () => {
	expect(formatDownloadCounter(job(1_200_000_000, 4_700_000_000), "de")).toBe("1,2 / 4,7 GB");
});

// An unknown size adds 0 but still divides: (0.5 + 0) / 2 = 0.25.
test.each([
	["half of one, the other's size unknown", [job(1, 2), job(5, null)], 0.25],
	["ended ones don't count", [job(1, 2), job(2, 2, "completed")], 0.5],
	["no size is known", [job(5, null), job(5, 0)], null],
	["nothing runs", [], null],
])("progress of all downloads: %s", (_case, jobs, progress) => {
	expect(aggregateDownloadProgress(jobs)).toBe(progress);
});

test("more than was announced is the whole", () => {
	expect(downloadFraction(job(3, 2))).toBe(1);
});
