import { existsSync } from "node:fs";
import { join } from "node:path";
import { resolveBinaryPath } from "#helpers/app/processes/binaries.ts";
import type { GpuBackend } from "#types/engines.ts";
import type { ShellApp } from "#types/shell.ts";

export interface LlamaBuild {
	backend: NonNullable<GpuBackend>;
	command: string;
}

const suffix = process.platform === "win32" ? ".exe" : "";
export const VULKAN_PROGRAM = `llama-server-vulkan${suffix}`;
/** A folder of its own: the libraries of other downloaded engines have the same names. */
export const vulkanFolder = (dataPath: string): string => join(dataPath, "bin", "llama-vulkan");

/** The builds of the server on this computer, the fastest first. */
export function findLlamaBuilds(
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">,
	{ platform, arch }: Pick<NodeJS.Process, "platform" | "arch"> = process,
): LlamaBuild[] {
	const isMac = platform === "darwin";
	const name = `llama-server-${platform}-${arch}`;
	const shipped = [...(isMac ? [] : [`${name}-cpu`]), name, "llama-server"]
		.map((file) => resolveBinaryPath(file + suffix, app))
		.find((path) => path !== null);
	const older = join(app.dataPath, "bin"); // where earlier versions have put it
	const downloaded = isMac
		? undefined
		: [vulkanFolder(app.dataPath), older]
				.map((folder) => join(folder, VULKAN_PROGRAM))
				.find((path) => existsSync(path));
	return [
		...(downloaded ? [{ backend: "vulkan", command: downloaded } as const] : []),
		...(shipped ? [{ backend: isMac ? "metal" : "cpu", command: shipped } as const] : []),
	];
}
