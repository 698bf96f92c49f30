import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { RetryOptions } from "#utils/lib/retry.ts";
import { isContextOverflowError } from "./contextBudget.ts";

/** Whoever dictates waits for half a minute, a summary takes its time, and at home nobody pays for that. */
const DICTATION_LIMIT_MS = 30_000;
const LONG_LIMIT_MS = 300_000;
const HOME_LIMIT_MS = 3_600_000;
/** Who is told to come back later than this learns that at once. */
export const LONGEST_PAUSE_MS = 60_000;
const TOO_MANY = 429;
/** llama.cpp refuses questions until its model is there. */
const LOADING_PAUSE_MS = 20_000;
/** A server in between has given up waiting: the next answer would take as long. */
const GATEWAY_TIMEOUT = 504;

/** A server has refused, or its answer is none. */
export class ServerFailure extends Error {
	constructor(
		message: string,
		readonly status?: number,
		/** So long it wants to be left alone. */
		readonly pauseMs = 0,
	) {
		super(message);
	}
}

/** One question, whatever requests it takes, within one time limit. A line that is kept open by blanks counts, too. */
export async function withinLimit<T>(
	patience: "dictation" | "long" | "home",
	signal: AbortSignal | undefined,
	ask: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
	const limitMs = { dictation: DICTATION_LIMIT_MS, long: LONG_LIMIT_MS, home: HOME_LIMIT_MS }[patience];
	const limit = AbortSignal.timeout(limitMs);
	try {
		return await ask(signal ? AbortSignal.any([limit, signal]) : limit);
	} catch (error) {
		if (!limit.aborted) throw error;
		// Each try costs money, and the next one would take as long: 408 isn't tried again.
		throw new ServerFailure(`Request timed out after ${limitMs / 1000}s`, 408);
	}
}

/** What a server says with a refusal: seconds, or a date. */
export function readRetryAfter(header: string | null): number {
	if (!header) return 0;
	const seconds = Number(header);
	const pauseMs = Number.isFinite(seconds) ? seconds * 1000 : Date.parse(header) - Date.now();
	return Math.max(0, pauseMs || 0);
}

/** Nothing has answered for ten seconds: the computer sleeps, or is in another network. */
export const isUnreachable = (error: unknown): boolean => /connect timeout/i.test(errorMessage(error));

/**
 * Asking again helps only where a server has trouble of its own, or nobody answered.
 *
 * @param isPatient nobody sits and waits: a server that is busy gets its time
 */
export function retrying(isPatient: boolean, signal?: AbortSignal): RetryOptions {
	let silences = 0;
	return {
		shouldRetry: (error) => {
			if (signal?.aborted) return false;
			const { status, pauseMs = 0 } = error instanceof ServerFailure ? error : {};
			// Without a network, whoever dictates would wait for seconds each time, and for a computer that sleeps even longer.
			if (status === undefined) return isPatient || (!isUnreachable(error) && silences++ === 0);
			const isBusy = status >= 500 && status < 600 && status !== GATEWAY_TIMEOUT;
			const isTooMany = status === TOO_MANY && !isContextOverflowError(errorMessage(error));
			return (isBusy || (isPatient && isTooMany)) && pauseMs <= LONGEST_PAUSE_MS;
		},
		signal,
		pauseOf: (error) => {
			if (!isPatient || !(error instanceof ServerFailure)) return 0;
			return /loading model/i.test(error.message) ? LOADING_PAUSE_MS : error.pauseMs;
		},
	};
}
