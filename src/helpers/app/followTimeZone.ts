/**
 * Node keeps the time zone in which it began, until this variable changes. Whoever travels takes a running application
 * along. A zone that was chosen for this program alone stays.
 */
export function followTimeZone(): void {
	if (process.env.TZ === undefined) delete process.env.TZ;
}
