import { statSync } from "node:fs";
import { join } from "node:path";
import type { ShellApp } from "#types/shell.ts";

/** A program shipped with the application, or null. In a run from the sources it lies under `resources/bin`. */
export function resolveBinaryPath(
	fileName: string,
	{ appPath, resourcesPath }: Pick<ShellApp, "appPath" | "resourcesPath">,
): string | null {
	const shipped = resourcesPath === null ? [] : [join(resourcesPath, "bin", fileName)];
	const places = [...shipped, join(appPath, "resources", "bin", fileName)];
	return places.find((path) => statSync(path, { throwIfNoEntry: false })) ?? null;
}
