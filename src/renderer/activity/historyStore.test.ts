// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { standInBridge } from "#renderer/bridge/standInBridge.ts";
import type { TranscriptionGroup, TranscriptionItem } from "#types/store.ts";
import { createHistory } from "./historyStore.ts";

/**
 * The callbacks that are subscribed right now, by event name. Unsubscribing removes the entry, so
 * an empty map means that everything was stopped.
 */
const heard = new Map<string, (value: never) => void>();
const subscription = (name: string) => (callback: (value: never) => void) => {
	heard.set(name, callback);
	return () => heard.delete(name);
};
/**
 * Plays the main process sending an event. With no subscriber for that name, nothing happens.
 */
const tell = (name: string, value: unknown) => heard.get(name)?.(value as never);
/**
 * Holds only the fields these tests look at; the cast covers the rest.
 */
const item = (id: number, text = "") => ({ id, text }) as TranscriptionItem;
const group = (id: number, change: Partial<TranscriptionGroup> = {}) =>
	({ id, status: "active", ...change }) as TranscriptionGroup;
const getTranscriptions = vi.fn<() => Promise<TranscriptionItem[]>>();
const getTranscriptionGroups = vi.fn<() => Promise<TranscriptionGroup[]>>();
const open = () =>
	createHistory(
		standInBridge({
			getTranscriptions,
			getTranscriptionGroups,
			onTranscriptionAdded: subscription("added"),
			onTranscriptionUpdated: subscription("updated"),
			onTranscriptionDeleted: subscription("deleted"),
			onTranscriptionGroupCreated: subscription("group-created"),
			onTranscriptionGroupUpdated: subscription("group-updated"),
		}),
	);

// Set anew before each test: ids 50 down to 1, newest first, which is exactly one full page.
beforeEach(() => {
	getTranscriptions.mockResolvedValue(Array.from({ length: 50 }, (_, index) => item(50 - index)));
	getTranscriptionGroups.mockResolvedValue([group(1, { transcription_count: 4 })]);
});

test("the newest fifty recordings are kept", async () => {
	const { store, listen, load } = open();
	const stop = listen();
	await load();
	// Adding 51 pushes out 1. Adding 7 again moves it to the front without a second copy, so there
	// are still 50. The update of 99 is ignored, as it isn't listed. Deleting 50 leaves 49 rows,
	// from 7, 51, 49 down to 2.
	tell("added", item(51));
	tell("added", item(7, "again"));
	tell("updated", item(99));
	tell("deleted", { id: 50 });
	const { transcriptions } = store.getState();
	expect(transcriptions.slice(0, 3).map(({ id }) => id)).toEqual([7, 51, 49]);
	expect([transcriptions.length, transcriptions.at(-1)?.id]).toEqual([49, 2]);
	stop();
	expect(heard.size).toBe(0);
});

test("a changed group keeps its count, and a new one ends it", async () => {
	const { store, listen, load } = open();
	listen();
	await load();
	// This event has no count, so the 4 that was loaded must survive the merge.
	tell("group-updated", group(1, { title: "Monday" }));
	// Only the new group is announced, yet group 1 has to become completed.
	tell("group-created", group(2));
	expect(store.getState().groups).toEqual([
		group(2),
		group(1, { title: "Monday", transcription_count: 4, status: "completed" }),
	]);
});

test("only recordings that can't be read are a failure", async () => {
	const { store, load } = open();
	getTranscriptionGroups.mockRejectedValue(new Error("locked"));
	await load();
	expect(store.getState().transcriptions).toHaveLength(50);
	// Now the recordings fail as well, and this error must reach the caller of load.
	getTranscriptions.mockRejectedValue(new Error("locked"));
	await expect(load()).rejects.toThrow("locked");
});
