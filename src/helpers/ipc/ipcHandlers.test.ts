/*
 * Checks the bridge contract against the handlers: names and channels must not repeat, and rows
 * that a window can ask must have someone registered for them. registeredChannels builds a real
 * IPCHandlers on a message stub that merely notes the channels, so the second test compares what
 * the constructor registers with what the contract lists.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { contract } from "#bridge/appBridge.ts";
import type { Row } from "#bridge/define.ts";
import { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { openTestStore } from "#testing/openTestStore.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { type HubParts, IPCHandlers } from "./ipcHandlers.ts";

const tables: [name: string, table: Record<string, Row>][] = Object.entries(contract);
const channelOf = (row: Row): string => ("channel" in row ? row.channel : "");
/**
 * Both kinds come from a window and need a handler; rows of another kind are not looked for among
 * the registered channels.
 */
const isAsked = (row: Row): boolean => row.kind === "request" || row.kind === "send";

/** The hub on real managers where it asks them at its construction. */
function registeredChannels(): string[] {
	const channels: string[] = [];
	const register = (channel: string) => {
		channels.push(channel);
		return () => {};
	};
	const { shell, manager } = testWindowManager();
	const folders = { dataPath: shell.app.dataPath, appPath: shell.app.dataPath, resourcesPath: null };
	const secrets = { isAvailable: () => false } as never;
	const parts = {
		...shell,
		messages: { handle: register, on: register },
		windowManager: manager,
		hotkeyManager: manager.hotkeyManager,
		environmentManager: new EnvironmentManager(folders, secrets, {}),
		databaseManager: openTestStore().store,
		whisperManager: { serverManager: new EventEmitter() },
		dictationStreams: {},
	};
	// The cast hides that many managers are absent. That works as long as handler groups only keep
	// a reference while being built; one that calls a missing manager there breaks this test.
	new IPCHandlers(parts as unknown as HubParts);
	return channels;
}

test("no member and no channel is declared twice", () => {
	const members = tables.flatMap(([, table]) => Object.keys(table));
	// ROWS in ipcHandlers.ts merges the tables by member name, so a repeated name would let the
	// later row replace the earlier one.
	expect(members).toHaveLength(new Set(members).size);
	const rows = tables.flatMap(([, table]) => Object.values(table)).filter((row) => row.kind !== "local");
	const channels = rows.map(channelOf);
	const twice = channels.filter((channel, index) => channels.indexOf(channel) !== index);
	expect(twice).toEqual(["floating-icon-auto-hide-changed"]); // told by a window, and on to the overlay
});

test("every request is answered", () => {
	const registered = registeredChannels();
	expect(registered).toHaveLength(new Set(registered).size);
	const rows = tables.flatMap(([, table]) => Object.entries(table));
	const missing = rows.filter(([, row]) => isAsked(row) && !registered.includes(channelOf(row)));
	expect(missing.map(([member]) => member)).toEqual([]);
});
