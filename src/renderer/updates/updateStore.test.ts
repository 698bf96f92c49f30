// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { UpdateStatusResult } from "#types/updates.ts";
import { createUpdateStore } from "./updateStore.ts";

// The store's time limit runs on `setTimeout`, so fake timers let ten seconds pass at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const nothing: UpdateStatusResult = { updateAvailable: false, updateDownloaded: false, isDevelopment: false };

async function open(main: Partial<AppBridge> = {}, status: Partial<UpdateStatusResult> = {}) {
	const listeners = new Map<string, (event: unknown, payload: never) => void>();
	const on = (name: string) => (callback: (event: unknown, payload: never) => void) => {
		// One listener for each name, so the size of the map is the number of events that are
		// listened to.
		listeners.set(name, callback);
		return () => void listeners.delete(name);
	};
	const updates = createUpdateStore(
		standInBridge({
			getUpdateStatus: async () => ({ ...nothing, ...status }),
			getUpdateInfo: async () => (status.updateAvailable ? { version: "1.2.0" } : null),
			onUpdateAvailable: on("available"),
			onUpdateNotAvailable: on("none"),
			onUpdateDownloaded: on("downloaded"),
			onUpdateDownloadProgress: on("progress"),
			onUpdateError: on("error"),
			...main,
		}),
	);
	const leave = updates.join();
	// The first reading awaits two answers of the bridge. It has to end here, or it would write
	// over what a test does next.
	await vi.advanceTimersByTimeAsync(0);
	const happens = (name: string, payload: object = {}) => listeners.get(name)?.({}, payload as never);
	return { ...updates, state: updates.store.getState, happens, leave, listeners };
}

// Each row has the status that is read first, what the offer adds to its version, and what is left
// after "none". A missing `forceUpdate` in the offer keeps the earlier true, while an explicit
// false ends it.
test.each([
	["nothing was offered", {}, {}, { isKept: false, forceUpdate: false }],
	["it is downloaded", { updateDownloaded: true }, {}, { isKept: true, forceUpdate: false }],
	["it is required", {}, { forceUpdate: true }, { isKept: true, forceUpdate: true }],
	[
		"it is no longer required",
		{ forceUpdate: true },
		{ forceUpdate: false },
		{ isKept: false, forceUpdate: false },
	],
	["nothing new is said of that", { forceUpdate: true }, {}, { isKept: true, forceUpdate: true }],
])("a check without a newer version, when %s", async (_case, status, offer, { isKept, forceUpdate }) => {
	const { happens, state } = await open({}, status);
	happens("available", { version: "1.2.0", ...offer });
	happens("none");
	expect(state()).toMatchObject({ forceUpdate, status: { updateAvailable: isKept, forceUpdate } });
	expect(state().info?.version).toBe(isKept ? "1.2.0" : undefined);
});

test.each([
	["sends to the guide", { success: false, manualInstall: true }, undefined],
	["refuses", { success: false, message: "Downloads are off" }, "Downloads are off"],
])("no download goes on when the main process %s", async (_case, answer, message) => {
	// `toBe` below asks for the very same answer, since the caller reads from it whether to open
	// the guide.
	const { downloadUpdate, state } = await open({ downloadUpdate: async () => answer });
	expect(await downloadUpdate()).toBe(answer);
	expect(state()).toMatchObject({ isDownloading: false, downloadProgress: 0 });
	expect(state().error?.message).toBe(message);
});

test("a failure that is reported twice is one error, and the caller hears of it", async () => {
	// `happens` is declared one statement later. That works because this runs only when the
	// download is called, after `open` has answered.
	const reported = () => happens("error", { message: "No connection" });
	const { downloadUpdate, happens, state, store } = await open({
		downloadUpdate: async () => {
			reported();
			throw new Error("No connection");
		},
	});
	// A set compares objects by identity, so two errors with the same message would be two
	// entries. The null comes first because a download clears the old error as it starts.
	const errors = new Set<Error | null>();
	store.subscribe(({ error }) => errors.add(error));
	await expect(downloadUpdate()).rejects.toThrow("No connection");
	expect([...errors]).toEqual([null, new Error("No connection")]);
	expect(state().isDownloading).toBe(false);
});

test("an installation that doesn't end the application is reported after ten seconds", async () => {
	const { installUpdate, happens, state } = await open({ installUpdate: async () => ({ success: true }) });
	await expect(installUpdate()).rejects.toThrow("No update available to install");
	happens("downloaded", { version: "1.2.0" });
	await installUpdate();
	// One millisecond short of the limit nothing may have changed; the next one ends the
	// installation.
	await vi.advanceTimersByTimeAsync(9999);
	expect(state()).toMatchObject({ isInstalling: true, error: null });
	await vi.advanceTimersByTimeAsync(1);
	expect(state().isInstalling).toBe(false);
	expect(state().error?.message).toContain("Install timed out");
});

test("listens as long as anything shows updates", async () => {
	const { join, leave, listeners } = await open();
	// The second user adds no listeners, and the first one to leave takes none away: all five stay
	// until both have gone.
	const leaveToo = join();
	leave();
	expect(listeners.size).toBe(5);
	leaveToo();
	expect(listeners.size).toBe(0);
});
