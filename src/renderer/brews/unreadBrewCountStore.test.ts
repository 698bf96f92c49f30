/*
 * Checks on fresh stores with a mocked bridge that refreshes are merged and that marks vanish
 * before the main process answers.
 */
import { expect, test, vi } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { createUnreadBrewCounts } from "./unreadBrewCountStore.ts";

// Importing the store builds the window's own instance, which merely keeps the bridge, so an empty
// one will do.
vi.mock("#renderer/app/bridge.ts", () => ({ bridge: {} }));
const getUnreadBrewCounts = vi.fn<AppBridge["getUnreadBrewCounts"]>();
const markBrewsSeen = vi.fn<AppBridge["markBrewsSeen"]>().mockResolvedValue({ success: true, changed: 1 });
const open = () => createUnreadBrewCounts({ getUnreadBrewCounts, markBrewsSeen });

test("ten refreshes asked for while one runs are one more", async () => {
	getUnreadBrewCounts.mockReset().mockResolvedValue({ 1: 2 });
	const { refreshUnreadBrewCounts } = open();
	// The first call starts reading; the other ten set the same flag, which causes one second
	// read.
	await Promise.all(Array.from({ length: 11 }, refreshUnreadBrewCounts));
	expect(getUnreadBrewCounts).toHaveBeenCalledTimes(2);
});

test("a note that is looked at loses its mark at once; counts that can't be read stay", async () => {
	getUnreadBrewCounts.mockReset().mockResolvedValueOnce({ 1: 2, 3: 1 }).mockRejectedValue(new Error("busy"));
	const { store, refreshUnreadBrewCounts, markNoteBrewsSeen } = open();
	await refreshUnreadBrewCounts();
	// Not awaited yet, so the next line sees the state before any answer.
	const seen = markNoteBrewsSeen(1);
	expect(store.getState().counts).toEqual({ 3: 1 });
	await seen;
	expect(store.getState().counts).toEqual({ 3: 1 });
});
