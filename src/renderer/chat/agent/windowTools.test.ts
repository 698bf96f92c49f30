// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { bridgeToStore } from "#testing/bridgeToStore.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";

const { store } = openTestStore();
const members = {
	...bridgeToStore(store),
	writeClipboard: vi.fn<() => Promise<object>>(async () => ({ success: true })),
	// Answers from the store for the range it is given, so the calendar test depends on the range
	// that the tool works out.
	gcalGetEventsInRange: async (from: string, to: string) => ({
		success: true,
		events: store.getCalendarEventsInRange(from, to),
	}),
};
await openTestWindow(members as never);
const { createToolRegistry } = await import("./windowTools.ts");
const tools = createToolRegistry({ isSignedIn: false, gcalConnected: true });
/**
 * Gives only the text for the user. An unknown tool name gives undefined, which fails the
 * comparison instead of throwing.
 */
const run = async (name: string, args: object) => (await tools.get(name)?.execute({ ...args }))?.displayText;

test("notes are filed in folders that exist, or in new ones", async () => {
	expect(store.createFolder("Stories").success).toBe(true);
	const folders = store.getFolders().length;
	const note = { title: "Fox", content: "Once" };
	// "stories" finds the folder "Stories" despite the small letter, so the number of folders
	// stays the same.
	expect(await run("create_note", { ...note, folder: "stories" })).toBe('Created note: "Fox"');
	expect(store.getFolders()).toHaveLength(folders);
	expect(await run("create_note", { ...note, folder: "Tales" })).toBe(
		'Created note: "Fox" in new folder "Tales"',
	);
	const id = store.getNotes(null, 1)[0]?.id;
	expect(await run("update_note", { id, folder: "Myths" })).toBe(
		'Updated note: "Fox" (moved to new folder "Myths")',
	);
	// An empty title counts as none, which leaves nothing to update.
	expect(await run("update_note", { id, title: "" })).toBe(
		"At least one of title, content, or folder must be provided",
	);
	expect(await run("update_note", { id: 999, title: "Hen" })).toBe("Note with ID 999 not found");
});

test("what is copied is reported shortly, and a failure as one", async () => {
	// Of the 150 characters the first 100 are repeated, followed by three dots.
	expect(await run("copy_to_clipboard", { text: "x".repeat(150) })).toBe(
		`Copied to clipboard: "${"x".repeat(100)}..."`,
	);
	members.writeClipboard.mockResolvedValueOnce({ success: false, error: "Busy" });
	expect(await run("copy_to_clipboard", { text: "x" })).toBe("Failed to copy to clipboard: Busy");
});

// One minute before midnight on the last day of a month, so tomorrow is in February. Only Date is
// faked; real timers keep asynchronous work going. The hook applies to the tests above too.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 0, 31, 23, 59) }));
afterEach(() => void vi.useRealTimers());
test.each([
	["today", "Late, Holidays"],
	["tomorrow", "Late, Morning, Night, Offsite"],
	["week", "Late, Holidays, Morning, Night, Offsite"],
])("the calendar %s", async (timeRange, found) => {
	// A plain date string makes an all-day event; a Date is stored as a moment in UTC.
	const event = (summary: string, start: Date | string, end: Date | string) => ({
		id: summary,
		calendar_id: "work",
		summary,
		is_all_day: typeof start === "string",
		start_time: typeof start === "string" ? start : start.toISOString(),
		end_time: typeof end === "string" ? end : end.toISOString(),
	});
	// Days past 31 roll over: 32 is 1 February and 33 is 2 February.
	const at = (day: number, hour: number) => new Date(2026, 0, day, hour);
	store.upsertCalendarEvents([
		event("Over", at(31, 20), at(31, 21)),
		event("Late", at(31, 23), at(32, 1)),
		event("Morning", at(32, 8), at(32, 9)),
		event("Night", at(32, 23), at(33, 0)),
		event("Holidays", "2026-01-30", "2026-02-01"),
		event("Offsite", "2026-02-01", "2026-02-02"),
	]);
	// "Over" ended at 21:00 and is never found, not even today. "Late" runs from 23:00 to 01:00
	// and so belongs to both days.
	const result = await tools.get("get_calendar_events")?.execute({ timeRange });
	const { data } = result as { data: { summary: string }[] };
	expect(data.map(({ summary }) => summary).sort()).toEqual(found.split(", ").sort());
	// An all-day event is stored with the day after its last one as its end, but told with the
	// last day itself: 2026-02-01 becomes 2026-01-31.
	const told = [
		{ summary: "Holidays", start: "2026-01-30", end: "2026-01-31", allDay: true },
		{ summary: "Night", end: "2026-02-02 00:00:00" }, // as the user's clock says
	].filter(({ summary }) => found.includes(summary));
	// Compares only those of the two that this range should find: Holidays today, Night tomorrow,
	// both for the week. Their order counts here, unlike in the sorted check above.
	expect(data.filter(({ summary }) => told.some((event) => event.summary === summary))).toMatchObject(told);
});
