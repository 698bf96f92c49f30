/*
 * Counts the deletions on a fake clock, which is set back at the end.
 */
import { expect, test, vi } from "vitest";
import { startAudioCleanup } from "./startAudioCleanup.ts";

test("old sound is deleted once the clock is right, from time to time, and at the end", () => {
	vi.useFakeTimers();
	const deleteExpiredAudio = vi.fn<(days: number) => void>();
	const stop = startAudioCleanup({ deleteExpiredAudio }, { audioRetentionDays: 3 });
	const countAfter = (minutes: number) => {
		vi.advanceTimersByTime(minutes * 60_000);
		return deleteExpiredAudio.mock.calls.length;
	};
	// Minute 5 is too early, minute 10 brings the first sweep, minute 370 lies behind the
	// interval's first at 360.
	expect([countAfter(5), countAfter(5), countAfter(360)]).toEqual([0, 1, 2]);
	stop();
	expect(countAfter(720)).toBe(3);
	expect(deleteExpiredAudio).toHaveBeenLastCalledWith(3);
	vi.useRealTimers();
});
