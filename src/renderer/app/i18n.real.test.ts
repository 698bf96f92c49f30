/*
 * Runs the real application on a test desktop and checks that a change of language reaches the
 * menu, window titles, tray, overlay and notice, and survives a restart. One helper opens what is
 * not visible by itself, another gathers the texts from all these places, and a third clicks
 * through the settings page.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startApp, type TestApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";
import type { MenuItem } from "#types/shell.ts";

let desktop: TestDesktop;
let app: TestApp;
// The desktop comes first, since the application is started on it.
beforeAll(async () => {
	desktop = await startDesktop();
	app = await startApp({ desktop });
});
afterAll(() => desktop.end());

/** A notice, and the application menu, which would otherwise have to be opened. */
const openMore = () =>
	app.main(async ({ shell, made }) => {
		// The original function is kept and still called, so the menu is installed as usual. The
		// copy on globalThis lets a later call into the main process read it.
		const install = shell.menus.setApplicationMenu;
		shell.menus.setApplicationMenu = (menu) => {
			Object.assign(globalThis, { menu });
			install(menu);
		};
		made.windowManager.refreshAppMenu();
		await made.windowManager.showUpdateNotification({ version: "2.0.0", forceUpdate: true });
	});

/** What each part of the application says at this moment. */
async function readTexts() {
	const { pid, menu } = await app.main(() => ({
		pid: process.pid,
		menu: (globalThis as unknown as { menu: MenuItem[] }).menu.slice(0, 2).map(({ label }) => label),
	}));
	// The tray item's bus name contains the process id, so it has to be asked for again after a
	// restart.
	const call = ["--print-reply=literal", `--dest=org.kde.StatusNotifierItem-${pid}-1`, "/StatusNotifierItem"];
	const toolTip = ["string:org.kde.StatusNotifierItem", "string:ToolTip"];
	const tray = await desktop.run("dbus-send", ...call, "org.freedesktop.DBus.Properties.Get", ...toolTip);
	const titles = await desktop.run("xdotool", "search", "--name", "^Corvalen — ", "getwindowname", "%@");
	// Titles are freed of duplicates and sorted, so the comparison doesn't depend on the order in
	// which windows are found.
	return {
		menu,
		titles: [...new Set(titles.split("\n"))].sort(),
		tray: /\w.* – .*\w/.exec(tray)?.[0],
		overlay: await app.page("mainWindow", "document.querySelector('.mic').ariaLabel"),
		notice: await app.page("updateNotificationWindow", "document.querySelector('.notice b').textContent"),
	};
}

/**
 * Both arguments are pasted into source text within double quotes, so neither may contain one. The
 * result tells whether an element was found, which lets the caller try again while the page is
 * still drawing.
 */
const click = (selector: string, name: string) =>
	app.page(
		"controlPanelWindow",
		`(() => {
			const isIt = (one) => (one.ariaLabel ?? one.textContent).includes("${name}");
			const found = [...document.querySelectorAll("${selector}")].find(isIt);
			found?.click();
			return found !== undefined;
		})()`,
	);

test("a language chosen in one window is spoken everywhere at once, and after the next start", async () => {
	await openMore();
	expect(await until(readTexts)).toMatchObject({ menu: ["File", "Edit"], overlay: "Start listening" });
	const german = {
		menu: ["Datei", "Bearbeiten"],
		titles: ["Corvalen — Kontrollzentrum", "Corvalen — Sprachrekorder"],
		tray: "Corvalen – Sprachdiktat",
		overlay: "Zuhören starten",
		notice: "Corvalen-Update erforderlich",
	};

	await app.main(({ made }) => made.windowManager.openSettings());
	await until(() => click("[role=combobox]", "Interface language"));
	await until(() => click("[role=option]", "Deutsch"));
	// Polled, because the places take up the new language at their own pace.
	await expect.poll(readTexts).toEqual(german);
	const heading = "document.querySelector('[role=dialog] h2').textContent";
	await expect.poll(() => app.page("controlPanelWindow", heading)).toBe("Einstellungen");

	await app.quit();
	// The same home folder carries the stored choice into the new process.
	app = await startApp({ desktop, home: app.home });
	// The new process has neither the captured menu nor the notice, so both are made again.
	await openMore();
	await expect.poll(readTexts).toEqual(german);
});
