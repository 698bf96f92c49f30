// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import type { AppBridge } from "#bridge/appBridge.ts";
import { openTestWindow } from "#testing/openTestWindow.ts";
import type { MachineProfile, Platform } from "#types/platform.ts";

// React looks for this flag; without it, updates inside act bring warnings.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const machine = (gib: number): Partial<AppBridge> => ({
	// 4 GiB becomes 4 * 2 ** 30 = 4294967296 bytes. The disk is endless, so that only memory can
	// make the models too heavy.
	getSystemHardwareProfile: async () =>
		({
			unifiedMemory: false,
			totalRamBytes: gib * 2 ** 30,
			freeDiskBytes: Number.POSITIVE_INFINITY,
		}) as MachineProfile,
});
/** `downloaded`: the engine that uses the card. */
const nvidia = (downloaded: boolean) =>
	({
		getCudaWhisperStatus: async () => ({ downloaded, gpuInfo: { hasNvidiaGpu: true } }),
	}) as unknown as Partial<AppBridge>;
const vulkan = (downloaded: boolean) =>
	({
		detectVulkanGpu: async () => ({ available: true }),
		getLlamaVulkanStatus: async () => ({ supported: true, downloaded }),
	}) as unknown as Partial<AppBridge>;

// The last two columns are the reasons at the first render and after the probes. The Mac has a
// Vulkan engine ready and still stays "mac", because findGpu returns before it asks for one there.
test.each<[string, Platform, Partial<AppBridge>, string, string]>([
	["a Mac", "darwin", vulkan(true), "mac", "mac"],
	["an NVIDIA card", "win32", nvidia(true), "noAccelerator", "nvidiaGpu"],
	["an NVIDIA card without an engine for it", "win32", nvidia(false), "noAccelerator", "noAccelerator"],
	["another card", "linux", vulkan(true), "noAccelerator", "vulkanGpu"],
	["another card without an engine for it", "linux", vulkan(false), "noAccelerator", "noAccelerator"],
	["probes that fail", "linux", {}, "noAccelerator", "noAccelerator"],
	[
		"a card beside too little memory",
		"win32",
		{ ...nvidia(true), ...machine(4) },
		"noAccelerator",
		"lowMemory",
	],
])("%s: a complete advice at once, then a better one", async (_case, platform, members, first, last) => {
	await openTestWindow({ getPlatform: () => platform, ...members });
	// Imported here and not at the top, so that the hook's modules aren't loaded before the window
	// they read from is set up.
	const { useMachineRecommendation } = await import("./useMachineRecommendation.ts");
	const seen: string[] = [];
	function Probe() {
		const { recommended, reason, isRefining } = useMachineRecommendation();
		seen.push(`${reason} ${recommended} ${isRefining}`);
		return null;
	}
	const root = createRoot(document.createElement("div"));
	// The awaited act lets the probes answer and their state updates render; otherwise the last
	// entry could still be the first advice.
	await act(async () => root.render(<Probe />));
	const route = (reason: string) =>
		["noAccelerator", "lowMemory"].includes(reason) ? "ownProvider" : "onDevice";
	// For the NVIDIA card this means "noAccelerator ownProvider true" first and "nvidiaGpu
	// onDevice false" last. Renders in between aren't compared, as the profile and the probes may
	// arrive separately.
	expect([seen[0], seen.at(-1)]).toEqual([`${first} ${route(first)} true`, `${last} ${route(last)} false`]);
	act(() => root.unmount());
});
