import { expect, onTestFinished, test, vi } from "vitest";
import { fakeShell } from "#testing/fakeShell.ts";
import { openTestStore, temporaryStoreFile } from "#testing/openTestStore.ts";
import { updateStore } from "./updateStore.ts";

function begin({ isOlder }: { isOlder: boolean }) {
	vi.useFakeTimers();
	onTestFinished(() => void vi.useRealTimers());
	const file = temporaryStoreFile();
	const { store } = openTestStore({ file });
	if (isOlder) store.db?.exec("DROP VIEW notes_searched");
	store.db?.close();
	const { app, dialogs } = fakeShell();
	let finish = () => {};
	const asked: unknown[] = [];
	const ask = (question: unknown) => {
		asked.push(question);
		return new Promise<void>((resolve) => (finish = resolve));
	};
	const host = { app: Object.assign(app, { resourcesPath: null }), dialogs };
	const updated = updateStore(host, file, { ask, stop: async () => {} });
	const inSight = () => dialogs.shown.filter(({ signal }) => !signal?.aborted).length;
	return { app, asked, file, finish: () => finish(), inSight, updated };
}

test("an update that takes longer than two seconds is told until it is over, at once to whoever starts again", async () => {
	const { app, asked, file, finish, inSight, updated } = begin({ isOlder: true });
	vi.advanceTimersByTime(1900);
	expect([asked, inSight()]).toEqual([[file], 0]);
	app.events.emit("second-instance", []);
	expect(inSight()).toBe(1);
	vi.advanceTimersByTime(200);
	expect(inSight()).toBe(1);
	finish();
	await updated;
	app.events.emit("second-instance", []);
	vi.advanceTimersByTime(5000);
	expect(inSight()).toBe(0);
});

test("a store of this release is opened right away", async () => {
	const { asked, updated } = begin({ isOlder: false });
	await updated;
	expect(asked).toEqual([]);
});
