import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

/** How a time of the store is shown; empty for what is none. */
export function useRecordingTime(): (time: string | number) => string {
	const { language } = useTranslation().i18n;
	return useMemo(() => {
		const style = { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" } as const;
		const format = new Intl.DateTimeFormat(language, style);
		return (time) => {
			const date = typeof time === "number" ? new Date(time) : parseStoreTime(time);
			return Number.isNaN(date.getTime()) ? "" : format.format(date);
		};
	}, [language]);
}
