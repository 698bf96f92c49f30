/*
 * Downloads, installs and deletes a Vulkan build of llama-server on x64 Windows and Linux. A
 * download runs as a job of the registry: it finds the release file, fetches it into the bin
 * folder, unpacks it into a scratch folder and swaps the finished build in. The swap and the
 * deletion are handed to the server manager as work, which it does after stopping its server and
 * before starting another. Whether a build is there is read from the disk each time, not
 * remembered.
 */
import { existsSync } from "node:fs";
import { chmod, copyFile, mkdir, readdir, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DownloadRegistry, ReportProgress } from "#helpers/catalogue/downloadRegistry.ts";
import { findFile, findFiles, withUnpacked } from "#helpers/catalogue/downloads/archive.ts";
import { fetchAsset } from "#helpers/catalogue/downloads/fetchAsset.ts";
import { SCRATCH_PREFIX } from "#helpers/catalogue/downloads/housekeeping.ts";
import type { LlamaVulkanStatus } from "#types/engines.ts";
import { VULKAN_PROGRAM, vulkanFolder } from "./llamaBuilds.ts";
import { findReleaseAsset } from "./llamaReleases.ts";
import type { LlamaServerManager } from "./llamaServer.ts";

/**
 * The id ties the parts together: the status and the cancelling find the running job by it.
 */
const JOB = { id: "vulkan", kind: "accelerator", modelId: "vulkan" } as const;
/** The archive and what it holds. */
const SPACE_FACTOR = 2.5;

interface VulkanAsset {
	name: RegExp;
	program: string;
	libraries: RegExp;
}
/**
 * Matches names such as llama-b1234-bin-win-vulkan-x64.zip, and libraries such as libx.so or
 * libx.so.1.2. No pattern for an archive lets a slash through, because the name becomes part of a
 * path.
 */
const VULKAN_ASSETS: Partial<Record<string, VulkanAsset>> = {
	"win32-x64": {
		name: /^llama-[\w.-]*-bin-win-vulkan-x64\.zip$/,
		program: "llama-server.exe",
		libraries: /\.dll$/i,
	},
	"linux-x64": {
		name: /^llama-[\w.-]*-bin-ubuntu-vulkan-x64\.tar\.gz$/,
		program: "llama-server",
		libraries: /\.so(\.\d+)*$/,
	},
};

interface VulkanNeeds {
	dataPath: string;
	downloadRegistry: Pick<DownloadRegistry, "runDownload" | "isRunning" | "cancel">;
	serverManager: Pick<LlamaServerManager, "stopWhenFree">;
	releaseUrl?: string;
	/**
	 * Platform and architecture in one, such as linux-x64, not the platform alone.
	 */
	platform?: string;
}

/** The build of llama.cpp's server for graphics cards, which its project publishes. */
export class LlamaVulkanManager {
	private readonly asset: VulkanAsset | undefined;
	private readonly binFolder: string;
	private readonly folder: string;

	constructor(private readonly needs: VulkanNeeds) {
		// Undefined elsewhere: the status then says unsupported and a download is rejected, but
		// deleting still works.
		this.asset = VULKAN_ASSETS[needs.platform ?? `${process.platform}-${process.arch}`];
		this.binFolder = join(needs.dataPath, "bin");
		this.folder = vulkanFolder(needs.dataPath);
	}

	getStatus(): LlamaVulkanStatus {
		return {
			supported: this.asset !== undefined,
			downloaded: this.asset !== undefined && this._places().some((path) => existsSync(path)),
			downloading: this.needs.downloadRegistry.isRunning(JOB.id),
		};
	}
	private _places(): string[] {
		// The folder of its own, and the bin folder itself, where an older build may lie. Either
		// one counts as downloaded.
		return [this.folder, this.binFolder].map((folder) => join(folder, VULKAN_PROGRAM));
	}

	/** The next request is answered by it. */
	download(onProgress?: ReportProgress): Promise<{ success: true }> {
		const { asset, needs } = this;
		// The method isn't async, so it rejects by hand rather than throw at the caller.
		if (!asset) return Promise.reject(new Error("Vulkan not available for this platform"));
		const work = async (report: ReportProgress, signal: AbortSignal) => {
			try {
				const { url, name, size, sha256 } = await findReleaseAsset(
					{ name: asset.name, what: "Vulkan binary" },
					signal,
					needs.releaseUrl,
				);
				const path = join(this.binFolder, name);
				const target = { url, path, sizeBytes: size, sha256, spaceFactor: SPACE_FACTOR };
				await fetchAsset(target, report, signal);
				// The archive isn't needed after this, whether the installation worked or not.
				await this._install(path, asset).finally(() => rm(path, { force: true }));
				return { success: true as const };
			} catch (error) {
				// After an abort any error is told as a cancellation, also one that merely
				// followed from it.
				throw signal.aborted ? new Error("Download cancelled by user") : error;
			}
		};
		return needs.downloadRegistry.runDownload(JOB, work, onProgress);
	}
	cancelDownload(): boolean {
		return this.needs.downloadRegistry.cancel(JOB.id);
	}

	/** The former build stays until the new one is whole. */
	private async _install(archive: string, asset: VulkanAsset): Promise<void> {
		// A rename can't cross file systems, so this must lie on the same one as the final folder.
		const scratch = join(this.binFolder, `${SCRATCH_PREFIX}vulkan`);
		await withUnpacked(archive, scratch, async (unpacked) => {
			const program = await findFile(unpacked, asset.program);
			// Thrown before the server is stopped or the former build touched.
			if (!program) throw new Error(`${asset.program} not found in archive`);
			const libraries = await findFiles(unpacked, asset.libraries);
			const ready = join(scratch, "ready");
			await mkdir(ready);
			// The program gets the name that the status looks for; libraries keep theirs but lose
			// their subfolders, so all lie beside the program. Of two with the same name the later
			// one stays.
			const files = [[program, VULKAN_PROGRAM], ...libraries.map((path) => [path, basename(path)])];
			// Each pair has both parts; the defaults are there for the type checker.
			for (const [from = "", name = ""] of files) {
				await copyFile(from, join(ready, name)); // not moved: some are links to each other
				await chmod(join(ready, name), 0o755);
			}
			await this.needs.serverManager.stopWhenFree(async () => {
				// A folder can't be renamed onto one that still has files, so the former build
				// goes first.
				await rm(this.folder, { recursive: true, force: true });
				await rename(ready, this.folder);
			});
		});
		debugLogger.info("Vulkan llama-server installed", { folder: this.folder }, "llama");
	}

	/** Answers how many files it was. */
	async deleteBinary(): Promise<number> {
		// Counted inside the work, which returns nothing itself, and read once that is over.
		let count = 0;
		await this.needs.serverManager.stopWhenFree(async () => {
			// A folder that doesn't exist counts as 0. One with a program and five libraries gives
			// 6, and an older program in the bin folder makes it 7.
			count = (await readdir(this.folder).catch(() => [])).length;
			await rm(this.folder, { recursive: true, force: true });
			// Earlier versions have put it among other engines, whose libraries can't be told from its own.
			const older = join(this.binFolder, VULKAN_PROGRAM);
			// Has to be looked at before the removal, which with force doesn't tell whether there
			// was a file.
			if (existsSync(older)) count++;
			await rm(older, { force: true });
		});
		debugLogger.info("Vulkan llama-server deleted", { count }, "llama");
		return count;
	}
}
