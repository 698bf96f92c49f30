const DAY_MS = 86_400_000;

export const startOfDay = (time: Date): Date => new Date(time.getFullYear(), time.getMonth(), time.getDate());
export const addDays = (time: Date, days: number): Date => {
	const moved = new Date(time);
	moved.setDate(moved.getDate() + days);
	return moved;
};
/** As models know it, "2026-01-31": in the evening, or in the morning, UTC has another one. */
export const nameDay = (time: Date): string => time.toLocaleDateString("sv");
/** By the calendar: 0 within one day, however long it is; below 0 for days before. */
export const daysBetween = (from: Date, to: Date): number =>
	Math.round((startOfDay(to).getTime() - startOfDay(from).getTime()) / DAY_MS);

/** A time of the calendar names its zone. A date alone is that day wherever one is. */
export const parseEventTime = (time: string): Date =>
	new Date(/^\d{4}-\d\d-\d\d$/.test(time) ? `${time}T00:00` : time);
