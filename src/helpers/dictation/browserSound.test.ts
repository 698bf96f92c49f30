import { spawn } from "node:child_process";
import { once } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { BrowserSound } from "./browserSound.ts";

afterEach(() => {
	vi.useRealTimers();
	vi.restoreAllMocks();
});

test("the browser looks for a sound server however late that comes, and keeps the one it has", async () => {
	const dataPath = temporaryFolder();
	const names = [`--user-data-dir=${dataPath}/browser`, "--utility-sub-type=audio.mojom.AudioService"];
	const sound = spawn("sleep", ["60"], { argv0: ["sound", ...names, "--end"].join(" ") });
	await once(sound, "spawn");
	const restart = vi.spyOn(process, "kill").mockReturnValue(true);
	vi.useFakeTimers();
	const browserSound = new BrowserSound(dataPath, "linux");
	browserSound.follow(false);
	vi.advanceTimersByTime(30 * 60_000);
	restart.mockClear();
	vi.advanceTimersByTime(30_000);
	expect(restart.mock.calls).toEqual([[sound.pid]]);
	browserSound.follow(true);
	vi.advanceTimersByTime(60_000);
	expect(restart).toHaveBeenCalledTimes(1);
	sound.kill();
});
