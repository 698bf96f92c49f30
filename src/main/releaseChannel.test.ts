/*
 * Checks how the release channel, the data folder and the macOS search path are settled at the
 * start. Real files in a fresh temporary folder stand for the installation and the user's data, so
 * reading, moving and failing to move happen on the disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { terminal } from "#helpers/app/terminal.ts";
import {
	configureChannelUserDataPath,
	resolveStartupChannel,
	setupProductionPath,
} from "./releaseChannel.ts";

let folder: string;
beforeEach(() => {
	folder = mkdtempSync(join(tmpdir(), "channel-"));
	vi.spyOn(terminal, "log").mockImplementation(() => {});
	vi.spyOn(terminal, "error").mockImplementation(() => {});
});
/**
 * With these flags the channel is read from the built-in file; a case changes one of them to get
 * past that.
 */
const installed = { packaged: true, defaultApp: false, genericExecutable: false };
/**
 * A new object each time, because choosing the data folder writes `dataPath` into it.
 */
const makeApp = (change: object) => ({
	...installed,
	appPath: folder,
	appDataPath: folder,
	dataPath: "",
	...change,
});

test.each([
	[
		"an installed build ignores the environment",
		{},
		"production",
		{ CORVALEN_CHANNEL: "staging" },
		"production",
	],
	["an installed build follows what was built in", {}, " Staging ", {}, "staging"],
	["an unknown built-in name", {}, "beta", {}, "production"],
	[
		"the environment decides a run from the sources",
		{ packaged: false },
		"production",
		{ VITE_CORVALEN_CHANNEL: "staging" },
		"staging",
	],
	["leftover build settings don't", { genericExecutable: true }, "staging", {}, "development"],
	["a development run", { packaged: false }, "staging", { NODE_ENV: "development" }, "development"],
	["an unpackaged production run", { packaged: false }, "staging", {}, "production"],
])("channel: %s", (_case, change, baked, env, expected) => {
	// Written for every case, also where it must be ignored: a generic executable with "staging"
	// built in still has to answer "development".
	mkdirSync(join(folder, "dist", "page"), { recursive: true });
	writeFileSync(
		join(folder, "dist", "page", "runtime-env.json"),
		JSON.stringify({ CORVALEN_CHANNEL: baked }),
	);
	expect(resolveStartupChannel(makeApp(change), env)).toBe(expected);
});

test.each([
	["production", ["Talvenmark"], ["Corvalen"], "Corvalen"],
	["production", ["Corvalen", "Talvenmark"], ["Corvalen", "Talvenmark"], "Corvalen"],
	["staging", ["Talvenmark", "Talvenmark-staging"], ["Corvalen-staging", "Talvenmark"], "Corvalen-staging"],
	["development", [], [], "Corvalen-development"],
] as const)("data folder on %s with %j", (channel, before, after, used) => {
	for (const name of before) mkdirSync(join(folder, name));
	const app = makeApp({});
	// With only the former folder there, it is renamed. With both there, neither moves and the
	// current one is used. With none, the path is set but no folder is made.
	configureChannelUserDataPath(app, channel);
	expect(readdirSync(folder)).toEqual(after);
	expect(app.dataPath).toBe(join(folder, used));
});

test("a folder that can't be moved is used where it is", () => {
	mkdirSync(join(folder, "Talvenmark"));
	// `existsSync` follows the link and finds nothing, so a move is planned; the rename then
	// fails, because a folder can't replace a link.
	symlinkSync(join(folder, "nowhere"), join(folder, "Corvalen")); // not there for a test, in the way of a move
	const app = makeApp({});
	configureChannelUserDataPath(app, "production");
	expect(app.dataPath).toBe(join(folder, "Talvenmark"));
	expect(existsSync(app.dataPath)).toBe(true);
});

test("macOS gets the missing system folders at the end of its search path", () => {
	const env = { PATH: "/mine:/usr/bin:/bin:/usr/sbin:/sbin" };
	setupProductionPath("linux", env);
	expect(env.PATH).toBe("/mine:/usr/bin:/bin:/usr/sbin:/sbin");
	// Four of the six system folders are there already and keep their places; the two missing ones
	// follow at the end.
	setupProductionPath("darwin", env);
	expect(env.PATH).toBe("/mine:/usr/bin:/bin:/usr/sbin:/sbin:/usr/local/bin:/opt/homebrew/bin");
});
