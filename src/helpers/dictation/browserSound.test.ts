/*
 * Runs BrowserSound against a real process in /proc and real folder watches. process.kill is a
 * spy, so the process that is found lives on and can be found again. The first two tests fake the
 * clock once that process has started, since the pauses grow to 30 seconds.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { BrowserSound } from "./browserSound.ts";

afterEach(() => {
	vi.useRealTimers();
	vi.restoreAllMocks();
});

const appIn = (dataPath: string) => ({ dataPath, appPath: dataPath, resourcesPath: null });
/** A process that looks like the browser's own for sound. */
async function startSound(dataPath: string) {
	const names = [`--user-data-dir=${dataPath}/browser`, "--utility-sub-type=audio.mojom.AudioService"];
	// The switches are part of the program's name, so that its command line shows them. Without a
	// last one, the argument 60 would stick to the switch before it, which then matches nothing.
	const sound = spawn("sleep", ["60"], { argv0: ["sound", ...names, "--end"].join(" ") });
	onTestFinished(() => void sound.kill());
	await once(sound, "spawn");
	return { sound, restart: vi.spyOn(process, "kill").mockReturnValue(true) };
}

test("the browser looks for a sound server however late that comes, and keeps the one it has", async () => {
	const dataPath = temporaryFolder();
	const { sound, restart } = await startSound(dataPath);
	vi.useFakeTimers();
	const browserSound = new BrowserSound(appIn(dataPath), () => {}, "linux", {});
	browserSound.follow(false);
	// The pauses are 2, 4, 8, 16 and then 30 seconds, so it looks after 2, 6, 14, 30, 60, 90
	// seconds and so on, also at 30 minutes. The next 30 seconds hold exactly one look.
	vi.advanceTimersByTime(30 * 60_000);
	restart.mockClear();
	vi.advanceTimersByTime(30_000);
	expect(restart.mock.calls).toEqual([[sound.pid]]);
	browserSound.follow(true);
	vi.advanceTimersByTime(60_000);
	expect(restart).toHaveBeenCalledTimes(1);
});

test("a sound server that was away for long is used as soon as it is back", async () => {
	const dataPath = temporaryFolder();
	const { restart } = await startSound(dataPath);
	vi.useFakeTimers();
	const browserSound = new BrowserSound(appIn(dataPath), () => {}, "linux", { PULSE_RUNTIME_PATH: dataPath });
	// The folder is watched only from a call with sound on, so this has to come before the loss.
	browserSound.follow(true);
	browserSound.follow(false);
	vi.advanceTimersByTime(30 * 60_000);
	restart.mockClear();
	const backAt = Date.now();
	writeFileSync(join(dataPath, "native"), "");
	await vi.waitFor(() => expect(restart).toHaveBeenCalledOnce());
	expect(Date.now() - backAt).toBeLessThan(25_000); // by then it would look again anyway
});

test("windows hear of a sound server that begins anew, since the browser doesn't", async () => {
	const XDG_RUNTIME_DIR = temporaryFolder();
	const onServer = vi.fn<() => void>();
	const browserSound = new BrowserSound(appIn(temporaryFolder()), onServer, "linux", { XDG_RUNTIME_DIR });
	browserSound.follow(true); // by something else: there is no such server yet
	mkdirSync(join(XDG_RUNTIME_DIR, "pulse"));
	browserSound.follow(true);
	// Each change starts the wait of one second anew, so both files together make one call.
	for (const name of ["native", "pid"]) writeFileSync(join(XDG_RUNTIME_DIR, "pulse", name), "");
	await vi.waitFor(() => expect(onServer).toHaveBeenCalledOnce());
});
