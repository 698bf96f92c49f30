/*
 * Finds out whether a program is installed and which version it reports. The search path comes
 * first and the given folder second; the program found is then run once with --version. Failures
 * become null or "unknown" instead of errors.
 */
import { accessSync, constants } from "node:fs";
import { join } from "node:path";
import { askTool, type RunTool, runTool } from "#shell/processes/runTool.ts";

const TOOL_LIMIT_MS = 5000;
const isWindows = process.platform === "win32";

export const programFile = (name: string): string => (isWindows ? `${name}.exe` : name);

export interface InstalledProgram {
	isInstalled: boolean;
	/** "unknown" when it doesn't say. */
	version: string | null;
}
/** One of llama.cpp's programs, on the search path or else in a folder. */
export async function findInstalled(
	file: string,
	folder: string,
	run: RunTool = runTool,
): Promise<InstalledProgram> {
	// The tool can list several places, one per line; the first is the one a shell would run.
	const onPath = (await askTool(run, isWindows ? "where" : "which", [file]))?.split("\n")[0]?.trim();
	const program = onPath || findIn(folder, file);
	// A program that is there but fails to run still counts as installed, with null as its
	// version.
	return { isInstalled: program !== null, version: program && (await versionOf(program, run)) };
}

function findIn(folder: string, file: string): string | null {
	const path = join(folder, file);
	try {
		accessSync(path, constants.X_OK);
		return path;
	} catch {
		return null;
	}
}

async function versionOf(program: string, run: RunTool): Promise<string | null> {
	try {
		const { stdout, stderr } = await run(program, ["--version"], { timeoutMs: TOOL_LIMIT_MS });
		// Reads both streams, since some programs write their version to stderr: "version: 12"
		// gives "12".
		return /version:\s*(\S+)/i.exec(`${stdout}\n${stderr}`)?.[1] ?? "unknown";
	} catch {
		return null;
	}
}
