/*
 * Runs the Linux keychain against a real keyring daemon and session bus on a test desktop. The
 * first test takes one keyring through unopened, open, locked and unlocked again by typing into
 * its password prompt; the second begins without a bus and then starts one. Desktop and bus are
 * put into `ends` as they are made, and the hook after each test tears them down.
 */
import { afterEach, expect, test, vi } from "vitest";
import { silentLog } from "#testing/silentLog.ts";
import { startDesktop, until } from "#testing/testDesktop.ts";
import { createKeychain } from "./keychain.ts";
import { SessionBus } from "./sessionBus.ts";

const ends: (() => unknown)[] = [];
afterEach(async () => {
	// `splice(0)` empties the shared list as it hands over its content, so nothing is ended twice.
	// In reverse order the bus is closed before the desktop that it belongs to.
	for (const end of ends.splice(0).reverse()) await end();
	vi.unstubAllEnvs();
});

async function startBus(address: string) {
	vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", address); // the keyring's library finds the bus by itself
	const bus = new SessionBus(address, silentLog);
	// Registered before connecting, so that the bus is closed even if `connect` rejects.
	ends.push(() => bus.close());
	await bus.connect();
	return bus;
}

test("secrets are kept, and a locked keyring is not taken for an empty one", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	ends.push(desktop.end);
	const bus = await startBus(desktop.env.DBUS_SESSION_BUS_ADDRESS ?? "");
	const daemon = "gnome-keyring-daemon --foreground --unlock --components=secrets";
	desktop.start("sh", "-c", `printf test | exec ${daemon}`);
	// Reports that the name is absent are passed over; waiting for its owner lets `prepare` find a
	// running service.
	await new Promise<void>((resolve) => {
		bus.watchName("org.freedesktop.secrets", (isThere) => isThere && resolve());
	});
	const keychain = createKeychain({ platform: "linux", bus, log: silentLog });
	expect(() => keychain.get("Corvalen", "key")).toThrow("not been opened yet");
	await keychain.prepare();

	expect(keychain.get("Corvalen", "key")).toBeNull();
	keychain.set("Corvalen", "key", "gehéim");
	expect(keychain.get("Corvalen", "key")).toBe("gehéim");
	keychain.remove("Corvalen", "key");
	expect(keychain.get("Corvalen", "key")).toBeNull();

	// This lock goes past the keychain object, which learns of it only through a signal and a new
	// look at the `Locked` property. Hence the retries below.
	await bus.call({
		destination: "org.freedesktop.secrets",
		path: "/org/freedesktop/secrets",
		interface: "org.freedesktop.Secret.Service",
		member: "Lock",
		signature: "ao",
		body: [["/org/freedesktop/secrets/collection/login"]],
	});
	await vi.waitFor(() => expect(() => keychain.get("Corvalen", "key")).toThrow("The keychain is locked"));

	// The next start doesn't wait for the password, and goes on with it once it has been typed.
	await desktop.run("dbus-update-activation-environment", `DISPLAY=${desktop.env.DISPLAY}`);
	const next = createKeychain({ platform: "linux", bus, log: silentLog });
	await next.prepare();
	// `prepare` has returned although the prompt is still unanswered, and `get` throws instead of
	// blocking.
	expect(() => next.get("Corvalen", "key")).toThrow("The keychain is locked");
	const title = () => desktop.run("xdotool", "getactivewindow", "getwindowname");
	await until(async () => (await title()).startsWith("Unlock"), "password prompt");
	await desktop.run("xdotool", "type", "test");
	await desktop.run("xdotool", "key", "Return");
	// The entry was removed above, so null is what an open keyring answers; a locked one throws.
	await until(() => next.get("Corvalen", "key") === null, "unlocked keyring");
});

test("a missing keyring and one that was never set up are unreadable and not empty", async () => {
	const desktop = await startDesktop({ hasCompositor: false });
	ends.push(desktop.end);
	const address = `unix:path=${desktop.env.HOME}/later`;
	const keychain = createKeychain({ platform: "linux", bus: await startBus(address), log: silentLog });
	await keychain.prepare();
	expect(() => keychain.get("Corvalen", "key")).toThrow("There is no session bus");

	desktop.start("dbus-daemon", "--session", "--nofork", `--address=${address}`);
	// Nobody calls `prepare` again: the look that follows the bus's connection has to replace the
	// earlier obstacle.
	await vi.waitFor(() => expect(() => keychain.get("Corvalen", "key")).toThrow("not been set up"));
	expect(() => keychain.set("Corvalen", "key", "x")).toThrow("not been set up");
});
