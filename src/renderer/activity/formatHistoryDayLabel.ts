import type { TFunction } from "i18next";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

/** "Today", "Yesterday", else the date, for the calendar of whoever reads it. The time is the store's. */
export function formatHistoryDayLabel(
	time: string,
	t: TFunction,
	language: string,
	now = new Date(),
): string {
	const date = parseStoreTime(time);
	const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
	const isOn = (day: Date) => date.toDateString() === day.toDateString();
	if (isOn(now)) return t("controlPanel.history.dateGroups.today");
	if (isOn(yesterday)) return t("controlPanel.history.dateGroups.yesterday");
	return date.toLocaleDateString(language, { month: "short", day: "numeric", year: "numeric" });
}
