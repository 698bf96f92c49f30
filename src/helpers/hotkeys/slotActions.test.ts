/*
 * Checks on a fake clock that a quick second press is dropped, and that each slot counts its own
 * presses.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createSlotActions } from "./slotActions.ts";

afterEach(() => void vi.useRealTimers());

test("two presses in a row end a recording and don't begin the next one", () => {
	vi.useFakeTimers();
	const done: string[] = [];
	const actions = createSlotActions({ isInListeningMode: () => false }, () => false, {
		record: () => done.push("record"),
		meeting: () => done.push("meeting"),
		agent: () => done.push("agent"),
	});
	// Presses fall at 0, 200 and 800 ms; only the second is within 500 ms of one that counted.
	for (const waited of [0, 200, 600]) {
		vi.advanceTimersByTime(waited);
		actions.record();
	}
	actions.meeting(); // another key
	expect(done).toEqual(["record", "record", "meeting"]);
});
