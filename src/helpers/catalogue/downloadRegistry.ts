import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DownloadJob } from "#types/downloads.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { terminalStatusForError } from "./downloads/terminalStatus.ts";

export type ReportProgress = (receivedBytes: number, totalBytes: number) => void;
/** Fetches, checks and installs; every step looks at the signal. Fails with a rejection or with `success: false`. */
export type DownloadWork<T> = (report: ReportProgress, signal: AbortSignal) => Promise<T>;

interface Running {
	row: DownloadJob;
	handle: AbortController;
	listeners: Set<ReportProgress>;
	result: Promise<unknown>;
}

/** Every download that runs. Each is started here, so that all windows see it and can stop it from its first moment. */
export class DownloadRegistry {
	/** By id, in the order in which they were started. */
	private readonly running = new Map<string, Running>();

	constructor(private readonly broadcast: (job: DownloadJob) => void) {}

	list(): DownloadJob[] {
		return [...this.running.values()].map(({ row }) => ({ ...row }));
	}
	/** Not of one that was told to stop. */
	isRunning(id: string): boolean {
		return this.running.get(id)?.handle.signal.aborted === false;
	}

	/**
	 * Whoever asks for what is already on its way gets the same answer.
	 * @param onProgress hears of this download alone, windows hear of all
	 */
	async runDownload<T>(
		job: Pick<DownloadJob, "id" | "kind" | "modelId">,
		work: DownloadWork<T>,
		onProgress?: ReportProgress,
	): Promise<T> {
		const same = this.running.get(job.id);
		if (same && !same.handle.signal.aborted) {
			if (onProgress) same.listeners.add(onProgress);
			return same.result as Promise<T>;
		}
		const started: Running = {
			row: {
				...job,
				status: "downloading",
				receivedBytes: 0,
				totalBytes: null,
				error: null,
				startedAt: Date.now(),
			},
			handle: new AbortController(),
			listeners: new Set(onProgress && [onProgress]),
			result: Promise.resolve(),
		};
		this.running.set(job.id, started); // from now on a stop means this one
		const result = this._follow(started, work, same?.result);
		started.result = result;
		return result;
	}

	/** The download ends by itself soon after. False when there is none. */
	cancel(id: string): boolean {
		const { handle } = this.running.get(id) ?? {};
		handle?.abort();
		return handle !== undefined;
	}
	/** Completes when none of them writes any more. */
	async cancelAll(prefix = ""): Promise<void> {
		const stopped = [...this.running.values()].filter(({ row }) => row.id.startsWith(prefix));
		for (const { handle } of stopped) handle.abort();
		await Promise.allSettled(stopped.map(({ result }) => result));
	}

	private async _follow<T>(
		{ row, handle, listeners }: Running,
		work: DownloadWork<T>,
		stopped?: Promise<unknown>,
	): Promise<T> {
		if (stopped) await Promise.allSettled([stopped]); // two would write to one file
		this._announce(row);
		const report: ReportProgress = (receivedBytes, totalBytes) => {
			if (this.running.get(row.id)?.row !== row) return; // late: it has ended for every window
			row.receivedBytes = receivedBytes;
			if (totalBytes > 0) row.totalBytes = totalBytes;
			this._announce(row);
			for (const tell of listeners) tell(receivedBytes, totalBytes);
		};
		try {
			const answer = await work(report, handle.signal);
			this._finish(row, refusalOf(answer));
			return answer;
		} catch (error) {
			const [status, message] = [terminalStatusForError(error), errorMessage(error)];
			const about = { id: row.id, error: message, code: errorCode(error) };
			if (status === "failed") debugLogger.warn("Download failed", about, "downloads");
			this._finish(row, { status, error: message });
			throw error;
		}
	}

	/** Told once: windows announce a failure by it. */
	private _finish(row: DownloadJob, end: Pick<DownloadJob, "status" | "error">): void {
		if (this.running.get(row.id)?.row === row) this.running.delete(row.id);
		const isWhole = end.status === "completed" && row.totalBytes !== null;
		this._announce({ ...row, ...end, ...(isWhole && { receivedBytes: row.totalBytes ?? 0 }) });
	}
	private _announce(row: DownloadJob): void {
		try {
			this.broadcast({ ...row });
		} catch (error) {
			debugLogger.warn("Failed to broadcast download progress", errorMessage(error), "downloads");
		}
	}
}

function refusalOf(answer: unknown): Pick<DownloadJob, "status" | "error"> {
	const isRefused = answer instanceof Object && "success" in answer && answer.success === false;
	if (!isRefused) return { status: "completed", error: null };
	return { status: "failed", error: "error" in answer ? String(answer.error) : null };
}
