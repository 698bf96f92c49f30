import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { readBuildSettings } from "#helpers/app/configuration/buildSettings.ts";
import { loadEnvFile } from "#helpers/app/configuration/envFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { DevServerManager } from "#helpers/app/devServerManager.ts";
import { forgetLostFolders } from "#helpers/app/processes/safeTempDir.ts";
import { Running } from "#helpers/app/running.ts";
import { terminal } from "#helpers/app/terminal.ts";
import { createShell } from "#shell/createShell.ts";
import { errorCode, errorMessage } from "#utils/lib/errorMessage.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { appDataFolder } from "./appDataFolder.ts";
import { registerAppEvents } from "./appEvents.ts";
import { applyMacBranding } from "./branding.ts";
import { DeepLinks } from "./deepLinks.ts";
import { relaunchOnX11, setDesktopSwitches } from "./desktopSwitches.ts";
import { followSystemProxy } from "./followSystemProxy.ts";
import type { Managers } from "./managers.ts";
import { configureChannelUserDataPath, resolveStartupChannel } from "./releaseChannel.ts";
import { acquireChannelInstanceLock, onSecondInstance, startAgain } from "./singleInstance.ts";
import type { Beginning } from "./start.ts";
import { trustSystemCertificates } from "./trustStore.ts";
import { getOAuthProtocol, registerCorvalenProtocol } from "./urlScheme.ts";

/** This file lies two folders below the application's, in the sources as well as built. */
const appPath = fileURLToPath(new URL("../..", import.meta.url));

/** The start has ended, and a message says why: starting again would end in the same one. */
let hasFailed = false;

forgetLostFolders(process.env);
relaunchOnX11();
loadEnvFile(join(appPath, ".env"), process.env, { overrides: false });
const devServer = DevServerManager.getAppUrl();
const shell = createShell({
	platform: process.platform,
	environment: process.env,
	argv: process.argv,
	version: (JSON.parse(readFileSync(join(appPath, "package.json"), "utf8")) as { version: string }).version,
	packaged: process.env.CORVALEN_PACKAGED === "true",
	paths: {
		app: appPath,
		resources: join(appPath, "resources"),
		appData: appDataFolder(),
		page: join(appPath, "dist", "page"),
		bridge: join(appPath, "dist", "bridge", "page.js"),
	},
	pageValues: () => readBuildSettings(process.env),
	...(devServer && { devServer }),
	log: debugLogger,
	exitProcess: process.exit,
	dialogWords: async () => {
		const { t } = (await import("#helpers/app/i18nMain.ts")).i18nMain;
		return {
			...t("fileDialog", { returnObjects: true }),
			cancel: t("common.cancel"),
			save: t("common.save"),
		};
	},
	onWindowsLost: () => {
		if (!hasFailed) inBackground(debugLogger, "Starting again", replaceUs);
	},
});
debugLogger.attachShell(shell.app);

const channel = resolveStartupChannel(shell.app);
process.env.CORVALEN_CHANNEL = channel;
configureChannelUserDataPath(shell.app, channel);
loadEnvFile(join(shell.app.dataPath, ".env"), process.env, { overrides: false });
setDesktopSwitches(shell.app, channel);

const protocol = getOAuthProtocol();
const hasLock = acquireChannelInstanceLock(shell.app, channel);
applyMacBranding(shell);

// Whoever read our output has gone. Each complaint about that would be the next one's reason.
for (const output of [process.stdout, process.stderr]) output.on("error", () => {});
process.on("uncaughtException", (error) => {
	terminal.error("Uncaught Exception:", error);
	if (errorCode(error) !== "EPIPE") terminal.error("Error stack:", error.stack);
});
process.on("unhandledRejection", (reason, promise) => {
	terminal.error("Unhandled Rejection at:", promise, "reason:", reason);
});

const made = {} as Managers;
const links = new DeepLinks(protocol, made);
/** Also for tests, which look into the running application. */
export const start: Beginning = {
	shell,
	links,
	protocol,
	// The programs that are asked for it would keep the processor from the browser while that starts.
	isProtocolRegistered: new Promise((resolve) => {
		links.onceWindowsAreOpen(() => resolve(registerCorvalenProtocol(protocol, shell.app)));
	}),
	running: new Running(),
	made,
	slots: made,
};
shell.app.on("open-url", (event, url) => {
	event.preventDefault();
	links.open(url);
});

// From a terminal, or when the session ends.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) process.on(signal, () => shell.app.quit());

/** Settled once the windows are open and everything behind them runs. */
export const started: Promise<void> = hasLock ? run() : Promise.resolve();

/** A browser that was updated, or ran out of memory, works again in a new start. */
async function replaceUs(): Promise<void> {
	const { i18nMain } = await import("#helpers/app/i18nMain.ts");
	const { t } = i18nMain;
	await shell.dialogs.errorBox(t("startup.windowsLost.title"), t("startup.windowsLost.message"));
	startAgain(shell.app);
}

/** What the user can mend: rights, a full disk, something else in the folder's place, a program that holds the store. */
const isFolderFailure = (error: unknown): boolean =>
	/^(?:SQLITE_(?:BUSY|CANTOPEN|READONLY|FULL|IOERR)|EACCES|EPERM|EROFS|ENOSPC|EDQUOT|ENOTDIR|EEXIST)/.test(
		errorCode(error) ?? "",
	);

async function run(): Promise<void> {
	links.openFirstOf(process.argv); // a link can also be what starts the application
	registerAppEvents(start);
	onSecondInstance(start);
	let isQuitting = false;
	shell.app.on("before-quit", () => {
		isQuitting = true;
	});
	try {
		shell.app.whenReady().catch(() => {}); // whoever opens the first window hears of it
		// Loaded while it starts.
		const application = Promise.all([import("./managers.ts"), import("./startApp.ts"), followSystemProxy()]);
		trustSystemCertificates();
		await shell.app.whenDesktopReady();
		applyMacBranding(shell);
		const [{ managers }, { startApp }] = await application;
		await startApp({ ...start, managers });
	} catch (error) {
		if (isQuitting) return; // what the start waited for has just been closed
		hasFailed = true;
		terminal.error("Failed to start app:", error);
		const { i18nMain } = await import("#helpers/app/i18nMain.ts");
		const isLocked = errorCode(error)?.startsWith("SQLITE_BUSY");
		const folderRow = isLocked ? "startup.error.locked" : "startup.error.folder";
		const row = isFolderFailure(error) ? folderRow : "startup.error.message";
		const message = i18nMain.t(row, { error: errorMessage(error), folder: shell.app.dataPath });
		// The browser that shows it may be in the same need.
		await shell.app.whenReady().catch(() => {
			shell.app.dataPath = mkdtempSync(join(process.env.XDG_RUNTIME_DIR || tmpdir(), "corvalen-"));
		});
		await shell.dialogs.errorBox(i18nMain.t("startup.error.title"), message);
		shell.app.exit(1);
	}
}
