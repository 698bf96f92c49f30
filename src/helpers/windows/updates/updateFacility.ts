import { createHash } from "node:crypto";
import { once } from "node:events";
import { createWriteStream } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { startProcess } from "#shell/processes/startProcess.ts";
import type { UpdateDownloadProgress } from "#types/updates.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { isTrustedSource } from "#utils/windows/manualUpdate.ts";
import { compareSemver } from "#utils/windows/releasePolicy.ts";
import { type FeedRelease, type Installer, parseFeed, pickInstaller } from "#utils/windows/updateFeed.ts";

const FEED_TIMEOUT_MS = 30_000;
/** Our installers wait until the running application has ended. */
const SILENT = "/S";
const RUN_AFTERWARDS = "/RESTART";

interface FacilityParts {
	/** Of the feed and the files it names; null when no feed is known. */
	base: string | null;
	channel(): Promise<string>;
	version: string;
	/** Holds nothing but the downloaded installer. */
	folder: string;
	/** Rejects unless the publisher has signed the file. */
	checkSignature(path: string): Promise<void>;
	log: Pick<Log, "error">;
}

/** From the release feed to the running installer. Nothing runs that wasn't checked to the last byte. */
export class UpdateFacility {
	private release: FeedRelease | null = null;
	private installerPath: string | null = null;
	private hasDownloads = false;

	constructor(private readonly parts: FacilityParts) {}

	get hasFeed(): boolean {
		return this.parts.base !== null;
	}

	async check(): Promise<{ isUpdateAvailable: boolean; release: FeedRelease }> {
		const { base, channel, version, folder, log } = this.parts;
		if (base === null) throw new Error("This build doesn't know where its updates come from");
		const response = await fetch(`${base}/${await channel()}.json`, {
			signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
		});
		if (!response.ok) throw new Error(`The update feed answered ${response.status}`);
		if (!isTrustedSource(response.url)) throw new Error("The update feed leads to an unprotected address");
		const release = parseFeed(await response.json());
		const isUpdateAvailable = (compareSemver(release.version, version) ?? 0) > 0;
		this.release = isUpdateAvailable ? release : null;
		// What an earlier run has installed.
		if (!isUpdateAvailable && !this.hasDownloads)
			inBackground(log, "Removing the last installer", rm(folder, { recursive: true, force: true }));
		return { isUpdateAvailable, release };
	}

	/** Answers the release that can be installed now. */
	async download(onProgress: (progress: UpdateDownloadProgress) => void): Promise<FeedRelease> {
		const { release } = this;
		const { base } = this.parts;
		const installer = release && base !== null && pickInstaller(release, base);
		if (!installer) throw new Error("There is no update to download");
		const { folder } = this.parts;
		const path = join(folder, "Corvalen-Setup.exe");
		const partPath = `${path}.part`;
		this.hasDownloads = true;
		await rm(folder, { recursive: true, force: true });
		await mkdir(folder, { recursive: true, mode: 0o700 });
		try {
			await fetchInstaller(installer, partPath, onProgress);
			await rename(partPath, path); // only whole files bear the name that runs
			await this.parts.checkSignature(path);
		} catch (error) {
			await rm(folder, { recursive: true, force: true });
			throw error;
		}
		this.installerPath = path;
		return release;
	}

	/** Once it runs, the application has to quit. */
	async install(): Promise<void> {
		await once(this.startInstaller(SILENT, RUN_AFTERWARDS), "spawn");
	}
	/** For a process that has no time to wait. */
	installOnQuit(): void {
		if (!this.installerPath) return;
		this.startInstaller(SILENT).on("error", (error) =>
			this.parts.log.error("Installing the update failed", error),
		);
	}

	private startInstaller(...args: string[]) {
		if (!this.installerPath) throw new Error("No update available to install");
		const installer = startProcess(this.installerPath, args, { detached: true, stdio: "ignore" });
		installer.unref();
		return installer;
	}
}

async function fetchInstaller(
	{ url, size: total, sha512 }: Installer,
	path: string,
	onProgress: (progress: UpdateDownloadProgress) => void,
): Promise<void> {
	const response = await fetch(url);
	if (!response.ok || !response.body) throw new Error(`The update can't be downloaded (${response.status})`);
	const hash = createHash("sha512");
	let transferred = 0;
	let shown = -1;
	await pipeline(
		response.body,
		async function* (chunks: AsyncIterable<Uint8Array>) {
			for await (const chunk of chunks) {
				transferred += chunk.length;
				if (transferred > total) throw new Error("The downloaded update is too large");
				hash.update(chunk);
				yield chunk;
				const percent = (transferred / total) * 100;
				if (Math.floor(percent) === shown) continue; // windows draw whole numbers
				shown = Math.floor(percent);
				onProgress({ percent, transferred, total });
			}
		},
		createWriteStream(path, { mode: 0o700 }),
	);
	if (transferred < total) throw new Error("The downloaded update is incomplete");
	if (hash.digest("base64") !== sha512) throw new Error("The downloaded update is damaged");
}
