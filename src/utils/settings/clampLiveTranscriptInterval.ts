/**
 * Maps an unknown value to one of a few fixed steps in seconds, or to the default if it holds no
 * finite number.
 */
export const LIVE_TRANSCRIPT_INTERVAL_OPTIONS = [30, 60, 90, 120, 180, 300] as const;
export const DEFAULT_LIVE_TRANSCRIPT_INTERVAL_SECONDS = 90;

/** The nearest step that is offered; between two steps the longer one. */
export function clampLiveTranscriptInterval(seconds: unknown): number {
	// Number(" ") is 0, which would end as 30 and not as the default.
	const isNumber = typeof seconds === "number" || (typeof seconds === "string" && seconds.trim() !== "");
	const wanted = isNumber ? Number(seconds) : Number.NaN;
	if (!Number.isFinite(wanted)) return DEFAULT_LIVE_TRANSCRIPT_INTERVAL_SECONDS;
	const distance = (step: number) => Math.abs(step - wanted);
	// The steps ascend, so `<=` lets the longer one win a tie.
	return LIVE_TRANSCRIPT_INTERVAL_OPTIONS.reduce<number>(
		(nearest, step) => (distance(step) <= distance(nearest) ? step : nearest),
		LIVE_TRANSCRIPT_INTERVAL_OPTIONS[0],
	);
}
