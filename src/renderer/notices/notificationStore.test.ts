// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { createNotificationStore } from "./notificationStore.ts";

const DAY = 24 * 60 * 60 * 1000;
/**
 * The clock of every store here, moved by hand and only forwards.
 */
let time = 0;
/**
 * Each call acts as another window: a store of its own over the same localStorage.
 */
const open = () => createNotificationStore(() => time);
const error = (title: string) => ({ type: "error" as const, title, description: "" });
beforeEach(() => {
	localStorage.clear();
	time += DAY; // the windows of former tests are still there, with what they have just added
});

test("keeps the newest fifty of a day, for every window", () => {
	const panel = open();
	const overlay = open();
	overlay.addNotification(error("from the overlay"));
	// One millisecond short of a day, so the overlay's entry isn't too old yet; it is the fifty
	// that follow that leave no room for it.
	time += DAY - 1;
	for (let number = 1; number <= 50; number++) panel.addNotification(error(`${number}`));
	const titles = panel.store.getState().notifications.map(({ title }) => title);
	expect([titles.length, titles[0], titles.at(-1)]).toEqual([50, "50", "1"]);
	// The fifty are now exactly one day old, which is already too old. A newly opened store drops
	// them and writes the empty list back.
	time += DAY;
	expect([open().store.getState().notifications, localStorage["app-notifications"]]).toEqual([[], "[]"]);
});

test("what another window has written counts as unread", () => {
	const panel = open();
	open().addNotification(error("from the overlay"));
	// Browsers send this event only to other windows, so it is dispatched by hand. The second one
	// announces the same list and must not raise the count again.
	dispatchEvent(new StorageEvent("storage", { key: "app-notifications" }));
	dispatchEvent(new StorageEvent("storage", { key: "app-notifications" }));
	expect(panel.store.getState()).toMatchObject({
		unreadCount: 1,
		notifications: [{ title: "from the overlay" }],
	});
});

test("two windows that add one at the same moment lose none of both, and bring back none that was dismissed", () => {
	const { store, addNotification } = open();
	// Plays the other window, which first writes its list and then makes itself heard.
	const hear = (stored: object[]) => {
		localStorage.setItem("app-notifications", JSON.stringify(stored));
		dispatchEvent(new StorageEvent("storage", { key: "app-notifications" }));
	};
	const titles = () => store.getState().notifications.map(({ title }) => title);
	addNotification(error("here"));
	// This list lacks "here", as if the other window had written without having seen it.
	hear([{ ...error("there"), id: "other", timestamp: time }]);
	expect(titles()).toEqual(["here", "there"]);
	// A newly opened store finds both, so the merged list was also written back and not just kept
	// in memory.
	expect(open().store.getState()).toMatchObject({ notifications: [{ title: "here" }, { title: "there" }] });
	// By now both entries have been stored together, so their absence means dismissal and they
	// must not be added again.
	hear([]);
	expect(titles()).toEqual([]);
});

test("a window that opens leaves a list without old ones as it is, and begins anew what is damaged", () => {
	open().addNotification(error("here"));
	// Set up after the first entry is written, so it sees only what opening a second store does.
	const write = vi.spyOn(localStorage, "setItem");
	expect(open().store.getState().notifications).toHaveLength(1);
	expect(write).not.toHaveBeenCalled();
	write.mockRestore();
	// Cut off in the middle, so it can't be parsed as JSON.
	localStorage.setItem("app-notifications", "[{");
	open();
	expect(localStorage["app-notifications"]).toBe("[]");
});

test("reading clears the count, dismissing doesn't", () => {
	const { store, addNotification, dismissNotification, markAllRead, clearAll } = open();
	addNotification(error("one"));
	addNotification(error("two"));
	// The newest entry comes first, so this dismisses "two"; the unread count stays at 2 until
	// everything is marked as read.
	dismissNotification(store.getState().notifications[0]!.id);
	expect(store.getState()).toMatchObject({ unreadCount: 2, notifications: [{ title: "one" }] });
	markAllRead();
	expect(store.getState().unreadCount).toBe(0);
	clearAll();
	expect(store.getState().notifications).toEqual([]);
});

test("what names a note goes with it", () => {
	const { store, addNotification, forgetNote } = open();
	// The entry without a note checks that forgetting note 1 removes only what names it.
	for (const noteId of [1, 2, undefined]) addNotification({ ...error(`note ${noteId}`), noteId });
	forgetNote(1);
	expect(store.getState().notifications.map(({ title }) => title)).toEqual(["note undefined", "note 2"]);
});

test("what was said goes with all sound", () => {
	const { store, addNotification, forgetSpoken } = open();
	// Each title is the name of the entry's own key, so the remaining titles show which kind was
	// kept: text and transcriptionId go, a bare noteId stays.
	for (const about of [{ text: "Words" }, { transcriptionId: 1 }, { noteId: 1 }])
		addNotification({ ...error(Object.keys(about).join()), ...about });
	forgetSpoken();
	expect(store.getState().notifications.map(({ title }) => title)).toEqual(["noteId"]);
});

test("a full storage fails nobody who has something to tell", () => {
	const { store, addNotification } = open();
	// Throws what a browser throws when the quota is used up; the entry must still reach the
	// store's state.
	const setItem = vi.spyOn(localStorage, "setItem").mockImplementation(() => {
		throw new DOMException("full", "QuotaExceededError");
	});
	addNotification(error("one"));
	setItem.mockRestore();
	expect(store.getState()).toMatchObject({ unreadCount: 1, notifications: [{ title: "one" }] });
});
