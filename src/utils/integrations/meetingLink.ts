import type { CalendarEvent } from "#types/calendar.ts";
import { storedObjects } from "./storedObjects.ts";

/** An invitation comes from other people, who may put any address into it. */
export function isOpenableMeetingUrl(value: unknown): value is string {
	const url = typeof value === "string" ? value.trim() : "";
	return URL.canParse(url) && /^https?:$/.test(new URL(url).protocol);
}

/** Where the call of a meeting is; never a telephone number. */
export function resolveMeetingLink(
	event: Pick<CalendarEvent, "hangout_link" | "conference_data">,
): string | null {
	const calls = storedObjects(event.conference_data, "entryPoints")
		.filter(({ entryPointType }) => entryPointType === "video")
		.map(({ uri }) => uri);
	return [event.hangout_link, ...calls].find(isOpenableMeetingUrl)?.trim() ?? null;
}
