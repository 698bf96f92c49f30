import { accessSync, constants, statSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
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
export function resolveListenerBinary(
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

export type ListenerEnd = { error: Error } | { code: number | null; signal: NodeJS.Signals | null };
interface ListenerHandlers {
	/** Whole lines, trimmed, however the program's output arrives. */
	line(text: string): void;
	complaint(text: string): void;
	/** After its last line. */
	end(how: ListenerEnd): void;
}
export interface ListenerProcess {
	/** Nothing is heard of it afterwards, so that its end can't be taken for that of its successor. */
	stop(): void;
}

export function startListenerProcess(
	path: string,
	args: readonly string[],
	on: ListenerHandlers,
): ListenerProcess {
	const child = startProcess(path, args, { stdio: ["ignore", "pipe", "pipe"], windowsHide: true });
	let isOver = false;
	const hear = (stream: NodeJS.ReadableStream | null, tell: (text: string) => void) => {
		if (!stream) return;
		createInterface({ input: stream }).on("line", (line) => {
			const text = line.trim();
			if (text && !isOver) tell(text);
		});
	};
	const end = (how: ListenerEnd) => {
		if (isOver) return;
		isOver = true;
		on.end(how);
	};
	hear(child.stdout, on.line);
	hear(child.stderr, on.complaint);
	child.on("error", (error) => end({ error }));
	child.on("close", (code, signal) => end({ code, signal }));
	return {
		stop: () => {
			isOver = true;
			killProcess(child);
		},
	};
}
