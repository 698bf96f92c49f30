import { existsSync } from "node:fs";
import { chmod, copyFile, mkdir, readdir, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { z } from "zod";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DownloadRegistry, ReportProgress } from "#helpers/catalogue/downloadRegistry.ts";
import { findFile, findFiles, withUnpacked } from "#helpers/catalogue/downloads/archive.ts";
import { fetchAsset } from "#helpers/catalogue/downloads/fetchAsset.ts";
import { SCRATCH_PREFIX } from "#helpers/catalogue/downloads/housekeeping.ts";
import { proxyFetch } from "#shell/messages/proxyFetch.ts";
import type { LlamaVulkanStatus } from "#types/engines.ts";
import { VULKAN_PROGRAM, vulkanFolder } from "./llamaBuilds.ts";
import type { LlamaServerManager } from "./llamaServer.ts";

const LATEST_RELEASE = "https://api.github.com/repos/ggml-org/llama.cpp/releases/latest";
const RELEASE_LIMIT_MS = 30_000;
const JOB = { id: "vulkan", kind: "accelerator", modelId: "vulkan" } as const;
/** The archive and what it holds. */
const SPACE_FACTOR = 2.5;

interface VulkanAsset {
	/** No name that matches leads out of a folder. */
	name: RegExp;
	program: string;
	libraries: RegExp;
}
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

const releaseSchema = z.object({
	assets: z.array(
		z.object({
			name: z.string(),
			size: z.number().catch(0),
			browser_download_url: z.string(),
			digest: z.string().nullish(),
		}),
	),
});

interface VulkanNeeds {
	dataPath: string;
	downloadRegistry: Pick<DownloadRegistry, "runDownload" | "isRunning" | "cancel">;
	serverManager: Pick<LlamaServerManager, "stopWhenFree">;
	releaseUrl?: string;
	platform?: string;
}

/** The build of llama.cpp's server for graphics cards, which its project publishes. */
export class LlamaVulkanManager {
	private readonly asset: VulkanAsset | undefined;
	private readonly binFolder: string;
	private readonly folder: string;

	constructor(private readonly needs: VulkanNeeds) {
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
		return [this.folder, this.binFolder].map((folder) => join(folder, VULKAN_PROGRAM));
	}

	/** The next request is answered by it. */
	download(onProgress?: ReportProgress): Promise<{ success: true }> {
		const { asset, needs } = this;
		if (!asset) return Promise.reject(new Error("Vulkan not available for this platform"));
		const work = async (report: ReportProgress, signal: AbortSignal) => {
			try {
				const { url, name, size, sha256 } = await this._findAsset(asset, signal);
				const path = join(this.binFolder, name);
				const target = { url, path, sizeBytes: size, sha256, spaceFactor: SPACE_FACTOR };
				await fetchAsset(target, report, signal);
				await this._install(path, asset).finally(() => rm(path, { force: true }));
				return { success: true as const };
			} catch (error) {
				throw signal.aborted ? new Error("Download cancelled by user") : error;
			}
		};
		return needs.downloadRegistry.runDownload(JOB, work, onProgress);
	}
	cancelDownload(): boolean {
		return this.needs.downloadRegistry.cancel(JOB.id);
	}

	private async _findAsset(asset: VulkanAsset, signal: AbortSignal) {
		const url = this.needs.releaseUrl ?? LATEST_RELEASE;
		const token = process.env.GITHUB_TOKEN || process.env.GH_TOKEN;
		const headers = {
			Accept: "application/vnd.github+json",
			"User-Agent": "Corvalen/1.0",
			...(token && { Authorization: `Bearer ${token}` }),
		};
		const limit = AbortSignal.any([signal, AbortSignal.timeout(RELEASE_LIMIT_MS)]);
		const reply = await proxyFetch(url, { headers, signal: limit });
		if (!reply.ok) throw new Error(`HTTP ${reply.status} fetching ${url}`);
		const release = releaseSchema.safeParse(await reply.json());
		if (!release.success) throw new Error("Could not fetch llama.cpp release info");
		const found = release.data.assets.find(({ name }) => asset.name.test(name));
		if (!found) throw new Error("Vulkan binary not found in latest release");
		const [, sha256] = /^sha256:([0-9a-f]{64})$/i.exec(found.digest ?? "") ?? [];
		if (!sha256) throw new Error(`${found.name} has no checksum, so nobody can tell whether it is genuine`);
		return { url: found.browser_download_url, name: found.name, size: found.size, sha256 };
	}

	/** The former build stays until the new one is whole. */
	private async _install(archive: string, asset: VulkanAsset): Promise<void> {
		const scratch = join(this.binFolder, `${SCRATCH_PREFIX}vulkan`);
		await withUnpacked(archive, scratch, async (unpacked) => {
			const program = await findFile(unpacked, asset.program);
			if (!program) throw new Error(`${asset.program} not found in archive`);
			const libraries = await findFiles(unpacked, asset.libraries);
			const ready = join(scratch, "ready");
			await mkdir(ready);
			const files = [[program, VULKAN_PROGRAM], ...libraries.map((path) => [path, basename(path)])];
			for (const [from = "", name = ""] of files) {
				await copyFile(from, join(ready, name)); // not moved: some are links to each other
				await chmod(join(ready, name), 0o755);
			}
			await this.needs.serverManager.stopWhenFree(async () => {
				await rm(this.folder, { recursive: true, force: true });
				await rename(ready, this.folder);
			});
		});
		debugLogger.info("Vulkan llama-server installed", { folder: this.folder }, "llama");
	}

	/** Answers how many files it was. */
	async deleteBinary(): Promise<number> {
		let count = 0;
		await this.needs.serverManager.stopWhenFree(async () => {
			count = (await readdir(this.folder).catch(() => [])).length;
			await rm(this.folder, { recursive: true, force: true });
			// Earlier versions have put it among other engines, whose libraries can't be told from its own.
			const older = join(this.binFolder, VULKAN_PROGRAM);
			if (existsSync(older)) count++;
			await rm(older, { force: true });
		});
		debugLogger.info("Vulkan llama-server deleted", { count }, "llama");
		return count;
	}
}
