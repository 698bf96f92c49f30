import { statSync } from "node:fs";
import { join } from "node:path";
import type { ShellApp } from "#types/shell.ts";

/** A file shipped with the application, or null. In a run from the sources it lies in `resources`. */
export function resolveResourcePath(
	path: string,
	{ appPath, resourcesPath }: Pick<ShellApp, "appPath" | "resourcesPath">,
): string | null {
	const shipped = resourcesPath === null ? [] : [join(resourcesPath, path)];
	const places = [...shipped, join(appPath, "resources", path)];
	return places.find((place) => statSync(place, { throwIfNoEntry: false })) ?? null;
}

/** A program among them. */
export const resolveBinaryPath = (
	fileName: string,
	app: Pick<ShellApp, "appPath" | "resourcesPath">,
): string | null => resolveResourcePath(join("bin", fileName), app);
