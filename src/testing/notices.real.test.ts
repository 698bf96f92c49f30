import { beforeAll, expect, test } from "vitest";
import { sharedApp, type TestApp } from "./testApp.ts";
import { until } from "./testDesktop.ts";

let app: TestApp;
beforeAll(async () => {
	app = await sharedApp();
});

test("the notice of a new version leads to the guide in the control panel", async () => {
	await app.main(({ made }) => made.windowManager.showUpdateNotification({ version: "9.9.9" }));
	const bounds = await until(() =>
		app.main(({ made }) => {
			const notice = made.windowManager.updateNotificationWindow;
			return notice?.isVisible && notice.bounds;
		}),
	);
	await until(() => app.page("updateNotificationWindow", "document.getAnimations().length === 0"));
	const { x, y } = await app.page<{ x: number; y: number }>(
		"updateNotificationWindow",
		"(({ x, y }) => ({ x: x + 10, y: y + 10 }))(document.querySelector('.btn').getBoundingClientRect())",
	);
	const point = [bounds.x + x, bounds.y + y].map((at) => String(Math.round(at)));
	await app.desktop.run("xdotool", "mousemove", ...point, "click", "1");
	const title = "document.querySelector('[role=dialog] h2')?.textContent";
	expect(await until(() => app.page("controlPanelWindow", title))).toBe("Update Corvalen");
	await until(() => app.main(({ made }) => made.windowManager.updateNotificationWindow === null), "its end");
	await app.page("controlPanelWindow", "document.querySelector('[role=dialog] footer .btn').click()");
});
