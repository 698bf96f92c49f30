import type { TFunction } from "i18next";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useNow } from "#renderer/ui/useNow.ts";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** "now", "5m", "3h", "2d", then the date; empty for what is no time. Making the format takes longer than drawing a row. */
export function formatRelativeAge(
	time: string,
	t: TFunction,
	format: Intl.DateTimeFormat,
	now = Date.now(),
): string {
	const date = parseStoreTime(time);
	const age = now - date.getTime();
	if (Number.isNaN(age)) return "";
	if (age < MINUTE) return t("notes.list.timeNow");
	if (age < HOUR) return t("notes.list.minutesAgo", { count: Math.floor(age / MINUTE) });
	if (age < DAY) return t("notes.list.hoursAgo", { count: Math.floor(age / HOUR) });
	if (age < 7 * DAY) return t("notes.list.daysAgo", { count: Math.floor(age / DAY) });
	return format.format(date);
}

/** Ages for a list; it is drawn again each minute. */
export function useRelativeAge(): (time: string) => string {
	const { t, i18n } = useTranslation();
	const now = useNow(MINUTE);
	return useMemo(() => {
		const format = new Intl.DateTimeFormat(i18n.language, { month: "short", day: "numeric" });
		return (time) => formatRelativeAge(time, t, format, Math.max(now, Date.now()));
	}, [t, i18n.language, now]);
}
