/*
 * Fetches a llama.cpp command-line program into the llama-cpp folder below the data path, finds it
 * again and removes it. An install goes from a name pattern for the platform to a release file,
 * its download and its unpacking, and counts as done when check finds the program. What is thrown
 * on the way becomes an Outcome with a message, so callers look at success instead of catching.
 */
import { chmod, rm } from "node:fs/promises";
import { join } from "node:path";
import { extractArchive } from "#helpers/catalogue/downloads/archive.ts";
import { fetchAsset } from "#helpers/catalogue/downloads/fetchAsset.ts";
import type { Outcome } from "#types/result.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { findInstalled, type InstalledProgram, programFile } from "./installedPrograms.ts";
import { findReleaseAsset } from "./llamaReleases.ts";

const PROGRAM = programFile("llama-cli");
const SPACE_FACTOR = 2.5;
/**
 * Looked up by platform and architecture first, then by platform alone: darwin-x64 has its own
 * entry, while linux-x64 has none and ends at linux.
 */
const ASSETS: Partial<Record<string, RegExp>> = {
	"darwin-arm64": /^llama-arm64-apple-darwin\.zip$/,
	"darwin-x64": /^llama-x64-apple-darwin\.zip$/,
	linux: /^llama-x64-linux\.tar\.gz$/,
	win32: /^llama-x64-windows\.zip$/,
};

/** Installs the command-line program, with which models were run before there was a server. */
export class LlamaCliInstaller {
	private readonly folder: string;

	constructor(
		dataPath: string,
		private readonly releaseUrl?: string,
	) {
		this.folder = join(dataPath, "llama-cpp");
	}

	check(): Promise<InstalledProgram> {
		return findInstalled(PROGRAM, this.folder);
	}

	async install({ platform, arch }: Pick<NodeJS.Process, "platform" | "arch"> = process): Promise<Outcome> {
		try {
			const name = ASSETS[`${platform}-${arch}`] ?? ASSETS[platform];
			if (!name) throw new Error(`Unsupported platform: ${platform}`);
			// Nobody keeps the controller, so this signal never aborts; the two calls below merely
			// need one.
			const { signal } = new AbortController();
			const found = await findReleaseAsset({ name, what: PROGRAM }, signal, this.releaseUrl);
			const { url, size, sha256 } = found;
			const path = join(this.folder, found.name);
			await fetchAsset({ url, path, sizeBytes: size, sha256, spaceFactor: SPACE_FACTOR }, () => {}, signal);
			// The archive goes whether or not it could be unpacked, and the Outcome still tells of
			// a failed unpacking.
			await extractArchive(path, this.folder).finally(() => rm(path, { force: true }));
			await chmod(join(this.folder, PROGRAM), 0o755).catch(() => {}); // missing: told below
			if (!(await this.check()).isInstalled) throw new Error("Installation verification failed");
			return { success: true };
		} catch (error) {
			return { success: false, error: errorMessage(error) || "Installation failed" };
		}
	}
	async uninstall(): Promise<Outcome> {
		try {
			// With force, a folder that doesn't exist counts as uninstalled.
			await rm(this.folder, { recursive: true, force: true });
			return { success: true };
		} catch (error) {
			return { success: false, error: errorMessage(error) || "Uninstall failed" };
		}
	}
}
