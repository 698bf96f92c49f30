import { useMemo, useSyncExternalStore } from "react";
import { useTranslation } from "react-i18next";
import { parseStoreTime } from "#utils/store/parseStoreTime.ts";

const eachMinute = (look: () => void) => {
	const timer = setInterval(look, 60_000);
	return () => clearInterval(timer);
};
/** Whoever travels takes an open window along. */
const useTimeZone = () => useSyncExternalStore(eachMinute, () => new Date().getTimezoneOffset());
/** It keeps the time zone in which it was made. */
const makeFormat = (language: string, _zone: number) =>
	new Intl.DateTimeFormat(language, { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" });

/** How a time of the store is shown; empty for what is none. */
export function useRecordingTime(): (time: string | number) => string {
	const { language } = useTranslation().i18n;
	const zone = useTimeZone();
	return useMemo(() => {
		const format = makeFormat(language, zone);
		return (time) => {
			const date = typeof time === "number" ? new Date(time) : parseStoreTime(time);
			return Number.isNaN(date.getTime()) ? "" : format.format(date);
		};
	}, [language, zone]);
}
