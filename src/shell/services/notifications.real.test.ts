import { execFileSync } from "node:child_process";
import { expect, test, vi } from "vitest";
import { startDesktop } from "#testing/testDesktop.ts";
import { createNotifications } from "./notifications.ts";
import { SessionBus, sessionBusAddress } from "./sessionBus.ts";

const SILENT = { trace() {}, debug() {}, info() {}, warn() {}, error() {} };

test("a notification is shown as it was written and its click comes back", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	const bus = new SessionBus(sessionBusAddress(desktop.env), SILENT);
	await bus.connect();
	const notifications = createNotifications({
		platform: "linux",
		bus,
		appName: "Corvalen",
		desktopEntry: () => "corvalen.desktop",
	});
	desktop.start("dunst");
	await vi.waitFor(async () => expect(await notifications.isSupported()).toBe(true));

	const clicked: string[] = [];
	const show = (title: string) =>
		notifications.show({ title, body: "Fish & <b>chips</b>", onClick: () => clicked.push(title) });
	const dunst = (...args: string[]) => execFileSync("dunstctl", args, { env: desktop.env, encoding: "utf8" });
	const first = await show("First");
	await show("Second");
	await vi.waitFor(() => expect(dunst("count", "displayed")).toBe("2\n"));
	first.close();
	await vi.waitFor(() => expect(dunst("count", "displayed")).toBe("1\n"));
	dunst("action", "0");
	await vi.waitFor(() => expect(clicked).toEqual(["Second"]));
	expect(dunst("history")).toContain("Fish &amp; &lt;b&gt;chips&lt;/b&gt;");

	bus.close();
	await desktop.end();
	expect(await notifications.isSupported()).toBe(false);
});
