/*
 * Checks how the profiler turns a list of cards, a platform and a folder into a profile, and when
 * it measures again. The cards are faked, while memory, processors and disk are those of the
 * machine that runs the tests.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { MachineProfiler } from "./machineProfiler.ts";

const card = (vramMb: number) => ({ index: 0, name: "RTX", vramMb });

// Cards report megabytes and the profile holds bytes: 8192 × 1,048,576 is 8 × 1024 ** 3. A largest
// value of 0 becomes null.
test.each([
	["the larger of two cards", ["linux", "x64"], [card(4096), card(8192)], 8 * 1024 ** 3, false],
	["a card that says nothing", ["linux", "x64"], [card(0)], null, false],
	["shared memory", ["darwin", "arm64"], [], null, true],
	["an older Mac", ["darwin", "x64"], [], null, false],
])("%s", async (_case, [platform = "", arch = ""], cards, vramBytes, unifiedMemory) => {
	const gpus = { listNvidiaGpus: async () => cards };
	// The first folder doesn't exist, so the free space has to come from the second.
	const folders = [join(temporaryFolder(), "not there yet"), temporaryFolder()];
	const profiler = new MachineProfiler({ gpus, log: silentLog, platform, arch, folders });
	const profile = await profiler.getMachineProfile();
	expect(profile).toMatchObject({ vramBytes, unifiedMemory });
	for (const amount of [profile.totalRamBytes, profile.freeDiskBytes, profile.cpuCount])
		expect(amount).toBeGreaterThan(0);
});

test("measured once in a run, and again after a failure", async () => {
	// One answer for each measurement. Were the two simultaneous calls below to measure
	// separately, the second would use up the good answer and not give null.
	const answers = [Promise.reject(new Error("busy")), Promise.resolve([card(8)])];
	const gpus = { listNvidiaGpus: () => answers.shift()! };
	const profiler = new MachineProfiler({ gpus, log: silentLog });
	expect(await Promise.all([profiler.primeMachineProfile(), profiler.primeMachineProfile()])).toEqual([
		null,
		null,
	]);
	expect(profiler.getCachedMachineProfile()).toBeNull();
	const profile = await profiler.primeMachineProfile();
	expect(profile).toMatchObject({ vramBytes: 8 * 1024 ** 2 });
	expect(await profiler.primeMachineProfile()).toBe(profile);
	expect(profiler.getCachedMachineProfile()).toBe(profile);
});
