/*
 * Runs updateStore on a real temporary file, with a faked clock and shell and an update that lasts
 * until the test calls finish.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { fakeShell } from "#testing/fakeShell.ts";
import { openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";
import { updateStore } from "./updateStore.ts";

function begin(change = "") {
	vi.useFakeTimers();
	onTestFinished(() => void vi.useRealTimers());
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	// Comes after the store is opened, so that opening can't undo the change.
	store.db?.exec(change);
	store.db?.close();
	const { app, dialogs } = fakeShell();
	let finish = () => {};
	const started: string[] = [];
	const update = (program: string) => {
		started.push(program);
		// The executor runs at once, so finish already resolves this promise when begin returns.
		return new Promise<void>((resolve) => (finish = resolve));
	};
	const host = { app: Object.assign(app, { resourcesPath: null }), dialogs };
	const updated = updateStore(host, file, update);
	// An aborted signal counts as a closed window.
	const inSight = () => dialogs.shown.filter(({ signal }) => !signal?.aborted).length;
	return { app, started, finish: () => finish(), inSight, updated };
}

test("an update that takes longer than two seconds is told until it is over, at once to whoever starts again", async () => {
	const { app, started, finish, inSight, updated } = begin("DROP VIEW notes_searched");
	vi.advanceTimersByTime(1900);
	expect([started.length, inSight()]).toEqual([1, 0]);
	app.events.emit("second-instance", []);
	expect(inSight()).toBe(1);
	// Now 2100 ms have passed; a second window would mean that the early one left the timer
	// running.
	vi.advanceTimersByTime(200);
	expect(inSight()).toBe(1);
	finish();
	expect(await updated).toBe(true);
	app.events.emit("second-instance", []);
	vi.advanceTimersByTime(5000);
	expect(inSight()).toBe(0);
});

// Version 1 is below the count of steps, 9999 above it; only the former starts an update.
test.each([
	["of this release", "", 0],
	["that lacks the last step", "PRAGMA user_version = 1", 1],
	["of a later release", "PRAGMA user_version = 9999", 0],
])("a store %s", async (_case, change, count) => {
	const { started, updated, finish } = begin(change);
	finish();
	expect(await updated).toBe(false);
	expect(started).toHaveLength(count);
});
