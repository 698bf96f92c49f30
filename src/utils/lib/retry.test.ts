/*
 * Runs `withRetry` on a fake clock and compares the moments of its attempts, so that pauses of
 * seconds cost no time. An operation that keeps failing must reject with the very error it threw.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createFileRetryStrategy, withRetry } from "./retry.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const busy = Object.assign(new Error("busy"), { code: "EBUSY" });
// The last column holds the milliseconds since the start: pauses of 1000, 2000 and 4000 give
// attempts at 0, 1000, 3000 and 7000.
test.each<[string, Parameters<typeof withRetry>[1], Error, number[]]>([
	["pauses grow", {}, busy, [0, 1000, 3000, 7000]],
	["and end somewhere", { maxRetries: 2, maxDelay: 1000 }, busy, [0, 1000, 2000]],
	["once is enough", { maxRetries: 0 }, busy, [0]],
	["a busy file", createFileRetryStrategy(), busy, [0, 500, 1500]],
	["a broken one", createFileRetryStrategy(), new Error("broken"), [0]],
])("%s", async (_case, options, error, times) => {
	const startedAt = Date.now();
	const tried: number[] = [];
	// The `catch` is attached before the timers run; otherwise the rejection would count as
	// unhandled.
	const result = withRetry(async () => {
		tried.push(Date.now() - startedAt);
		throw error;
	}, options).catch((thrown: unknown) => thrown);
	await vi.runAllTimersAsync();
	expect(await result).toBe(error);
	expect(tried).toEqual(times);
});

test("whoever calls it off doesn't wait for the pause", async () => {
	const stop = new AbortController();
	const operation = vi.fn<() => Promise<never>>(() => Promise.reject(busy));
	const result = withRetry(operation, { signal: stop.signal, pauseOf: () => 60_000 }).catch(
		(thrown: unknown) => thrown,
	);
	// Only 5 of the 60,000 milliseconds pass, so nothing but the abort can end the pause.
	setTimeout(() => stop.abort(), 5);
	await vi.advanceTimersByTimeAsync(5);
	expect(await result).toBe(busy);
	expect(operation).toHaveBeenCalledOnce();
});
