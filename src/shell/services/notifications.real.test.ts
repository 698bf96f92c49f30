/*
 * Sends two notifications to a real dunst and follows them through display, closing, a click and
 * the end of the bus. The steps build on each other: "First" has to be gone before the click, so
 * that only "Second" can receive it.
 */
import { expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop } from "#testing/testDesktop.ts";
import { createNotifications } from "./notifications.ts";
import { SessionBus, sessionBusAddress } from "./sessionBus.ts";

test("a notification is shown as it was written and its click comes back", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	const bus = new SessionBus(sessionBusAddress(desktop.env), silentLog);
	await bus.connect();
	const notifications = createNotifications({
		platform: "linux",
		bus,
		appName: "Corvalen",
		desktopEntry: () => "corvalen.desktop",
	});
	desktop.start("dunst");
	// Until dunst has taken its name on the bus the answer is false, hence the retries.
	await vi.waitFor(async () => expect(await notifications.isSupported()).toBe(true));

	const clicked: string[] = [];
	const show = (title: string) =>
		notifications.show({ title, body: "Fish & <b>chips</b>", onClick: () => clicked.push(title) });
	const dunst = (...args: string[]) => desktop.run("dunstctl", ...args);
	const first = await show("First");
	await show("Second");
	await vi.waitFor(async () => expect(await dunst("count", "displayed")).toBe("2"));
	first.close();
	await vi.waitFor(async () => expect(await dunst("count", "displayed")).toBe("1"));
	await dunst("action", "0");
	await vi.waitFor(() => expect(clicked).toEqual(["Second"]));
	// The history holds the text as it was sent, so the body must appear there escaped.
	expect(await dunst("history")).toContain("Fish &amp; &lt;b&gt;chips&lt;/b&gt;");

	bus.close();
	await desktop.end();
	// With the bus closed the question fails, which has to read as "not supported" and not as an
	// error.
	expect(await notifications.isSupported()).toBe(false);
});
