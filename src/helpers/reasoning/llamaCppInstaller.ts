/*
 * Looks for a llama-server and deletes the one in the llama-cpp folder, but downloads nothing. An
 * install creates that folder and answers with instructions for the user, so its success is false
 * even when nothing went wrong. Errors of install and uninstall come back as messages, not as
 * rejections.
 */
import { mkdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { type RunTool, runTool } from "#shell/processes/runTool.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { findInstalled, type InstalledProgram, programFile } from "./installedPrograms.ts";

const PROGRAM = programFile("llama-server");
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

	check(): Promise<InstalledProgram> {
		return findInstalled(PROGRAM, this.folder, this.run);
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
			// Without force a missing file is an error, so a second uninstall answers success:
			// false. The folder itself stays.
			await rm(join(this.folder, PROGRAM));
			return { success: true };
		} catch (error) {
			return { success: false, message: `Uninstall failed: ${errorMessage(error)}` };
		}
	}
}
