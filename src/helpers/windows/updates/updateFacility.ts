import { once } from "node:events";
import { chmod, mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { downloadFile } from "#helpers/catalogue/downloads/downloadFile.ts";
import { fetchJson } from "#helpers/catalogue/downloads/fetchJson.ts";
import { startProcess } from "#shell/processes/startProcess.ts";
import type { UpdateDownloadProgress } from "#types/updates.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import type { Log } from "#utils/lib/log.ts";
import { compareSemver } from "#utils/windows/releasePolicy.ts";
import { type FeedRelease, parseFeed, pickInstaller } from "#utils/windows/updateFeed.ts";

/** Our installers wait until the running application has ended. */
const SILENT = "/S";
const RUN_AFTERWARDS = "/RESTART";

interface FacilityParts {
	/** Of the feed and the files it names; null when no feed is known. */
	base: string | null;
	channel(): Promise<string>;
	version: string;
	/** Holds nothing but the installer, or what has come of it. */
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
		const release = parseFeed(await fetchJson(`${base}/${await channel()}.json`));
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
		const { folder, checkSignature } = this.parts;
		const path = join(folder, "Corvalen-Setup.exe");
		this.hasDownloads = true;
		this.installerPath = null;
		await mkdir(folder, { recursive: true, mode: 0o700 });
		const { url, size: total } = installer;
		await downloadFile(url, path, {
			expectedSize: total,
			sha512: Buffer.from(installer.sha512, "base64").toString("hex"),
			onProgress: (transferred) => onProgress({ percent: (transferred / total) * 100, transferred, total }),
		});
		try {
			await chmod(path, 0o700);
			await checkSignature(path);
		} catch (error) {
			await rm(folder, { recursive: true, force: true });
			throw error;
		}
		this.installerPath = path;
		return release;
	}

	/** Once it runs, the application has to quit. */
	async install(): Promise<void> {
		await once(this._startInstaller(SILENT, RUN_AFTERWARDS), "spawn");
	}
	/** For a process that has no time to wait. */
	installOnQuit(): void {
		if (!this.installerPath) return;
		this._startInstaller(SILENT).on("error", (error) =>
			this.parts.log.error("Installing the update failed", error),
		);
	}

	private _startInstaller(...args: string[]) {
		if (!this.installerPath) throw new Error("No update available to install");
		const installer = startProcess(this.installerPath, args, { detached: true, stdio: "ignore" });
		installer.unref();
		return installer;
	}
}
