/*
 * Runs the whole start with the real order of steps but with fakes in place of the managers. The
 * fakes write what was made and called into one shared list, and the tests read from it what
 * happened, in which order, and what didn't. Each test can change the prepared answers before it
 * begins, since they are set up anew every time.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { Running } from "#helpers/app/running.ts";
import { terminal } from "#helpers/app/terminal.ts";
import { fakeShell } from "#testing/fakeShell.ts";
import { KEPT_SETTINGS } from "#utils/settings/keptSettings.ts";
import { DeepLinks } from "./deepLinks.ts";
import { type Managers, managers } from "./managers.ts";
import { Recipe } from "./recipe.ts";
import type { Start } from "./start.ts";
import { startApp } from "./startApp.ts";

/** What was made and asked, in order. */
let calls: string[];
/**
 * Keyed by slot and member, such as "cliBridge.start"; a call without an entry gives undefined.
 */
let answers: Record<string, () => unknown>;
beforeEach(() => {
	for (const level of ["log", "warn", "error"] as const)
		vi.spyOn(terminal, level).mockImplementation(() => {});
	calls = [];
	answers = {
		"environmentManager.getAgentKey": () => "off",
		"environmentManager.getRecordKey": () => "",
		"databaseManager.getKeptSettings": () => KEPT_SETTINGS,
		"hotkeyManager.registerSlot": () => ({ success: false, error: "taken" }),
		"whisperManager.initializeAtStartup": () => Promise.reject(new Error("no engine")),
		"parakeetManager.initializeAtStartup": () => Promise.resolve(),
		"cliBridge.start": () => Promise.reject(new Error("no port")),
	};
});

/** Every manager takes down what it is asked. */
function begin(): Start {
	const fake = (slot: string) => {
		calls.push(slot);
		const ask =
			(member: string) =>
			(...args: unknown[]) => {
				// Only the strings among the arguments are noted, so a call reads like
				// "windowManager.sendToControlPanel workspace-invitation-token abc", and one
				// without strings is just its name.
				const text = args.filter((arg) => typeof arg === "string").join(" ");
				calls.push(`${slot}.${member}${text && ` ${text}`}`);
				return answers[`${slot}.${member}`]?.();
			};
		// The queue needs a real object: through the proxy it would be a function without a
		// `start`.
		const parts: Record<string, unknown> = slot === "retranscription" ? { queue: { start() {} } } : {};
		// Any member that isn't held reads as a function, even `then`, so awaiting a fake itself
		// would never end.
		return new Proxy(parts, { get: (held, member: string) => held[member] ?? ask(member) });
	};
	// Steps with a name make a fake; the joins, which have none, run as they are and so are tested
	// too.
	const steps = managers.steps.map(([name, run]) => [name, name ? () => fake(name) : run] as const);
	const made = {} as Managers;
	const shell = {
		...fakeShell({ dataPath: mkdtempSync(join(tmpdir(), "start-")) }),
		session: { setContentSecurityPolicy: () => calls.push("policy"), serveMedia() {} },
	};
	const links = new DeepLinks("corvalen", made);
	// Opened before there is any window: the token must wait and reach the control panel after
	// both windows are made.
	links.open("corvalen://x/invitations/abc");
	const rest = { protocol: "corvalen", isProtocolRegistered: Promise.resolve(true), made, slots: made };
	return {
		shell: shell as unknown as Start["shell"],
		managers: new Recipe<Managers>(steps),
		running: new Running(),
		links,
		...rest,
	};
}

test("each part finds what it needs, and optional ones may fail", async () => {
	const start = begin();
	await startApp(start);
	const milestones = [
		"environmentManager",
		"databaseManager",
		"trayManager",
		"ipcHandlers",
		"cliBridge",
		"environmentManager.init",
		"policy",
		"windowManager.createControlPanelWindow",
		"windowManager.createMainWindow",
		"windowManager.sendToControlPanel workspace-invitation-token abc",
		"hotkeyManager.registerSlot record CommandOrControl+Shift+R",
		"whisperManager.initializeAtStartup",
		"trayManager.createTray",
		"updateManager.checkForUpdatesOnStartup",
	];
	// Keeps the first time each milestone occurs, so later repeats don't disturb the comparison.
	expect(calls.filter((call, index) => milestones.includes(call) && calls.indexOf(call) === index)).toEqual(
		milestones,
	);
	expect(calls.filter((call) => call.startsWith("hotkeyManager.registerSlot"))).toHaveLength(1); // one is off
	// It was made, as the milestones show, but its start was refused, and then its slot must be
	// empty again.
	expect(start.slots.cliBridge).toBeUndefined();
	// `in` looks at the object under the proxy; reading `url` would give a function in any case.
	expect("url" in start.made.signInReturn).toBe(false); // without an address to sign in to nothing listens
});

test.each([
	["minimised", true, []],
	["at login", false, ["--hidden"]],
])("started %s, the overlay comes alone", async (_case, isMinimized, args) => {
	answers["environmentManager.getStartMinimized"] = () => isMinimized;
	const { argv } = process;
	// A new array, so that the original can be put back untouched, even if the test fails.
	process.argv = [...argv, ...args];
	onTestFinished(() => void (process.argv = argv));
	const start = begin();
	// Replaces the links from `begin`, which already hold an invitation; here no link is waiting.
	start.links = new DeepLinks("corvalen", start.slots);
	await startApp(start);
	expect(calls).toContain("windowManager.createMainWindow");
	expect(calls).not.toContain("windowManager.createControlPanelWindow");
});

test("secrets that can't be opened end the start", async () => {
	answers["environmentManager.init"] = () => Promise.reject(new Error("disk"));
	await expect(startApp(begin())).rejects.toThrow("disk");
	expect(calls).not.toContain("windowManager.createMainWindow");
});
