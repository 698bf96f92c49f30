import { accessSync, chmodSync, constants, statSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import type { ShellApp } from "#types/shell.ts";

export type AppFolders = Pick<ShellApp, "appPath" | "resourcesPath">;

/** Below the resources of an installed application, in the order in which they are tried. */
const PACKAGED = [
	"",
	"bin",
	"resources",
	"resources/bin",
	"app.unpacked/resources",
	"app.unpacked/resources/bin",
];

/** The first of these programs that is shipped with the application. */
export function resolveHelperBinary(
	fileNames: readonly string[],
	{ appPath, resourcesPath }: AppFolders,
): string | null {
	const folders = [join(appPath, "resources", "bin"), join(appPath, "resources")];
	if (resourcesPath) folders.push(...PACKAGED.map((folder) => join(resourcesPath, folder)));
	const paths = fileNames.flatMap((name) => folders.map((folder) => join(folder, name)));
	return paths.find((path) => statSync(path, { throwIfNoEntry: false })?.isFile()) ?? null;
}

export function isExecutable(path: string): boolean {
	try {
		accessSync(path, constants.X_OK);
		return true;
	} catch {
		return false;
	}
}
/** Archives may lose the right to run. Throws where the file isn't ours to change. */
export function makeExecutable(path: string): void {
	if (!isExecutable(path)) chmodSync(path, 0o755);
}

/** Whole lines, trimmed, however they arrive; empty ones are skipped. */
export function readLines(stream: NodeJS.ReadableStream | null, tell: (line: string) => void): void {
	if (!stream) return;
	createInterface({ input: stream }).on("line", (line) => {
		const text = line.trim();
		if (text) tell(text);
	});
}
