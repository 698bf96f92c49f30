import { existsSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { terminal } from "#helpers/app/terminal.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { needsX11 } from "./desktopSwitches.ts";
import { prewarmEngines } from "./prewarm.ts";
import { acquireChannelInstanceLock } from "./singleInstance.ts";
import { getOAuthProtocol } from "./urlScheme.ts";

test.each([
	["GNOME on Wayland", "wayland", "ubuntu:GNOME", [], true],
	["KDE on Wayland", "wayland", "KDE", [], true],
	["the copy itself", "wayland", "KDE", ["--ozone-platform=x11"], false],
	["another desktop", "wayland", "sway", [], false],
	["X11", "x11", "GNOME", [], false],
])("a copy on X11 is started: %s", (_case, type, desktop, argv, expected) => {
	expect(needsX11(argv, { XDG_SESSION_TYPE: type, XDG_CURRENT_DESKTOP: desktop })).toBe(expected);
});

test.each([
	[{ CORVALEN_PROTOCOL: " Corvalen-Test " }, "corvalen-test"],
	[{ VITE_CORVALEN_PROTOCOL: "own", CORVALEN_PROTOCOL: "other" }, "own"],
	[{ CORVALEN_PROTOCOL: "1x", CORVALEN_CHANNEL: "staging" }, "corvalen-staging"],
	[{ CORVALEN_PROTOCOL: "a b", CORVALEN_CHANNEL: "development" }, "corvalen-dev"],
	[{}, "corvalen"],
])("scheme from %j", (env, expected) => {
	expect(getOAuthProtocol(env)).toBe(expected);
});

test.each([
	["nobody", null, true],
	["no number", "abc", true],
	["a process that has ended", String(2 ** 22 + 1), true],
	["a process with our number, before a restart", String(process.pid), true],
	["a process that runs", String(process.ppid), false],
])("the lock is held by %s", (_case, holder, isFree) => {
	vi.spyOn(terminal, "warn").mockImplementation(() => {});
	const dataPath = mkdtempSync(join(tmpdir(), "lock-"));
	const file = join(dataPath, ".instance-lock");
	if (holder !== null) writeFileSync(file, holder);
	const exit = vi.fn<(code: number) => void>();
	const app = { dataPath, appPath: "", exit, requestInstanceLock: () => true };
	expect(acquireChannelInstanceLock(app, "development")).toBe(isFree);
	expect(readFileSync(file, "utf8")).toBe(isFree ? String(process.pid) : holder);
	expect(exit.mock.calls).toEqual(isFree ? [] : [[0]]);
	expect(existsSync(file)).toBe(true);
});

test("without a lock the start goes on: the user hears from it what is wrong with the data folder", () => {
	vi.spyOn(terminal, "warn").mockImplementation(() => {});
	const exit = vi.fn<(code: number) => void>();
	const requestInstanceLock = () => {
		throw new Error("read-only");
	};
	expect(
		acquireChannelInstanceLock({ dataPath: "/", appPath: "", exit, requestInstanceLock }, "production"),
	).toBe(true);
	expect(exit).not.toHaveBeenCalled();
});

test("the language model that each dictation needs is warmed up, the agent's only without one", async () => {
	const lookForLanguage = vi.fn<() => Promise<void>>(async () => {});
	const installed: { isDownloaded: boolean }[] = [{ isDownloaded: false }];
	const warmed: string[] = [];
	const made = {
		databaseManager: { getKeptSettings: () => KEPT_SETTINGS },
		whisperManager: { initializeAtStartup: async () => {} },
		whisperCudaManager: { isInUse: () => false },
		parakeetManager: { initializeAtStartup: async () => {} },
		modelManager: {
			prewarmServer: async (model: string) => void warmed.push(model),
			getModelsWithStatus: async () => installed,
		},
		speechReadiness: { lookForLanguage },
		speechSettings: { getWhisperVadOptionsForContext: () => ({}) },
	} as unknown as Parameters<typeof prewarmEngines>[0];
	const agent = { DICTATION_AGENT_PROVIDER: "local", LOCAL_DICTATION_AGENT_MODEL: "small" };
	prewarmEngines(made, { REASONING_PROVIDER: "local", LOCAL_REASONING_MODEL: "large", ...agent });
	prewarmEngines(made, { CLEANUP_PROVIDER: "openai", LOCAL_CLEANUP_MODEL: "large", ...agent });
	expect(warmed).toEqual(["large", "small"]);

	// Whoever has a local model gets the engine for it.
	await vi.waitFor(() => expect(lookForLanguage).toHaveBeenCalledTimes(2));
	prewarmEngines(made, {});
	await new Promise(setImmediate);
	expect(lookForLanguage).toHaveBeenCalledTimes(2);
	installed.push({ isDownloaded: true });
	prewarmEngines(made, {});
	await vi.waitFor(() => expect(lookForLanguage).toHaveBeenCalledTimes(3));
});
