/*
 * Starts a D-Bus service while `watchName` is still waiting for its first answer, and checks that
 * the last thing told is that the service is there.
 */
import { execFileSync } from "node:child_process";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, type TestDesktop } from "#testing/testDesktop.ts";
import { SessionBus } from "./sessionBus.ts";

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop({ hasCompositor: false });
});
afterAll(() => desktop.end());

test("a service that comes while somebody asks for it is there", async () => {
	const { env } = desktop;
	const bus = new SessionBus(env.DBUS_SESSION_BUS_ADDRESS ?? null, silentLog);
	await bus.connect();
	const told: boolean[] = [];
	bus.watchName("org.xfce.Xfconf", (isThere) => told.push(isThere));
	// `execFileSync` blocks the event loop, so the question must be sent before it; the answer can
	// be read only afterwards, together with the signal.
	for (let turn = 0; turn < 20; turn++) await Promise.resolve(); // the question leaves
	const start = "org.freedesktop.DBus.StartServiceByName string:org.xfce.Xfconf uint32:0";
	const call = `--print-reply --dest=org.freedesktop.DBus /org/freedesktop/DBus ${start}`;
	execFileSync("dbus-send", call.split(" "), { env });
	await vi.waitFor(() => expect(told).toContain(true));
	// The signal alone satisfies the wait above. An outdated "no" would arrive after it and become
	// the last entry.
	await pause(100); // the answer is here, too
	expect(told.at(-1)).toBe(true);
	bus.close();
});
