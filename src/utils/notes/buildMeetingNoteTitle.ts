import { parseEventTime } from "#utils/activity/localDays.ts";
import { isPlaceholderNoteTitle, normalizeTitle } from "./isPlaceholderNoteTitle.ts";

type StartTime = Date | string | number | null | undefined;
interface TitleOptions {
	/** Of the interface. */
	locale?: string;
	/** For a meeting without a name. */
	fallback?: string;
}

/** Meetings of a series share their name, so it comes with the start. A placeholder stays one, to be replaced later. */
export function buildMeetingNoteTitle(
	summary: unknown,
	startTime: StartTime,
	{ locale, fallback = "New note" }: TitleOptions = {},
): string {
	const name = normalizeTitle(summary);
	if (isPlaceholderNoteTitle(name)) return name || fallback;
	const stamp = formatMeetingTimestamp(startTime, locale);
	return stamp ? `${name} — ${stamp}` : name;
}

export function formatMeetingTimestamp(startTime: StartTime, locale?: string): string | null {
	const start = typeof startTime === "string" ? parseEventTime(startTime) : new Date(startTime ?? "");
	const isWholeDay = typeof startTime === "string" && !startTime.includes(":");
	if (Number.isNaN(start.getTime())) return null;
	const format = (language?: string) =>
		start.toLocaleString(language || undefined, {
			month: "short",
			day: "numeric",
			...(!isWholeDay && { hour: "numeric", minute: "2-digit" }),
		});
	try {
		return format(locale);
	} catch {
		return format(); // no such language
	}
}
