// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { bridgeToStore } from "#testing/bridgeToStore.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";

const { store } = openTestStore();
const members = {
	...bridgeToStore(store),
	writeClipboard: vi.fn<() => Promise<object>>(async () => ({ success: true })),
	gcalGetUpcomingEvents: vi.fn<() => Promise<object>>(),
};
await openTestWindow(members as never);
const { createToolRegistry } = await import("./windowTools.ts");
const tools = createToolRegistry({ isSignedIn: false, gcalConnected: true });
const run = async (name: string, args: object) => (await tools.get(name)?.execute({ ...args }))?.displayText;

test("notes are filed in folders that exist, or in new ones", async () => {
	expect(store.createFolder("Stories").success).toBe(true);
	const folders = store.getFolders().length;
	const note = { title: "Fox", content: "Once" };
	expect(await run("create_note", { ...note, folder: "stories" })).toBe('Created note: "Fox"');
	expect(store.getFolders()).toHaveLength(folders);
	expect(await run("create_note", { ...note, folder: "Tales" })).toBe(
		'Created note: "Fox" in new folder "Tales"',
	);
	const id = store.getNotes(null, 1)[0]?.id;
	expect(await run("update_note", { id, folder: "Myths" })).toBe(
		'Updated note: "Fox" (moved to new folder "Myths")',
	);
	expect(await run("update_note", { id, title: "" })).toBe(
		"At least one of title, content, or folder must be provided",
	);
	expect(await run("update_note", { id: 999, title: "Hen" })).toBe("Note with ID 999 not found");
});

test("what is copied is reported shortly, and a failure as one", async () => {
	expect(await run("copy_to_clipboard", { text: "x".repeat(150) })).toBe(
		`Copied to clipboard: "${"x".repeat(100)}..."`,
	);
	members.writeClipboard.mockResolvedValueOnce({ success: false, error: "Busy" });
	expect(await run("copy_to_clipboard", { text: "x" })).toBe("Failed to copy to clipboard: Busy");
});

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 0, 31, 23, 59) }));
afterEach(() => void vi.useRealTimers());
const event = (summary: string, day: number, hour: number) => ({
	summary,
	start_time: new Date(2026, 0, day, hour - 1).toISOString(),
	end_time: new Date(2026, 0, day, hour).toISOString(),
});
test.each([
	["today", 1, "Late, Morning, Night"],
	["tomorrow", 1441, "Morning, Night"],
	["week", 10_080, "Late, Morning, Night"],
])("the calendar %s", async (timeRange, minutes, found) => {
	const events = [event("Late", 32, 0), event("Morning", 32, 9), event("Night", 33, 0)];
	members.gcalGetUpcomingEvents.mockResolvedValueOnce({ success: true, events });
	const result = await tools.get("get_calendar_events")?.execute({ timeRange });
	expect(members.gcalGetUpcomingEvents).toHaveBeenLastCalledWith(minutes);
	const { data } = result as { data: { summary: string; end: string }[] };
	expect(data.map(({ summary }) => summary).join(", ")).toBe(found);
	expect(data.at(-1)?.end).toBe("2026-02-02 00:00:00"); // as the user's clock says
});
