/*
 * Picks the command to show for installing a program: by platform on macOS and Windows, elsewhere
 * by the first known package manager found in a PATH folder.
 */
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const LINUX = [
	["apt-get", "sudo apt install"],
	["dnf", "sudo dnf install"],
	["pacman", "sudo pacman -S"],
	["zypper", "sudo zypper install"],
] as const;
type Manager = (typeof LINUX)[number][0];

/** What people type to install a program. `names` has what it is called where that differs. */
export function installCommand(
	program: string,
	names: Partial<Record<Manager, string>> = {},
	{ platform = process.platform, path = process.env.PATH ?? "" } = {},
): string {
	if (platform === "darwin") return `brew install ${program}`;
	if (platform === "win32") return `winget install ${program}`;
	const folders = path.split(delimiter);
	const isThere = (manager: string) => folders.some((folder) => existsSync(join(folder, manager)));
	// The order of the table decides, not that of PATH. With none found, the apt-get entry serves.
	const [manager, command] = LINUX.find(([name]) => isThere(name)) ?? LINUX[0];
	return `${command} ${names[manager] ?? program}`;
}
