/*
 * Follows `keepStorage` from a first good copy through changes made after the storage was emptied,
 * with real files and faked timers.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { runInNewContext } from "node:vm";
import { afterEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { copyOf, keepStorage } from "./keptStorage.ts";

afterEach(() => void vi.useRealTimers());

test("a storage that the browser has emptied doesn't replace the copy of the settings", async () => {
	vi.useFakeTimers();
	const profile = temporaryFolder();
	const folder = join(profile, "Default", "Local Storage", "leveldb");
	mkdirSync(folder, { recursive: true });
	let localStorage: object = { isWholeStorage: "true", theme: "dark" };
	// Reads the variable at each call, so the later assignment empties what the script sees.
	const ask = vi.fn<(script: string) => Promise<unknown>>(async (script) =>
		runInNewContext(script, { localStorage }),
	);
	keepStorage(profile, ask);
	const hasSettings = () => expect(readFileSync(copyOf(profile), "utf8")).toContain("dark");
	// Files and their events take real time, so each retry moves the clock by another copy delay.
	const later = (check: () => void) =>
		vi.waitFor(() => {
			vi.advanceTimersByTime(5000);
			check();
		});
	await later(hasSettings);
	localStorage = {};
	// The first copy was call 1; each changed log brings one more.
	for (const turn of [2, 3]) {
		writeFileSync(join(folder, "000003.log"), String(turn));
		await later(() => expect(ask).toHaveBeenCalledTimes(turn));
	}
	hasSettings();
});
