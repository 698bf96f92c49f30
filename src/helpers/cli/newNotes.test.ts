/*
 * Saves notes in a test store, hands them to NewNotes and records which of its two callbacks they
 * reach. The clock is faked before each test, so a round of two seconds ends only when a test
 * moves it. A round reads its notes from the store again, so changes made meanwhile count.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openTestStore } from "#testing/openTestStore.ts";
import { NewNotes } from "./newNotes.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("of a script's thousands of notes windows hear the first at once, and of the latest later", () => {
	const { store } = openTestStore();
	const told: string[] = [];
	const indexed: string[] = [];
	const noteChanges = {
		added: ({ title }: { title: string }) => void told.push(title),
		refresh: ({ title }: { title: string }) => void indexed.push(title),
	};
	const notes = new NewNotes({ databaseManager: store, noteChanges });
	const ids = Array.from({ length: 202 }, (_, index) => {
		const { note } = store.saveNote(`Note ${index}`, "");
		notes.add(note);
		return note.id;
	});
	expect(told).toEqual(["Note 0"]);
	store.deleteNote(ids.at(-1)!);
	store.updateNote(ids.at(-2)!, { title: "Renamed" });
	vi.advanceTimersByTime(2000);
	// Note 0 was told at once, and 201 wait. The first 201 - 50 = 151 are only refreshed; of the
	// last 50 the deleted one is skipped: 1 + 49 told.
	expect([told.length, told.at(-1), indexed.length]).toEqual([50, "Renamed", 151]);
	// A round without any note ends the waiting, so the next note is told at once again.
	vi.advanceTimersByTime(2000);
	notes.add(store.saveNote("Alone", "").note);
	expect(told.at(-1)).toBe("Alone");
});

test("the open workspace hears of its new notes, however many another one gets after them", () => {
	const { store } = openTestStore();
	const told: string[] = [];
	const noteChanges = { added: ({ title }: { title: string }) => void told.push(title), refresh: () => {} };
	const notes = new NewNotes({ databaseManager: store, noteChanges });
	const add = (title: string, folder: number) =>
		notes.add(store.saveNote(title, "", "personal", null, null, folder).note);
	for (let tree = 0; tree < 30; tree++) add("Tree", 1);
	for (let other = 0; other < 60; other++) add("Other", 2);
	// One limit of 50 for all 89 waiting notes would leave out the 29 trees among them, since they
	// came first.
	vi.advanceTimersByTime(2000);
	expect(told.filter((title) => title === "Tree")).toHaveLength(30);
});
