import { createHash } from "node:crypto";
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import { UpdateManager } from "./updateManager.ts";

/** Larger than one piece of a download. It tells how it was called. */
const INSTALLER = `#!/bin/sh\necho "$@" > "$0.ran"\nexit\n${"#".repeat(200_000)}`;
const installerFile = {
	url: "Corvalen-Setup-2.0.0.exe",
	size: INSTALLER.length,
	sha512: createHash("sha512").update(INSTALLER).digest("base64"),
};
const newRelease = { version: "2.0.0", releaseNotes: "Faster", files: [installerFile] };

let folder: string;
let server: Server;
/** What the loopback server answers; anything else is missing. */
let pages: Record<string, unknown>;
/** The connection is lost in the middle of the next file. */
let isCut: boolean;

beforeEach(async () => {
	folder = temporaryFolder();
	isCut = false;
	pages = { "/latest.json": newRelease, "/Corvalen-Setup-2.0.0.exe": INSTALLER };
	server = createServer((request, response) => {
		const page = pages[request.url?.split("?")[0] ?? ""];
		if (page === undefined) return response.writeHead(404).end();
		if (typeof page !== "string") return response.end(JSON.stringify(page));
		if (!isCut) return response.end(page);
		isCut = false;
		response.writeHead(200, { "content-length": page.length });
		response.write(page.slice(0, 100_000), () => response.destroy());
	});
	await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
	signInstallersAs("Valid", "Orvasi");
});
afterEach(() => void server.close());

/** Stands in for the program that reads signatures on Windows. */
function signInstallersAs(status: string, publisher: string): void {
	const tools = join(folder, "System32", "WindowsPowerShell", "v1.0");
	mkdirSync(tools, { recursive: true });
	writeFileSync(
		join(tools, "powershell.exe"),
		`#!/bin/sh\n[ -s "$CORVALEN_INSTALLER" ] && printf '${status}\\r\\n${publisher}\\r\\n'`,
	);
	chmodSync(join(tools, "powershell.exe"), 0o755);
}

async function start({ platform = "win32", env = {} }: { platform?: string; env?: NodeJS.ProcessEnv } = {}) {
	const { shell, manager } = testWindowManager({ dataPath: folder });
	await manager.createMainWindow();
	const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	const quit = vi.fn<() => void>();
	const updates = new UpdateManager({
		app: { platform, version: "1.0.0", dataPath: folder, quit },
		windowManager: manager,
		env: {
			SystemRoot: folder,
			R2_UPDATE_URL: address,
			SUPABASE_URL: address,
			SUPABASE_ANON_KEY: "public",
			...env,
		},
		log: silentLog,
	});
	const heard = (channel: string) => shell.windows.created[0]?.page.sentOn(channel) ?? [];
	return { updates, shell, manager, heard, quit };
}
const publish = (policy: object) => {
	pages["/rest/v1/app_releases"] = [policy];
};
const downloaded = () => join(folder, "updates", "Corvalen-Setup.exe");

test("from the offer to the running installer", async () => {
	const { updates, manager, heard, quit } = await start();
	expect(await updates.installUpdate()).toMatchObject({ message: "No update available to install" });
	expect(await updates.checkForUpdates()).toMatchObject({
		updateAvailable: true,
		version: "2.0.0",
		policySource: "feed",
	});
	expect(manager.getPendingUpdateNotificationData()).toBeNull(); // the window that asked shows it

	isCut = true;
	const downloading = updates.downloadUpdate();
	expect(await updates.downloadUpdate()).toMatchObject({ message: "Download already in progress" });
	expect(await downloading).toMatchObject({ success: true });
	expect(heard("update-download-progress").at(-1)).toMatchObject({ percent: 100, total: INSTALLER.length });
	expect(heard("update-downloaded")).toMatchObject([{ version: "2.0.0", source: "feed" }]);
	expect(manager.getPendingUpdateNotificationData()).toMatchObject({ state: "downloaded" });

	pages["/latest.json"] = { version: "1.0.0" }; // withdrawn meanwhile
	await updates.checkForUpdates();
	expect(await updates.getUpdateInfo()).toMatchObject({ version: "2.0.0" });

	expect(await updates.installUpdate()).toMatchObject({ success: true });
	await expect.poll(() => quit.mock.calls).toHaveLength(1);
	await expect.poll(() => existsSync(`${downloaded()}.ran`)).toBe(true);
	await expect.poll(() => readFileSync(`${downloaded()}.ran`, "utf8")).toBe("/S /RESTART\n");
});

