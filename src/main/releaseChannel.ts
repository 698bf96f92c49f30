import { existsSync, renameSync } from "node:fs";
import { join } from "node:path";
import { readRuntimeEnv } from "#helpers/app/configuration/runtimeEnv.ts";
import { terminal } from "#helpers/app/terminal.ts";
import type { ShellApp } from "#types/shell.ts";
import { configurationValue, parseChannel, type ReleaseChannel } from "#utils/app/releaseChannel.ts";
import { planUserDataMigration, userDataDirNames } from "#utils/app/userDataDir.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";

type App = Pick<
	ShellApp,
	"packaged" | "defaultApp" | "genericExecutable" | "appPath" | "appDataPath" | "dataPath"
>;

/**
 * Decides the release channel, once. An installed build follows only what was built into it,
 * so that no environment variable moves it to another channel's data.
 */
export function resolveStartupChannel(app: App, env: NodeJS.ProcessEnv = process.env): ReleaseChannel {
	const isFromSources = app.defaultApp || app.genericExecutable;
	if (app.packaged && !isFromSources) {
		return parseChannel(configurationValue(readRuntimeEnv(app.appPath), "CORVALEN_CHANNEL")) ?? "production";
	}
	const fromEnvironment = parseChannel(configurationValue(env, "CORVALEN_CHANNEL"));
	if (fromEnvironment) return fromEnvironment;
	return env.NODE_ENV === "development" || isFromSources ? "development" : "production";
}

/** Before anything reads or writes there: an installation under the former name is carried over in one move. */
export function configureChannelUserDataPath(app: App, channel: ReleaseChannel): void {
	const { current, legacy } = userDataDirNames(channel);
	const currentPath = join(app.appDataPath, current);
	const legacyPath = join(app.appDataPath, legacy);
	app.dataPath = currentPath;
	const found = { currentExists: existsSync(currentPath), legacyExists: existsSync(legacyPath) };
	if (planUserDataMigration(found) === "use-current") return;
	try {
		renameSync(legacyPath, currentPath);
		terminal.log(`[startup] migrated userData ${legacy} -> ${current}`);
	} catch (error) {
		const failed = `[startup] could not migrate userData ${legacy} -> ${current}`;
		terminal.error(`${failed}, continuing on the legacy path:`, errorMessage(error));
		app.dataPath = legacyPath; // the next start tries again
	}
}

const SYSTEM_FOLDERS = ["/usr/local/bin", "/opt/homebrew/bin", "/usr/bin", "/bin", "/usr/sbin", "/sbin"];

/** What macOS starts from its desktop gets a short search path, without the folders where engines are installed. */
export function setupProductionPath(
	platform: string = process.platform,
	env: NodeJS.ProcessEnv = process.env,
): void {
	if (platform !== "darwin" || env.NODE_ENV === "development") return;
	const folders = (env.PATH ?? "").split(":").filter(Boolean);
	const missing = SYSTEM_FOLDERS.filter((folder) => !folders.includes(folder));
	if (missing.length > 0) env.PATH = [...folders, ...missing].join(":");
}
