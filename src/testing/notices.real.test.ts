/*
 * Checks where notices lead and where they stand, with the real windows on the desktop. The first
 * test clicks the notice of a new version until the guide opens in the control panel, and then
 * closes that guide. The second shows a toast in each of two windows and compares their places on
 * the screen.
 */
import { beforeAll, test } from "vitest";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
});

test("the notice of a new version leads to the guide in the control panel", async () => {
	const title = "document.querySelector('[role=dialog] h2')?.textContent";
	const button = "document.querySelector('.btn').getBoundingClientRect()";
	const press = async () => {
		// It goes after some seconds, which a busy computer may need to draw it: then another one comes.
		const bounds = await app.main(async ({ made: { windowManager } }) => {
			if (!windowManager.updateNotificationWindow)
				await windowManager.showUpdateNotification({ version: "9.9.9" });
			const notice = windowManager.updateNotificationWindow;
			return notice?.isVisible && notice.bounds;
		});
		if (!bounds) return;
		// There is a place to click only once nothing moves and the page is as wide as its window.
		// Until then the answer is false, and the next round tries again.
		const isAtRest = `document.getAnimations().length === 0 && innerWidth === ${bounds.width}`;
		const place = await app.page<{ x: number; y: number } | false>(
			"updateNotificationWindow",
			`${isAtRest} && (({ x, y }) => ({ x: x + 10, y: y + 10 }))(${button})`,
		);
		if (!place) return;
		// The window's place plus the button's: a window at 1000 and a button at 20, with ten
		// pixels inwards, give 1030.
		const point = [bounds.x + place.x, bounds.y + place.y].map((at) => String(Math.round(at)));
		await app.desktop.run("xdotool", "mousemove", ...point, "click", "1"); // unheard before people can have read it
	};
	await until(async () => {
		await press().catch(() => {}); // it has just gone
		return (await app.page("controlPanelWindow", title)) === "Update Corvalen";
	}, "the guide");
	await until(() => app.main(({ made }) => made.windowManager.updateNotificationWindow === null), "its end");
	await app.page("controlPanelWindow", "document.querySelector('[role=dialog] footer .btn').click()");
});

test("the icon's notices cover none of the control panel's", async () => {
	// The toasts are in different windows, so each adds its window's screenY to make them
	// comparable. Without a toast there is no box, and the wait goes on.
	const place = (window: "mainWindow" | "controlPanelWindow") =>
		app.page<{ top: number; bottom: number } | null>(
			window,
			`(() => {
				const box = document.querySelector(".toast")?.getBoundingClientRect();
				return box && { top: screenY + box.top, bottom: screenY + box.bottom };
			})()`,
		);
	await app.main(async ({ made }) => {
		await made.windowManager.createControlPanelWindow();
		made.broadcasting.broadcastToWindows("corrections-learned", ["saffron"]);
		const params = { action: "Summary", note: "Plan" };
		made.windowManager.sendToControlPanel("app-notification", {
			kind: "brewComplete",
			noteId: null,
			folderId: null,
			params,
		});
	});
	await until(async () => {
		const [icon, panel] = [await place("mainWindow"), await place("controlPanelWindow")];
		// Screen coordinates grow downwards, so the panel's toast must end before the icon's
		// begins.
		return icon && panel && panel.bottom <= icon.top;
	}, "both notices, one above the other");
});
