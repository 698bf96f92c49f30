import { errorCode } from "./errorMessage.ts";

export interface RetryOptions {
	/** After the first attempt. */
	maxRetries?: number;
	initialDelay?: number;
	maxDelay?: number;
	backoffMultiplier?: number;
	shouldRetry?: (error: unknown) => boolean;
	/** At least so long, in milliseconds. */
	pauseOf?: (error: unknown) => number;
	/** Ends a pause, and with it the whole. */
	signal?: AbortSignal;
}

/** Tries again after growing pauses. What is thrown in the end is the last failure as it came. */
export async function withRetry<T>(operation: () => Promise<T>, options: RetryOptions = {}): Promise<T> {
	const { maxRetries = 3, initialDelay = 1000, maxDelay = 10_000, backoffMultiplier = 2 } = options;
	const { shouldRetry = () => true, pauseOf = () => 0, signal } = options;
	let delay = initialDelay;
	for (let retries = 0; ; retries++) {
		try {
			return await operation();
		} catch (error) {
			if (retries >= maxRetries || !shouldRetry(error)) throw error;
			await new Promise((resolve) => {
				setTimeout(resolve, Math.max(delay, pauseOf(error)));
				signal?.addEventListener("abort", resolve, { once: true });
			});
			if (signal?.aborted) throw error;
		}
		delay = Math.min(delay * backoffMultiplier, maxDelay);
	}
}

const BUSY_FILE_CODES = ["EBUSY", "ENOENT", "EPERM", "EAGAIN"];
/** For files that another program holds for a moment. */
export const createFileRetryStrategy = (): RetryOptions => ({
	maxRetries: 2,
	initialDelay: 500,
	shouldRetry: (error) => BUSY_FILE_CODES.includes(errorCode(error) ?? ""),
});
