import { readFileSync } from "node:fs";
import { access } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { isPng } from "#shell/pictures/decodePng.ts";
import type { ShellImage, ShellSystem } from "#types/shell.ts";
import type { CommandRunner } from "./commandRunner.ts";
import type { SessionBus } from "./sessionBus.ts";

interface Openers {
	open: (target: string) => [program: string, args: string[]];
	/** Null where the file manager is asked over the session bus. */
	reveal: ((path: string) => [program: string, args: string[]]) | null;
}
const LINUX: Openers = { open: (target) => ["xdg-open", [target]], reveal: null };
const OPENERS: Record<string, Openers> = {
	darwin: { open: (target) => ["open", [target]], reveal: (path) => ["open", ["-R", path]] },
	win32: {
		open: (target) => ["rundll32.exe", ["url.dll,FileProtocolHandler", target]],
		reveal: (path) => ["explorer.exe", [`/select,${path}`]],
	},
};

export function createSystem(deps: {
	platform: string;
	bus: SessionBus;
	commands: CommandRunner;
}): ShellSystem {
	const { bus, commands } = deps;
	const isMac = deps.platform === "darwin";
	const { open, reveal } = OPENERS[deps.platform] ?? LINUX;
	const openPath = async (path: string) => {
		const absolute = resolve(path); // can't be taken for an option
		await access(absolute);
		await commands.launch(...open(absolute));
	};
	return {
		// The parsed form starts with its scheme, so that it can't be taken for an option either.
		openExternal: async (url) => commands.launch(...open(new URL(url).href)),
		openPath,
		reveal: async (path) => {
			const absolute = resolve(path);
			await access(absolute);
			if (reveal) return commands.launch(...reveal(absolute));
			const shown = bus.call({
				destination: "org.freedesktop.FileManager1",
				path: "/org/freedesktop/FileManager1",
				interface: "org.freedesktop.FileManager1",
				member: "ShowItems",
				signature: "ass",
				body: [[pathToFileURL(absolute).href], ""],
			});
			await shown.catch(() => openPath(dirname(absolute))); // no such file manager: the folder at least
		},
		// Only macOS guards these, and there we can't ask yet. Elsewhere opening the microphone gives the answer.
		trustedForAccessibility: () => !isMac,
		microphoneStatus: () => (isMac ? "unknown" : "granted"),
		askMicrophone: async () => !isMac,
		imageFromFile: (path) => {
			try {
				return imageFromPng(readFileSync(path));
			} catch {
				return imageFromPng(new Uint8Array()); // callers ask `isEmpty` and try the next place
			}
		},
		imageFromPng,
	};
}

const imageFromPng = (png: Uint8Array): ShellImage => ({ isEmpty: !isPng(png), png });
