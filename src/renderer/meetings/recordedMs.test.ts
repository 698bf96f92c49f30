/*
 * Checks that recordedMs counts on evenly after the computer's clock jumps: the first reading
 * fixes the beginning, so 300 ms and 1000 ms make 1300.
 */
import { afterEach, expect, test, vi } from "vitest";
import { recordedMs } from "./recordedMs.ts";

afterEach(() => void vi.useRealTimers());

test.each([8, -8])("a recording's clock goes on evenly when the computer's is %d hours further", (hours) => {
	vi.useFakeTimers();
	const startedAt = Date.now();
	vi.advanceTimersByTime(300);
	expect(recordedMs(startedAt)).toBe(300);
	vi.setSystemTime(Date.now() + hours * 3_600_000);
	vi.advanceTimersByTime(1000);
	expect(recordedMs(startedAt)).toBe(1300);
});
