/*
 * Feeds GpuDetection with printed lines of the NVIDIA tool and with device lists of the browser,
 * and compares what it makes of them. No real tool or graphics card is needed.
 */
import { expect, test, vi } from "vitest";
import type { ShellApp } from "#types/shell.ts";
import { GpuDetection } from "./gpuDetection.ts";

type Devices = Awaited<ReturnType<ShellApp["gpuInfo"]>>["devices"];
/**
 * An Error in place of the text makes the command reject, as when the tool isn't installed.
 */
const detect = (printed: string | Error, devices: Partial<Devices[number]>[] = [], platform = "linux") => {
	const run = vi.fn<() => Promise<{ success: true; output: string }>>(async () => {
		if (printed instanceof Error) throw printed;
		return { success: true, output: printed };
	});
	const gpuInfo = async () => ({ devices: devices as Devices });
	return { run, gpus: new GpuDetection({ platform, gpuInfo }, run) };
};

test("NVIDIA cards are asked for once", async () => {
	// The second line lacks a name and a readable memory size, so it falls back to "Unknown GPU"
	// and 0. The third doesn't begin with a digit and is dropped.
	const { run, gpus } = detect("0, RTX 4090, 550.54, 24564\n1, , 550.54, [N/A]\nno devices\n");
	// Both questions are put before either is answered, so one run proves that the pending promise
	// is shared, not just a finished list.
	expect(await Promise.all([gpus.detectNvidiaGpu(), gpus.listNvidiaGpus()])).toEqual([
		{ hasNvidiaGpu: true, gpuName: "RTX 4090", driverVersion: "550.54", vramMb: 24_564 },
		[
			{ index: 0, name: "RTX 4090", vramMb: 24_564 },
			{ index: 1, name: "Unknown GPU", vramMb: 0 },
		],
	]);
	expect(run).toHaveBeenCalledOnce();
});

test("without NVIDIA's tool there is no such card", async () => {
	const { gpus } = detect(new Error("spawn nvidia-smi ENOENT"));
	expect(await gpus.detectNvidiaGpu()).toEqual({ hasNvidiaGpu: false });
	expect(await gpus.listNvidiaGpus()).toEqual([]);
});

/**
 * The name has brackets of its own, so it must be read up to the comma, not to the first closing
 * bracket.
 */
const intel = { vendorId: 0x8086, deviceString: "ANGLE (Intel, Mesa UHD 620 (KBL GT2), OpenGL 4.6)" };
// The active card wins although it is second, and its empty description leaves the vendor's name.
// The virtual card's vendor isn't in the table. On macOS even a known card is refused.
test.each<[string, Partial<Devices[number]>[], string, object]>([
	["a card with a name", [intel], "linux", { available: true, deviceName: "Mesa UHD 620 (KBL GT2)" }],
	[
		"the card in use of two",
		[intel, { vendorId: 0x10de, deviceString: "", active: true }],
		"win32",
		{ available: true, deviceName: "NVIDIA" },
	],
	["a virtual card", [{ vendorId: 0x1af4, deviceString: "" }], "linux", { available: false }],
	["macOS", [intel], "darwin", { available: false }],
])("Vulkan on %s", async (_case, devices, platform, expected) => {
	expect(await detect("", devices, platform).gpus.detectVulkanGpu()).toEqual(expected);
});
