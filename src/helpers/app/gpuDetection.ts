/*
 * Finds NVIDIA cards by running nvidia-smi and parsing its lines, and a card fit for Vulkan from
 * the browser's device list. Each of the two searches runs at most once per instance: its promise
 * is kept in a field, and later callers get the same one. A failed search is kept as well, as an
 * empty list or as "not available", so it isn't repeated and callers see no rejection.
 */
import type { GpuDevice, GpuInfo, VulkanGpuResult } from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";
import type { Log } from "#utils/lib/log.ts";
import { debugLogger } from "./debugLogger.ts";
import { runCommand, TIMEOUTS } from "./processes/processUtils.ts";

/**
 * The order of these columns must match the destructuring in _askNvidia.
 */
const NVIDIA_QUERY = ["--query-gpu=index,name,driver_version,memory.total", "--format=csv,noheader,nounits"];
/** Those whose cards the Vulkan build of the language engine can use, by their number on the bus. */
const VULKAN_VENDORS: ReadonlyMap<number, string> = new Map([
	[0x10de, "NVIDIA"],
	[0x1002, "AMD"],
	[0x8086, "Intel"],
]);

interface NvidiaGpu extends GpuDevice {
	driverVersion: string;
}

/** Which graphics cards could help. Asked once in a run, since the tools are slow; a card that can't be asked isn't there. */
export class GpuDetection {
	/**
	 * Set before the tool has answered, so that callers at the same moment share one run.
	 */
	private nvidia: Promise<NvidiaGpu[]> | undefined;
	private vulkan: Promise<VulkanGpuResult> | undefined;

	constructor(
		private readonly app: Pick<ShellApp, "platform" | "gpuInfo">,
		private readonly run: typeof runCommand = runCommand,
	) {}

	async detectNvidiaGpu(): Promise<GpuInfo> {
		// Only the first card printed is described here; listNvidiaGpus gives them all.
		const [gpu] = await this._nvidiaGpus();
		if (!gpu) return { hasNvidiaGpu: false };
		const { name, driverVersion, vramMb } = gpu;
		// A size of 0 stands for unknown and is left out.
		return { hasNvidiaGpu: true, gpuName: name, driverVersion, ...(vramMb > 0 && { vramMb }) };
	}
	async listNvidiaGpus(): Promise<GpuDevice[]> {
		// Copies field by field, which keeps driverVersion out of the answer.
		return (await this._nvidiaGpus()).map(({ index, name, vramMb }) => ({ index, name, vramMb }));
	}
	detectVulkanGpu(): Promise<VulkanGpuResult> {
		this.vulkan ??= this._askBrowser().catch(() => ({ available: false }));
		return this.vulkan;
	}

	async logDetectedGpus(log: Log = debugLogger): Promise<void> {
		const gpus = await this.listNvidiaGpus();
		if (gpus.length === 0) return log.debug("No NVIDIA GPUs detected", undefined, "gpu");
		const names = gpus.map(({ name, vramMb }) => `${name} (${vramMb}MB)`);
		log.info("NVIDIA GPUs detected", { count: gpus.length, gpus: names }, "gpu");
	}

	private _nvidiaGpus(): Promise<NvidiaGpu[]> {
		this.nvidia ??= this._askNvidia().catch(() => []);
		return this.nvidia;
	}
	private async _askNvidia(): Promise<NvidiaGpu[]> {
		if (this.app.platform === "darwin") return [];
		const { output } = await this.run("nvidia-smi", NVIDIA_QUERY, { timeout: TIMEOUTS.QUICK_CHECK });
		return output.split("\n").flatMap((line) => {
			const [index = "", name, driverVersion = "", memory = ""] = line.split(",").map((part) => part.trim());
			// Drops the empty last line and messages such as "no devices", which have no index in
			// front.
			if (!/^\d/.test(index)) return [];
			// "24564" gives 24564; "[N/A]" gives NaN and thus 0.
			const vramMb = Number.parseInt(memory, 10) || 0;
			return [{ index: Number.parseInt(index, 10), name: name || "Unknown GPU", driverVersion, vramMb }];
		});
	}

	/** The browser has looked at the cards already. */
	private async _askBrowser(): Promise<VulkanGpuResult> {
		if (this.app.platform === "darwin") return { available: false };
		const { devices } = await this.app.gpuInfo();
		// Without an active device the first one counts. An empty list leaves this undefined,
		// which ends as "not available".
		const device = devices.find(({ active }) => active) ?? devices[0];
		const vendor = device && VULKAN_VENDORS.get(device.vendorId);
		if (!vendor) return { available: false };
		// Takes what stands between the first comma and the next, or a bracket at the very end:
		// "ANGLE (Intel, Mesa UHD 620 (KBL GT2), OpenGL 4.6)" gives "Mesa UHD 620 (KBL GT2)".
		// Without a match the vendor's name serves.
		const [, name] = /ANGLE\s*\([^,]*,\s*([^,]+?)\s*(?:,|\)$)/.exec(device.deviceString) ?? [];
		return { available: true, deviceName: name || vendor };
	}
}
