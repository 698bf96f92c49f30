import type { TFunction } from "i18next";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/** "now", "5m", "3h", "2d", then the date. Its format is given: making one takes longer than drawing the row. */
export function noteAge(time: string, t: TFunction, format: Intl.DateTimeFormat, now = Date.now()): string {
	const date = parseStoreTime(time);
	const age = now - date.getTime();
	if (age < MINUTE) return t("notes.list.timeNow");
	if (age < 60 * MINUTE) return t("notes.list.minutesAgo", { count: Math.floor(age / MINUTE) });
	if (age < DAY) return t("notes.list.hoursAgo", { count: Math.floor(age / (60 * MINUTE)) });
	if (age < 7 * DAY) return t("notes.list.daysAgo", { count: Math.floor(age / DAY) });
	return format.format(date);
}
