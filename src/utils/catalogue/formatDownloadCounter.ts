const UNITS = ["B", "KB", "MB", "GB", "TB"];
const STEP = 1000;

const unitOf = (bytes: number): number => {
	let unit = 0;
	while (unit < UNITS.length - 1 && bytes >= STEP ** (unit + 1)) unit++;
	return unit;
};

/** "1.2 / 4.7 GB", both in the unit of the whole; only what has come while the size is unknown. */
export function formatDownloadCounter(received: number, total: number | null): string {
	const hasTotal = total !== null && total > 0;
	const unit = unitOf(hasTotal ? total : received);
	const amount = (bytes: number) => bytes / STEP ** unit;
	if (hasTotal) {
		const decimals = unit === 0 ? 0 : 1;
		return `${amount(received).toFixed(decimals)} / ${amount(total).toFixed(decimals)} ${UNITS[unit]}`;
	}
	return `${amount(received).toFixed(unit > 0 && amount(received) < 100 ? 1 : 0)} ${UNITS[unit]}`;
}
