import { accessSync, constants, mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { isAbsolute, win32 } from "node:path";

interface System {
	platform: string;
	tempDir: string;
	env: NodeJS.ProcessEnv;
	makeFolder: (path: string) => void;
}

/** Native programs on Windows stumble over a temporary folder under a name like "José" or "Ann Lee". */
export function chooseSafeTempDir({ platform, tempDir, env, makeFolder }: System): string {
	if (platform !== "win32" || /^[!-~]+$/.test(tempDir)) return tempDir;
	const places = [env.ProgramData || "C:\\ProgramData", `${env.SystemDrive || "C:"}\\`];
	for (const place of places) {
		const folder = win32.join(place, "Corvalen", "temp");
		try {
			makeFolder(folder);
			return folder;
		} catch {
			// Not allowed there: the next place.
		}
	}
	return tempDir;
}

let chosen: string | undefined;
/** Where files for native programs go. Chosen once. */
export function getSafeTempDir(): string {
	chosen ??= chooseSafeTempDir({
		platform: process.platform,
		tempDir: tmpdir(),
		env: process.env,
		makeFolder: (path) => void mkdirSync(path, { recursive: true }),
	});
	return chosen;
}

/**
 * Folders of the environment that no program can use. Temporary ones are left over from a session that has ended, or another
 * user's: neither browser nor engines would start. One that counts from wherever we are started has other notes each time.
 */
export function forgetLostFolders(env: NodeJS.ProcessEnv): void {
	for (const name of ["XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"]) {
		if (!isAbsolute(env[name] ?? "")) delete env[name];
	}
	for (const name of ["TMPDIR", "TMP", "TEMP"]) {
		const folder = env[name];
		if (!folder) continue;
		try {
			accessSync(folder, constants.W_OK);
		} catch {
			delete env[name]; // the system's own takes its place
		}
	}
}
