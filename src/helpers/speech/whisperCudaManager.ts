/*
 * Installs, finds and removes the whisper server build for NVIDIA cards in the `bin` folder of the
 * application's data. A download runs as a job of the registry: it looks up the release, fetches
 * the archive, unpacks it beside the present build and swaps the files within `changeBuild` of the
 * whisper manager. The list of installed names is kept on disk, because removal has to know which
 * libraries are its own. Whether the build is there is told by its program file alone, so that
 * file is put in place last and removed first.
 */
import { existsSync } from "node:fs";
import { chmod, copyFile, mkdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { CUDA_WHISPER_RELEASE } from "#config/engineBuilds.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import type { DownloadRegistry, DownloadWork, ReportProgress } from "#helpers/catalogue/downloadRegistry.ts";
import { findFile, findFiles, withUnpacked } from "#helpers/catalogue/downloads/archive.ts";
import { fetchAsset } from "#helpers/catalogue/downloads/fetchAsset.ts";
import { fetchJson } from "#helpers/catalogue/downloads/fetchJson.ts";
import { SCRATCH_PREFIX } from "#helpers/catalogue/downloads/housekeeping.ts";
import { followRedirect } from "#helpers/catalogue/downloads/httpGet.ts";
import { pickAsset, releaseSchema } from "#helpers/catalogue/downloads/releaseAsset.ts";
import type { SpeechModelsDeleteResult } from "#types/engines.ts";
import { inMb } from "./modelFiles.ts";
import type { WhisperManager } from "./whisperManager.ts";

/**
 * The id is fixed, so `isDownloading` and `cancelDownload` find the job without keeping any state
 * here.
 */
const JOB = { id: "cuda", kind: "accelerator", modelId: "cuda" } as const;
/** The archive and what it holds. */
const SPACE_FACTOR = 2;
/** Names what belongs to this build: other engines have libraries in the same folder. */
const FILE_LIST = "whisper-server-cuda.files.json";

/**
 * Keyed by platform and architecture. The Linux pattern also takes versioned names: "libx.so" and
 * "libx.so.1.2" both match.
 */
const BUILDS: Partial<Record<string, { program: string; libraries: RegExp }>> = {
	"linux-x64": { program: "whisper-server-linux-x64-cuda", libraries: /\.so(\.\d+)*$/ },
	"win32-x64": { program: "whisper-server-win32-x64-cuda.exe", libraries: /\.dll$/i },
};

interface CudaNeeds {
	dataPath: string;
	downloadRegistry: Pick<DownloadRegistry, "runDownload" | "isRunning" | "cancel">;
	whisperManager: Pick<WhisperManager, "changeBuild">;
	releaseUrl?: string;
	platform?: string;
}

/** The build of whisper's server for NVIDIA cards. Whisper's own server manager knows where to find it. */
export class WhisperCudaManager {
	private readonly platform: string;
	private readonly folder: string;

	constructor(private readonly needs: CudaNeeds) {
		// Computed once, as "linux-x64" for example, and has to be spelled like the keys of
		// BUILDS.
		this.platform = needs.platform ?? `${process.platform}-${process.arch}`;
		this.folder = join(needs.dataPath, "bin");
	}

	/** null where it isn't installed. */
	getCudaBinaryPath(): string | null {
		const build = BUILDS[this.platform];
		const path = build && join(this.folder, build.program);
		// Asked of the disk each time, so an installation or a removal shows at once.
		return path && existsSync(path) ? path : null;
	}
	isDownloaded(): boolean {
		return this.getCudaBinaryPath() !== null;
	}
	/** The user wants it, and it is there. */
	isInUse(env: NodeJS.ProcessEnv = process.env): boolean {
		// Only the exact text "true" counts. The setting may stay on while the files are missing,
		// and then this is false.
		return env.WHISPER_CUDA_ENABLED === "true" && this.isDownloaded();
	}
	isDownloading(): boolean {
		return this.needs.downloadRegistry.isRunning(JOB.id);
	}

	/** The next dictation uses it. */
	async download(onProgress?: ReportProgress): Promise<void> {
		if (this.isDownloading()) throw new Error("Download already in progress");
		this._build(); // where there is none, no window sees a download
		// The steps follow one another within one job, so a failure in any of them, installing
		// included, fails the download.
		const work: DownloadWork<void> = async (report, signal) => {
			try {
				const { url, name, size, sha256 } = await this._findAsset();
				// The lookup isn't given the signal. A cancellation during it takes effect here,
				// before the large file is begun.
				signal.throwIfAborted();
				const path = join(this.folder, name);
				const asset = { url, path, sizeBytes: size, sha256, spaceFactor: SPACE_FACTOR };
				await fetchAsset(asset, report, signal);
				// The archive goes whether installing succeeded or not; `force` keeps the removal
				// from failing where the file is already gone.
				await this._install(path).finally(() => rm(path, { force: true }));
			} catch (error) {
				// An abort can surface as different errors, depending on the step it meets. All of
				// them become this one message.
				throw signal.aborted ? new Error("Download cancelled by user") : error;
			}
		};
		await this.needs.downloadRegistry.runDownload(JOB, work, onProgress);
	}
	cancelDownload(): boolean {
		return this.isDownloading() && this.needs.downloadRegistry.cancel(JOB.id);
	}

	private _build() {
		const build = BUILDS[this.platform];
		if (build) return build;
		// Only the system is named: "linux-arm64" is reported as "linux".
		throw new Error(`CUDA binaries not available for ${this.platform.split("-")[0]}`);
	}

	private async _findAsset() {
		// The archive is called like the program: "whisper-server-win32-x64-cuda.exe" is looked
		// for as "whisper-server-win32-x64-cuda.zip". On Linux there is no ".exe" to take off.
		const wanted = `${basename(this._build().program, ".exe")}.zip`;
		const feed = this.needs.releaseUrl ?? CUDA_WHISPER_RELEASE;
		if (!feed) throw new Error("Nobody publishes whisper-server for NVIDIA cards yet");
		const release = releaseSchema.parse(
			await fetchJson(feed, { headers: { Accept: "application/vnd.github+json" } }),
		);
		// The whole name has to be equal, so an asset that merely contains it isn't taken.
		const found = pickAsset(release, { test: (name) => name === wanted });
		if (!found) {
			const [system] = this.platform.split("-");
			throw new Error(`No CUDA asset found for ${system} (expected ${wanted})`);
		}
		debugLogger.info("Fetching the CUDA build", { version: release.tag_name, size: found.size }, "whisper");
		return { ...found, url: followRedirect(feed, found.url) };
	}

	/** The former build stays until the new one is whole. */
	private async _install(archive: string): Promise<void> {
		const { program, libraries } = this._build();
		// Inside the target folder, so that the renames at the end stay on one file system and
		// don't have to copy.
		const scratch = join(this.folder, `${SCRATCH_PREFIX}cuda`);
		await withUnpacked(archive, scratch, async (unpacked) => {
			const server = await findFile(unpacked, program);
			if (!server) throw new Error(`Extraction completed but binary "${program}" not found in archive`);
			// Everything is gathered here first, flat and under its final name. A failure up to
			// this point leaves the installed build untouched.
			const ready = join(scratch, "ready");
			const files = [...(await findFiles(unpacked, libraries)), server];
			await mkdir(ready);
			for (const file of files) {
				const copy = join(ready, basename(file));
				// Copying follows a link and writes the content it leads to, so each name becomes
				// a file of its own.
				await copyFile(file, copy); // not moved: some are links to each other
				// The server has to be executable, whatever rights it had after unpacking.
				await chmod(copy, 0o755);
			}
			// Files of the same name from different folders have become one copy. Without the set,
			// the second rename would find nothing to move. The order stays, with the server at
			// the end.
			const names = [...new Set(files.map((file) => basename(file)))];
			// The former files are removed and the new ones moved within this callback, so the
			// whisper manager decides when that may happen.
			await this.needs.whisperManager.changeBuild(true, async () => {
				await this._removeFiles();
				// Written before the files are moved: if the moves are interrupted, the next
				// removal still knows the names of those that arrived.
				await writeFile(join(this.folder, FILE_LIST), JSON.stringify(names));
				// The server comes last: where it is, everything is.
				for (const name of names) await rename(join(ready, name), join(this.folder, name));
			});
		});
		debugLogger.info("CUDA whisper-server installed", { folder: this.folder }, "whisper");
	}

	async delete(): Promise<SpeechModelsDeleteResult> {
		// Answered rather than thrown, and checked first because `_removeFiles` would throw for
		// want of a build.
		if (!BUILDS[this.platform]) return { success: false, error: "Not supported on this platform" };
		let sizes: number[] = [];
		await this.needs.whisperManager.changeBuild(false, async () => {
			sizes = await this._removeFiles();
		});
		const freed = sizes.reduce((sum, size) => sum + size, 0);
		debugLogger.info("CUDA whisper-server deleted", { count: sizes.length, freed }, "whisper");
		const counts = { deleted_count: sizes.length, freed_bytes: freed, freed_mb: inMb(freed) };
		// Where nothing was installed, nothing was deleted, and that is no success.
		return { success: sizes.length > 0, ...counts };
	}

	/** Answers the size of each. */
	private async _removeFiles(): Promise<number[]> {
		const list = join(this.folder, FILE_LIST);
		const listed = await readFile(list, "utf8")
			.then((text) => JSON.parse(text) as string[])
			.catch(() => []); // missing, or cut short by a crash
		const sizes: number[] = [];
		// The program comes first and is removed even if the list is lost. From then on the build
		// counts as not installed, although libraries may remain. The set keeps a name that is
		// also listed from being handled twice.
		for (const name of new Set([this._build().program, ...listed])) {
			// The list is read from disk; `basename` keeps each entry within this folder.
			const path = join(this.folder, basename(name));
			const size = await stat(path).then(
				(file) => file.size,
				() => null,
			);
			// Listed but not there, for example after an interrupted installation. It is neither
			// removed nor counted.
			if (size === null) continue;
			await rm(path);
			sizes.push(size);
		}
		// Last, so that a removal that fails halfway can be repeated with the same names.
		await rm(list, { force: true });
		return sizes;
	}
}