test.each([
	["too small", () => Object.assign(pages, { "/Corvalen-Setup-2.0.0.exe": "#!/bin/sh" }), "corrupted"],
	["too large", () => Object.assign(pages, { "/Corvalen-Setup-2.0.0.exe": `${INSTALLER}#` }), "mismatch"],
	[
		"changed",
		() => Object.assign(pages, { "/Corvalen-Setup-2.0.0.exe": INSTALLER.replace("exit", "evil") }),
		"mismatch",
	],
	["missing", () => delete pages["/Corvalen-Setup-2.0.0.exe"], "404"],
	[
		"without a hash",
		() => Object.assign(pages, { "/latest.json": { version: "2.0.0", files: [{ url: "a.exe" }] } }),
		"no update",
	],
	["signed by a stranger", () => signInstallersAs("Valid", "Orvasi Ltd"), "isn't signed"],
	["signed, then changed", () => signInstallersAs("HashMismatch", "Orvasi"), "isn't signed"],
])("an installer that is %s never runs, and the next download may be good", async (_case, spoil, message) => {
	const { updates, heard } = await start();
	const good = { ...pages };
	spoil();
	await expect(updates.downloadUpdate()).rejects.toThrow(message);
	expect(heard("update-error")).toMatchObject([{ message: expect.stringContaining(message) }]);
	expect(existsSync(downloaded())).toBe(false);
	expect(await updates.installUpdate()).toMatchObject({ success: false });

	Object.assign(pages, good);
	signInstallersAs("Valid", "Orvasi");
	expect(await updates.downloadUpdate()).toMatchObject({ success: true });
});

test("an installation that can't begin leaves everything as it was", async () => {
	const { updates, manager, quit } = await start();
	await updates.downloadUpdate();
	rmSync(downloaded());
	await expect(updates.installUpdate()).rejects.toThrow("ENOENT");
	expect(manager.isQuitting).toBe(false);
	expect(quit).not.toHaveBeenCalled();
	expect(await updates.getUpdateStatus()).toMatchObject({ updateDownloaded: true });
});

test("a downloaded update is installed when the application quits", async () => {
	const { updates } = await start();
	await updates.downloadUpdate();
	updates.cleanup();
	await expect.poll(() => existsSync(`${downloaded()}.ran`)).toBe(true);
	await expect.poll(() => readFileSync(`${downloaded()}.ran`, "utf8")).toBe("/S\n");
});

test("a version below the minimum is locked until the policy allows it or can't be reached", async () => {
	const { updates, manager, heard } = await start();
	publish({ latest_version: "2.0.0", min_version: "1.5.0" });
	await updates.runStartupOrPeriodicCheck();
	expect(manager.isForceUpdateLocked()).toBe(true);
	expect(heard("update-available")).toMatchObject([
		{ forceUpdate: true, source: "supabase", channel: "production" },
		{ forceUpdate: true, source: "supabase", files: [installerFile] },
	]);
	expect(manager.getPendingUpdateNotificationData()).toMatchObject({ forceUpdate: true, state: "available" });
	delete pages["/rest/v1/app_releases"];
	delete pages["/latest.json"];
	await updates.runStartupOrPeriodicCheck();
	expect(manager.isForceUpdateLocked()).toBe(false);
	expect(manager.getPendingUpdateNotificationData()).toBeNull(); // nothing could close it
	expect(heard("update-available").at(-1)).toMatchObject({ forceUpdate: false });
	expect(await updates.getUpdateInfo()).toMatchObject({ forceUpdate: false });
});

