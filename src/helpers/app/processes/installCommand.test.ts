/*
 * Plants an empty file named after a package manager in a temporary folder and checks which
 * command comes out for that search path and platform.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { installCommand } from "./installCommand.ts";

test.each([
	["apt-get", "linux", "sudo apt install ffmpeg"],
	["dnf", "linux", "sudo dnf install ffmpeg-free"],
	["pacman", "linux", "sudo pacman -S ffmpeg"],
	["another", "linux", "sudo apt install ffmpeg"],
	["dnf", "darwin", "brew install ffmpeg"],
] as const)("with %s on %s: %s", (manager, platform, command) => {
	const folder = temporaryFolder();
	writeFileSync(join(folder, manager), "");
	// The folder comes second, so the lookup has to get past one that doesn't exist.
	const path = `/nowhere:${folder}`;
	expect(installCommand("ffmpeg", { dnf: "ffmpeg-free" }, { platform, path })).toBe(command);
});
