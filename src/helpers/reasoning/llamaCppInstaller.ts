import { accessSync, constants } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { askTool, type RunTool, runTool } from "#shell/processes/runTool.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

const TOOL_LIMIT_MS = 5000;
const isWindows = process.platform === "win32";
const PROGRAM = isWindows ? "llama-server.exe" : "llama-server";
const BY_HAND =
	"Please install llama.cpp manually using Homebrew (macOS): brew install llama.cpp, or ensure the llama-server binary is bundled with the app.";

/** Tells of a llama-server that the user has installed. The application doesn't run it. */
export class LlamaCppInstaller {
	private readonly folder: string;

	constructor(
		dataPath: string,
		private readonly run: RunTool = runTool,
	) {
		this.folder = join(dataPath, "llama-cpp");
	}

	async check(): Promise<{ isInstalled: boolean; version: string | null }> {
		const program = (await this._findOnPath()) ?? this._findInFolder();
		return { isInstalled: program !== null, version: program && (await this._versionOf(program)) };
	}
	private async _findOnPath(): Promise<string | null> {
		const found = await askTool(this.run, isWindows ? "where" : "which", [PROGRAM]);
		return found?.split("\n")[0]?.trim() || null;
	}
	private _findInFolder(): string | null {
		const path = join(this.folder, PROGRAM);
		try {
			accessSync(path, constants.X_OK);
			return path;
		} catch {
			return null;
		}
	}
	private async _versionOf(program: string): Promise<string | null> {
		try {
			const { stdout, stderr } = await this.run(program, ["--version"], { timeoutMs: TOOL_LIMIT_MS });
			return /version:\s*(\S+)/i.exec(`${stdout}\n${stderr}`)?.[1] ?? "unknown";
		} catch {
			return null;
		}
	}

	async install(): Promise<{ success: false; message: string }> {
		try {
			await mkdir(this.folder, { recursive: true });
			return { success: false, message: BY_HAND };
		} catch (error) {
			return { success: false, message: `Installation failed: ${errorMessage(error)}` };
		}
	}
	async uninstall(): Promise<{ success: true } | { success: false; message: string }> {
		try {
			await rm(join(this.folder, PROGRAM));
			return { success: true };
		} catch (error) {
			return { success: false, message: `Uninstall failed: ${errorMessage(error)}` };
		}
	}
}
