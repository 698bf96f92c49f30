import type { Dirent } from "node:fs";
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { installCommand } from "#helpers/app/processes/installCommand.ts";
import { type RunTool, readTool, runTool } from "#shell/processes/runTool.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";

const MAX_DEPTH = 5;
const TAR_OPTIONS: Record<string, string> = { ".tar.gz": "-xzf", ".tgz": "-xzf", ".tar.bz2": "-xjf" };
/** The paths come in the environment, so that nothing in them can be read as a command. */
const EXPAND_ARCHIVE =
	"Expand-Archive -Force -LiteralPath $env:CORVALEN_ARCHIVE -DestinationPath $env:CORVALEN_FOLDER";

interface Tools {
	run?: RunTool;
	platform?: NodeJS.Platform;
	/** Ends the program. */
	signal?: AbortSignal;
}
type Attempt = readonly [program: string, args: string[], env?: NodeJS.ProcessEnv];

/** The archive may be all right. */
export class MissingProgram extends Error {}

/** Unpacks into a folder that is there. The programs themselves refuse entries that would leave it. */
export async function extractArchive(
	archivePath: string,
	folder: string,
	{ run = runTool, platform = process.platform, signal }: Tools = {},
): Promise<void> {
	const ending = Object.keys(TAR_OPTIONS).find((name) => archivePath.endsWith(name));
	const attempts = ending
		? [["tar", [TAR_OPTIONS[ending] ?? "", archivePath, "-C", folder]] as const]
		: zipTools(archivePath, folder, platform);
	let failure = "";
	let missing: string | undefined;
	for (const [program, args, env] of attempts) {
		try {
			await readTool(run, program, args, { timeoutMs: null, env, signal });
			return;
		} catch (error) {
			missing = findMissingProgram(program, error);
			failure = missing ? explainMissing(missing) : errorMessage(error).trim();
			debugLogger.info(`${program} could not unpack the archive`, { archivePath, failure }, "downloads");
		}
	}
	const message = `${ending ? "Extraction" : "Zip extraction"} failed: ${failure}`;
	throw missing ? new MissingProgram(message) : new Error(message);
}

/** The archives of some speech models need a program that many machines lack. */
const findMissingProgram = (program: string, error: unknown): string | undefined =>
	errorCode(error) === "ENOENT"
		? program
		: /(bzip2): (?:Cannot exec|not found)/.exec(errorMessage(error))?.[1];
const explainMissing = (program: string): string =>
	i18nMain.t("statusBar.download.missingProgram", { program, command: installCommand(program) });

function zipTools(archivePath: string, folder: string, platform: NodeJS.Platform): Attempt[] {
	if (platform !== "win32") return [["unzip", ["-o", archivePath, "-d", folder]]];
	const env = { ...process.env, CORVALEN_ARCHIVE: archivePath, CORVALEN_FOLDER: folder };
	return [
		["tar", ["-xf", archivePath, "-C", folder]],
		["powershell", ["-NoProfile", "-Command", EXPAND_ARCHIVE], env],
	];
}

/**
 * What an archive holds, in a folder that is gone afterwards. Whoever installs it looks whether everything is there,
 * and only then moves it to its place; so the folder should lie on the same disk.
 */
export async function withUnpacked<T>(
	archivePath: string,
	scratchFolder: string,
	install: (folder: string) => Promise<T>,
	tools?: Tools,
): Promise<T> {
	await rm(scratchFolder, { recursive: true, force: true }); // left by a crash
	await mkdir(scratchFolder, { recursive: true });
	try {
		await extractArchive(archivePath, scratchFolder, tools);
		return await install(scratchFolder);
	} finally {
		await rm(scratchFolder, { recursive: true, force: true }).catch(() => {}); // the sweep takes it later
	}
}

/** All files with such a name, at most five levels deep: those of a folder before what follows it in the listing. */
export async function findFiles(
	folder: string,
	pattern: Pick<RegExp, "test">,
	maxDepth = MAX_DEPTH,
): Promise<string[]> {
	if (maxDepth === 0) return [];
	const entries: Dirent[] = await readdir(folder, { withFileTypes: true });
	const found: string[] = [];
	for (const entry of entries) {
		const path = join(folder, entry.name);
		if (entry.isDirectory()) found.push(...(await findFiles(path, pattern, maxDepth - 1)));
		else if (pattern.test(entry.name)) found.push(path);
	}
	return found;
}

export async function findFile(folder: string, name: string, maxDepth = MAX_DEPTH): Promise<string | null> {
	const [first] = await findFiles(folder, { test: (other) => other === name }, maxDepth);
	return first ?? null;
}
