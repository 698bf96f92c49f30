import { homedir } from "node:os";
import { join } from "node:path";

/** Where programs of this system keep their data; each has a folder of its own in it. */
export function appDataFolder(
	platform: string = process.platform,
	env: NodeJS.ProcessEnv = process.env,
	home: string = env.HOME || homedir(),
): string {
	if (platform === "win32") return env.APPDATA || join(home, "AppData", "Roaming");
	if (platform === "darwin") return join(home, "Library", "Application Support");
	return env.XDG_CONFIG_HOME || join(home, ".config");
}
