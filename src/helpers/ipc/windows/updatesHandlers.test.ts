/*
 * Tests both sets of update handlers on Linux, where an update is installed by hand, and on
 * Windows, where the application does it. The fakes write down what they are asked: `asked`
 * collects downloads and installs, `copied` the text put on the clipboard. Both are emptied before
 * each test, together with a new desk and new update info.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { FakePage } from "#testing/fakeShell.ts";
import { testWindowManager } from "#testing/testWindowManager.ts";
import type { UpdateInfoResult } from "#types/updates.ts";
import { updateNoticeHandlers, updatesHandlers } from "./updatesHandlers.ts";

const R2_UPDATE_URL = "https://get.corvalen.test";
let desk: ReturnType<typeof testWindowManager>;
let info: UpdateInfoResult | null;
let asked: string[];
let copied: string[];

beforeEach(() => {
	// The expected command is built on this address, so it is set before any handler runs.
	vi.stubEnv("R2_UPDATE_URL", R2_UPDATE_URL);
	desk = testWindowManager();
	info = { version: "2.0.0", releaseNotes: ["Faster"], files: [{ url: "Corvalen.AppImage" }] };
	asked = [];
	copied = [];
	// Vitest runs a function returned from beforeEach after the test, which restores the
	// environment.
	return () => vi.unstubAllEnvs();
});

/**
 * Gives only what these handlers need; the cast to never lets the partial object pass for the full
 * type.
 */
function hubOn(platform: string, { forceUpdate = false } = {}) {
	// Each fake notes its name when called, so `asked` shows which ran and in what order.
	const ask = (name: string) => async () => void asked.push(name);
	return {
		...desk.shell,
		app: { platform },
		windowManager: desk.manager,
		clipboard: { writeText: async (text: string) => void copied.push(text) },
		updateManager: {
			forceUpdate,
			// Reads the variable at the time of the call, so a test can still change info after
			// building the hub.
			getUpdateInfo: async () => info,
			downloadUpdate: ask("download"),
			installUpdate: ask("install"),
		},
	} as never;
}
/**
 * The address, a slash and the file's url make up the download; the second half makes the file
 * executable.
 */
const command =
	"curl -fL -o ~/Downloads/Corvalen.AppImage https://get.corvalen.test/Corvalen.AppImage" +
	" && chmod +x ~/Downloads/Corvalen.AppImage";

test.each([
	["linux", { manualInstall: true, kind: "download", command }],
	["win32", { manualInstall: false, kind: "none", command: null }],
])("the plan on %s", async (platform, plan) => {
	const { getManualUpdatePlan } = updatesHandlers(hubOn(platform));
	// The notes are expected as null although info carries a list of them.
	expect(await getManualUpdatePlan()).toEqual({ ...plan, version: "2.0.0", releaseNotes: null });
	// Without update info there is nothing to install, so Linux too falls back to "none".
	info = null;
	expect(await getManualUpdatePlan()).toMatchObject({ kind: "none", version: null });
});

test("the notice's buttons download and install where the application can", () => {
	const { updateNotificationRespond } = updateNoticeHandlers(hubOn("win32"));
	updateNotificationRespond("update");
	updateNotificationRespond("install");
	expect(asked).toEqual(["download", "install"]);
});

test("elsewhere the control panel opens its guide, or a box of the system does", async () => {
	const { updateNotificationRespond } = updateNoticeHandlers(hubOn("linux"));
	updateNotificationRespond("update");
	// The handler answers before the panel is open, hence the polling here and below.
	await expect.poll(() => desk.manager.controlPanelWindow).not.toBeNull();
	desk.manager.exitSplashWindowMode();
	const panel = desk.manager.controlPanelWindow?.page as FakePage;
	await expect.poll(() => panel.sent).toContainEqual(["open-manual-update"]);

	// Puts a notice up again, so that the handler finds a pending version to pass on.
	await desk.manager.showUpdateNotification({ version: "2.0.0" });
	// With the panel failing to open, the system's box has to take over. That `copied` fills shows
	// its copy button was acted on.
	desk.manager.createControlPanelWindow = () => Promise.reject(new Error("no display"));
	updateNotificationRespond("update");
	await expect.poll(() => copied).toEqual([command]);
	expect(desk.shell.dialogs.shown).toMatchObject([
		{ message: "Corvalen 2.0.0 is available.", buttons: ["Copy Command", "Later"] },
	]);
	// On Linux neither button press may reach the application's own download.
	expect(asked).toEqual([]);
});

test.each([
	["optional", false, null],
	["required", true, { version: "2.1.0" }],
])("a closed notice of an %s update", async (_case, forceUpdate, next) => {
	const { updateNotificationRespond } = updateNoticeHandlers(hubOn("linux", { forceUpdate }));
	await desk.manager.showUpdateNotification({ version: "2.0.0" });
	// Dismissing an optional update is persistent, so even the later 2.1.0 leaves no pending data.
	// A required one is dismissed for now only, and 2.1.0 comes through.
	updateNotificationRespond("dismiss");
	await desk.manager.showUpdateNotification({ version: "2.1.0" });
	const data = desk.manager.getPendingUpdateNotificationData();
	expect(data && { version: data.version }).toEqual(next);
});
