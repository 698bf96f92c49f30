/**
 * Finds the largest unit, in steps of 1024, that the count reaches, and leaves rounding and the
 * decimal sign to `Intl`.
 */
const UNITS = ["Bytes", "KB", "MB", "GB", "TB", "PB", "EB", "ZB", "YB"];

/** 1536 is "1.5 KB"; without trailing zeros. */
export function formatBytes(bytes: number, decimals = 2, language = "en"): string {
	let unit = 0;
	// Ends at the last unit, so bigger counts stay in YB; whatever is below 1024 stays in Bytes.
	while (unit < UNITS.length - 1 && bytes >= 1024 ** (unit + 1)) unit++;
	const { format } = new Intl.NumberFormat(language, {
		maximumFractionDigits: Math.max(0, decimals),
		useGrouping: false,
	});
	return `${format(bytes / 1024 ** unit)} ${UNITS[unit]}`;
}
