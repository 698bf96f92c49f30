const UNITS = ["B", "KB", "MB", "GB", "TB"];
const STEP = 1000;

const unitOf = (bytes: number): number => {
	let unit = 0;
	while (unit < UNITS.length - 1 && bytes >= STEP ** (unit + 1)) unit++;
	return unit;
};

/** "1.2 / 4.7 GB", both in the unit of the whole; only what has come while the size is unknown. */
export function formatDownloadCounter(received: number, total: number | null, language = "en"): string {
	const hasTotal = total !== null && total > 0;
	const unit = unitOf(hasTotal ? total : received);
	const hasDecimal = unit > 0 && (hasTotal || received < 100 * STEP ** unit);
	const digits = hasDecimal ? 1 : 0;
	const { format } = new Intl.NumberFormat(language, {
		minimumFractionDigits: digits,
		maximumFractionDigits: digits,
	});
	const counted = hasTotal ? [received, total] : [received];
	return `${counted.map((bytes) => format(bytes / STEP ** unit)).join(" / ")} ${UNITS[unit]}`;
}
