/** "42m", "2h", "2h 5m"; a dash for nothing. */
export function formatDurationShort(ms: number | null | undefined): string {
	if (!ms || ms < 0) return "—";
	const minutes = Math.round(ms / 60_000);
	const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
	if (hours === 0) return `${minutes}m`;
	return rest === 0 ? `${hours}h` : `${hours}h ${rest}m`;
}
