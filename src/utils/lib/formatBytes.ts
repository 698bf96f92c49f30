const UNITS = ["Bytes", "KB", "MB", "GB", "TB", "PB", "EB", "ZB", "YB"];

/** 1536 is "1.5 KB"; without trailing zeros. */
export function formatBytes(bytes: number, decimals = 2): string {
	let unit = 0;
	while (unit < UNITS.length - 1 && bytes >= 1024 ** (unit + 1)) unit++;
	return `${Number((bytes / 1024 ** unit).toFixed(Math.max(0, decimals)))} ${UNITS[unit]}`;
}
