/*
 * Runs the Linux and Globe managers against small shell scripts in place of real listener
 * programs, and compares the events they emit with an expected list. The tests share one temporary
 * app folder, where a script overwrites the last one of its name, so they can't run side by side.
 * Processes and their output are real while setTimeout is fake: tests wait for events, and move
 * long delays on by hand.
 */
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { GlobeKeyManager } from "./globeKeyManager.ts";
import { LinuxKeyManager } from "./linuxKeyManager.ts";

const appPath = mkdtempSync(join(tmpdir(), "corvalen-listeners-"));
const folders = { appPath, resourcesPath: null };
const programs = join(appPath, "resources", "bin");
mkdirSync(programs, { recursive: true });
afterAll(() => rmSync(appPath, { recursive: true }));

/** A program that prints what a test tells it to. */
const write = (name: string, script: string, header: Buffer | string = "#!/bin/sh") =>
	writeFileSync(join(programs, name), Buffer.concat([Buffer.from(header), Buffer.from(`\n${script}\n`)]), {
		mode: 0o755,
	});

// setInterval stays real, because the restart test uses it to push the fake clock on while a real
// process runs.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

function linuxManager(script: string) {
	write("linux-key-listener", script);
	const manager = new LinuxKeyManager(folders, "linux", silentLog);
	const heard: string[] = [];
	for (const event of ["ready", "key-down", "key-up", "permission-denied", "error", "unavailable"] as const)
		manager.on(event, (detail?: string | Error) => {
			// An event without a detail stands alone, as in "ready"; with one it reads "key-down
			// F8".
			heard.push([event, detail instanceof Error ? detail.message : detail].filter(Boolean).join(" "));
		});
	return { manager, heard };
}

test.each([
	[
		"lines that arrive in pieces",
		"printf ' READY \\nKEY_D'; sleep 0.05; printf 'OWN\\r\\nKEY_UP'",
		["ready", "key-down F8", "key-up F8"],
	],
	[
		"no rights",
		"echo NO_PERMISSION; exit 1",
		["permission-denied", "error Linux key listener exited with code 1 signal null"],
	],
	[
		"an end while the key is down",
		"echo KEY_DOWN; kill -9 $$",
		["key-down F8", "key-up F8", "error Linux key listener exited with code null signal SIGKILL"],
	],
])("a key listener with %s", async (_case, script, expected) => {
	const { manager, heard } = linuxManager(script);
	manager.start("F8");
	await vi.waitFor(() => expect(heard).toEqual(expected));
});

test("another hotkey replaces the program, and the end of the first one changes nothing", async () => {
	// The F8 program answers TERM by exiting with code 3, so an error in the list would mean that
	// the replaced program was still heard.
	const { manager, heard } = linuxManager(
		'echo KEY_DOWN; [ "$1" = F8 ] && trap "exit 3" TERM; while :; do sleep 0.01; done',
	);
	manager.start("F8");
	await once(manager, "key-down");
	manager.start("F9");
	manager.start("F9");
	await once(manager, "key-down");
	expect(heard).toEqual(["key-down F8", "key-down F9"]);
	manager.stop();
});

test("a key counts as released when its listener falls silent for half a minute", () => {
	const { manager, heard } = linuxManager("");
	manager.handleOutputLine("KEY_DOWN", "F8");
	// Six KEY_HELD lines, 10 s apart, each begin the 30 s anew, so nothing is released at 30 s or
	// 60 s. The last comes at 60 s, and silence until 90 s forces the key-up.
	for (let seconds = 0; seconds < 60; seconds += 10) {
		vi.advanceTimersByTime(10_000);
		manager.handleOutputLine("KEY_HELD", "F8");
	}
	expect(heard).toEqual(["key-down F8"]);
	vi.advanceTimersByTime(30_000);
	expect(heard).toEqual(["key-down F8", "key-up F8"]);
});

const MACH_O_X64 = Buffer.from([0xcf, 0xfa, 0xed, 0xfe, 0x07, 0, 0, 0x01]);

test("the Globe listener tells keys apart, and is started again after each of three quiet ends", async () => {
	write(
		"macos-globe-listener",
		"printf 'FN_DOWN\\r\\nFN_UP\\nRIGHT_MOD_DOWN:\\nMODIFIER_UP: Command \\nMOUSE_BUTTON_DOWN:MouseButton4\\n'",
		MACH_O_X64,
	);
	const manager = new GlobeKeyManager(folders, "darwin", silentLog, "x64");
	const heard: string[] = [];
	manager.on("globe-down", () => heard.push("down"));
	manager.on("globe-up", () => heard.push("up"));
	manager.on("right-modifier-down", () => heard.push("right"));
	manager.on("modifier-up", (name) => heard.push(name));
	manager.on("mouse-button-up", (name) => heard.push(`${name} let go`)); // the program has ended
	// Asked for "error" itself, `once` resolves with it instead of rejecting. It has to listen
	// before the start, as an emitter throws an error that nobody listens for.
	const failed = once(manager, "error");
	manager.start();
	// Each 20 ms of real time moves the fake clock by a second, so the waits before the restarts
	// pass quickly.
	const restarting = setInterval(() => vi.advanceTimersByTime(1000), 20);
	const [error] = await failed;
	clearInterval(restarting);
	expect(error.message).toBe(
		"Globe key listener keeps exiting unexpectedly (3 restarts failed). Try restarting Corvalen.",
	);
	// Four rounds are the first start and three restarts. The modifier without a name adds
	// nothing, and the mouse button is let go though the program never printed that.
	expect(heard).toEqual(Array(4).fill(["down", "up", "command", "MouseButton4 let go"]).flat());
});

// The magic in the second case is the start of the script's own first line: the characters #!/b,
// read as a little-endian number, give 0x622f2123.
test.each([
	["another processor", MACH_O_X64, "binary is x86_64, but this Mac requires arm64"],
	["no program of macOS", "#!/bin/sh", "not a valid 64-bit Mach-O file (magic: 0x622f2123)"],
])("the Globe listener is not started when it is for %s", (_case, header, expected) => {
	write("macos-globe-listener", "", header);
	const manager = new GlobeKeyManager(folders, "darwin", silentLog, "arm64");
	const errors: string[] = [];
	manager.on("error", (error) => errors.push(error.message));
	manager.start();
	// The second start must not report the same fault again: one message is expected for both.
	manager.start();
	expect(errors).toEqual([expect.stringContaining(expected)]);
});
