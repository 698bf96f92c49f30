import type { CalendarAttendee } from "#types/calendar.ts";
import type { OneOnOneAttendee } from "#types/meetings.ts";

/** The people of a note, as the calendar or somebody by hand has entered them. */
export function parseParticipants(stored: string | null | undefined): Partial<CalendarAttendee>[] {
	try {
		const people: unknown = JSON.parse(stored || "[]");
		return Array.isArray(people) ? people.filter((person) => person instanceof Object) : [];
	} catch {
		return []; // typed by hand in earlier days
	}
}

/** The only one who takes part beside the owner, to whom the given addresses belong. */
export function otherParticipant(
	stored: string | null | undefined,
	ownAddresses: readonly string[],
): OneOnOneAttendee | null {
	const own = new Set(ownAddresses.map((address) => address.toLowerCase()));
	const others = parseParticipants(stored).filter(
		({ self, email }) => self !== true && !own.has((email ?? "").toLowerCase()),
	);
	const [other] = others;
	const displayName = other?.displayName || other?.email;
	if (others.length !== 1 || !displayName) return null;
	return { displayName, email: other.email?.toLowerCase().trim() || null };
}
