import type { DownloadJob } from "#types/downloads.ts";

/** As screens show it. */
export interface DownloadProgress {
	/** 0 to 100. */
	percentage: number;
	downloadedBytes: number;
	/** 0: unknown. */
	totalBytes: number;
	/** Megabytes a second. */
	speed?: number;
	/** Seconds. */
	eta?: number;
}

const UNITS = ["B", "KB", "MB", "GB", "TB"];
const STEP = 1000;

export const isDownloadActive = (job: Pick<DownloadJob, "status"> | undefined): boolean =>
	job?.status === "queued" || job?.status === "downloading";

/** The words with which a download ends that somebody has stopped, in whichever window. */
export const isStoppedByUser = (error: string): boolean =>
	/(interrupted|cancelled) by user|DOWNLOAD_CANCELLED/.test(error);

type Counted = Pick<DownloadJob, "receivedBytes" | "totalBytes">;

/** From 0 to 1; null, never 0, while the size is unknown: a bar that stands still reads as a stall. */
export const downloadFraction = ({ receivedBytes, totalBytes }: Counted): number | null =>
	totalBytes && totalBytes > 0 ? Math.min(1, Math.max(0, receivedBytes / totalBytes)) : null;

/** Work that doesn't know how far it is counts as not begun; null when none knows. */
export function meanFraction(fractions: readonly (number | null)[]): number | null {
	if (fractions.every((fraction) => fraction === null)) return null;
	return fractions.reduce<number>((sum, fraction) => sum + (fraction ?? 0), 0) / fractions.length;
}
export const aggregateDownloadProgress = (jobs: readonly DownloadJob[]): number | null =>
	meanFraction(jobs.filter(isDownloadActive).map(downloadFraction));

const unitOf = (bytes: number): number => {
	let unit = 0;
	while (unit < UNITS.length - 1 && bytes >= STEP ** (unit + 1)) unit++;
	return unit;
};
const write = (amounts: readonly number[], unit: number, digits: number, language: string): string => {
	const { format } = new Intl.NumberFormat(language, {
		minimumFractionDigits: digits,
		maximumFractionDigits: digits,
	});
	return `${amounts.map((bytes) => format(bytes / STEP ** unit)).join(" / ")} ${UNITS[unit]}`;
};

/** "1.5 MB" in steps of 1000, as catalogues write the sizes of models. */
export function formatDownloadSize(bytes: number, language = "en", digits?: number): string {
	const unit = unitOf(bytes);
	return write([bytes], unit, digits ?? (unit === 0 || bytes >= 100 * STEP ** unit ? 0 : 1), language);
}

/** "1.2 / 4.7 GB", both in the unit of the whole; only what has come while the size is unknown. */
export function formatDownloadCounter({ receivedBytes, totalBytes }: Counted, language = "en"): string {
	if (!totalBytes || totalBytes <= 0) return formatDownloadSize(receivedBytes, language);
	const unit = unitOf(totalBytes);
	return write([receivedBytes, totalBytes], unit, unit === 0 ? 0 : 1, language);
}
