import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { contract } from "#bridge/appBridge.ts";
import type { Row } from "#bridge/define.ts";
import { EnvironmentManager } from "#helpers/app/configuration/environmentManager.ts";
import { openTestStore } from "#helpers/store/openTestStore.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { type HubParts, IPCHandlers } from "./ipcHandlers.ts";

/** Tables whose requests aren't all answered yet. Each shrinks the list once it is complete, and never comes back. */
const PENDING = [
	"dictation",
	"notes",
	"conversations",
	"keys",
	"reasoning",
	"engines",
	"models",
	"streaming",
	"meetings",
	"liveCall",
	"agent",
	"calendar",
	"integrations",
	"notices",
	"cloud",
	"diagnostics",
];

const tables: [name: string, table: Record<string, Row>][] = Object.entries(contract);
const channelOf = (row: Row): string => ("channel" in row ? row.channel : "");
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
	};
	new IPCHandlers(parts as unknown as HubParts);
	return channels;
}

test("no member and no channel is declared twice", () => {
	const members = tables.flatMap(([, table]) => Object.keys(table));
	expect(members).toHaveLength(new Set(members).size);
	const rows = tables.flatMap(([, table]) => Object.values(table)).filter((row) => row.kind !== "local");
	const channels = rows.map(channelOf);
	const twice = channels.filter((channel, index) => channels.indexOf(channel) !== index);
	expect(twice).toEqual(["floating-icon-auto-hide-changed"]); // told by a window, and on to the overlay
});

test("a table is complete or pending", () => {
	const registered = registeredChannels();
	expect(registered).toHaveLength(new Set(registered).size);
	const missing = tables.map(([name, table]) => {
		const asked = Object.entries(table).filter(
			([, row]) => isAsked(row) && !registered.includes(channelOf(row)),
		);
		return [name, asked.map(([member]) => member)] as const;
	});
	const pending = missing.filter(([, members]) => members.length > 0);
	expect(pending.map(([name]) => name)).toEqual(PENDING);
});
