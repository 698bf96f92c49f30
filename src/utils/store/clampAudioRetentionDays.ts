const MIN_AUDIO_RETENTION_DAYS = 1;
export const MAX_AUDIO_RETENTION_DAYS = 7;

/** How long recordings stay on disk: whole days within the limits, the longest for anything unreadable. */
export function clampAudioRetentionDays(days: unknown): number {
	const isNumber = typeof days === "number" || (typeof days === "string" && days.trim() !== "");
	const wanted = isNumber ? Math.round(Number(days)) : Number.NaN;
	if (!Number.isFinite(wanted)) return MAX_AUDIO_RETENTION_DAYS;
	return Math.min(MAX_AUDIO_RETENTION_DAYS, Math.max(MIN_AUDIO_RETENTION_DAYS, wanted));
}
