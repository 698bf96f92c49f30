import { existsSync } from "node:fs";
import { cpus, freemem, homedir, totalmem } from "node:os";
import type { GpuDetection } from "#helpers/app/gpuDetection.ts";
import { getCacheRoot } from "#helpers/speech/modelFiles.ts";
import type { MachineProfile } from "#types/platform.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { checkDiskSpace } from "./downloads/housekeeping.ts";

const BYTES_PER_MB = 1_048_576;
const scope = "startup";

interface ProfilerNeeds {
	gpus: Pick<GpuDetection, "listNvidiaGpus">;
	log: Log;
	platform?: string;
	arch?: string;
	/** Where models are kept, and what stands in for it until the first one comes. */
	folders?: string[];
}

/** What this computer can hold. What can't be measured counts as no limit, so that it never keeps a model away. */
export class MachineProfiler {
	private cached: MachineProfile | null = null;
	private priming: Promise<MachineProfile | null> | null = null;

	constructor(private readonly needs: ProfilerNeeds) {}

	/** For code that can't wait; null until the first measurement is done. */
	getCachedMachineProfile(): MachineProfile | null {
		return this.cached;
	}
	/** Measures once in a run. After a failure the next caller tries again. */
	primeMachineProfile(): Promise<MachineProfile | null> {
		this.priming ??= this.getMachineProfile().then(
			(profile) => (this.cached = profile),
			(error: unknown) => {
				this.needs.log.warn("Machine profile probe failed", { error: errorMessage(error) }, scope);
				this.priming = null;
				return null;
			},
		);
		return this.priming;
	}

	async getMachineProfile(): Promise<MachineProfile> {
		const { platform = process.platform, arch = process.arch, log } = this.needs;
		const [vramBytes, freeDiskBytes] = await Promise.all([this._measureVram(), this._measureDisk()]);
		const profile: MachineProfile = {
			platform,
			arch,
			unifiedMemory: platform === "darwin" && arch === "arm64",
			totalRamBytes: totalmem(),
			freeRamBytes: freemem(),
			vramBytes,
			freeDiskBytes,
			cpuCount: cpus().length,
		};
		const disk = Number.isFinite(freeDiskBytes) ? freeDiskBytes : "unknown";
		log.debug("Machine profile", { ...profile, freeDiskBytes: disk }, scope);
		return profile;
	}

	/** Of one card: a model doesn't spread over several. */
	private async _measureVram(): Promise<number | null> {
		const gpus = await this.needs.gpus.listNvidiaGpus();
		return Math.max(0, ...gpus.map(({ vramMb }) => vramMb)) * BYTES_PER_MB || null;
	}
	private async _measureDisk(): Promise<number> {
		const folders = this.needs.folders ?? [getCacheRoot(), homedir()];
		const folder = folders.find((path) => existsSync(path));
		return folder ? (await checkDiskSpace(folder, 0)).availableBytes : Number.POSITIVE_INFINITY;
	}
}