test.each([
	["a feed", {}],
	["no feed", { R2_UPDATE_URL: "" }],
])("with %s, an offer that the policy withdraws is gone after the next check", async (_case, env) => {
	const { updates, heard } = await start({ env });
	pages["/latest.json"] = { version: "1.0.0" };
	publish({ latest_version: "2.0.0" });
	await updates.runStartupOrPeriodicCheck();
	expect(await updates.getUpdateInfo()).toMatchObject({ version: "2.0.0" });
	publish({ latest_version: "2.0.0", enabled: false });
	await updates.runStartupOrPeriodicCheck();
	expect(await updates.getUpdateInfo()).toBeNull();
	expect(heard("update-not-available").at(-1)).toMatchObject({ version: "1.0.0" });
});

test("without a feed the policy's offer stands; without both the check fails", async () => {
	const { updates, heard } = await start();
	delete pages["/latest.json"];
	await updates.runStartupOrPeriodicCheck();
	expect(heard("update-error")).toEqual([]); // a machine that is offline isn't worth a word
	publish({ latest_version: "2.0.0", release_notes: "Faster" });
	expect(await updates.checkForUpdates()).toMatchObject({
		updateAvailable: true,
		policySource: "supabase",
		releaseNotes: "Faster",
	});
	publish({ latest_version: "2.0.0", enabled: false });
	await expect(updates.checkForUpdates()).rejects.toThrow("404");
	expect(heard("update-error")).not.toEqual([]);
	pages["/latest.json"] = { version: "1.0.0" };
	expect(await updates.checkForUpdates()).toMatchObject({ message: "You are running the latest version" });
	expect(await updates.getUpdateStatus()).toMatchObject({ updateAvailable: false, policySource: null });
});

test("a control panel that is opened later hears of updates too", async () => {
	const { updates, shell, manager } = await start();
	await manager.createControlPanelWindow();
	manager.exitSplashWindowMode();
	manager.notificationPrefs.notifyUpdates = false;
	await updates.runStartupOrPeriodicCheck();
	expect(shell.windows.all().at(-1)?.page.sentOn("update-available")).toMatchObject([{ version: "2.0.0" }]);
	expect(manager.getPendingUpdateNotificationData()).toBeNull();
});

test("builds that don't update themselves download nothing", async () => {
	const { updates } = await start({ platform: "linux", env: { CORVALEN_CHANNEL: "Staging" } });
	pages["/latest-staging.json"] = newRelease;
	expect(await updates.checkForUpdates()).toMatchObject({ updateAvailable: true });
	expect(await updates.downloadUpdate()).toMatchObject({ success: false, manualInstall: true });
});

test("a build that nobody tells of new versions asks nobody, and says so", async () => {
	const { updates, heard } = await start({ env: { R2_UPDATE_URL: "", SUPABASE_URL: "" } });
	expect(await updates.checkForUpdates()).toMatchObject({ updateAvailable: false });
	expect(heard("update-error")).toEqual([]);
	expect(await updates.getUpdateStatus()).toMatchObject({ isDevelopment: false, hasSource: false });
});

test("a development run is never replaced or locked", async () => {
	const { updates, manager } = await start({ env: { NODE_ENV: "development" } });
	publish({ latest_version: "2.0.0", min_version: "2.0.0" });
	await updates.runStartupOrPeriodicCheck();
	expect(manager.isForceUpdateLocked()).toBe(false);
	expect(await updates.checkForUpdates()).toMatchObject({ updateAvailable: false });
	expect(await updates.downloadUpdate()).toMatchObject({ success: false });
	expect(await updates.getUpdateStatus()).toMatchObject({ isDevelopment: true });
});
