import { afterEach, expect, test, vi } from "vitest";
import { createKeychain } from "./keychain.ts";
import { SessionBus, sessionBusAddress } from "./sessionBus.ts";
import { startTestDesktop, type TestDesktop } from "./testDesktop.ts";

const ends: (() => Promise<void>)[] = [];
afterEach(async () => {
	for (const end of ends.splice(0).reverse()) await end();
	vi.unstubAllEnvs();
});

async function openKeychain(desktop: TestDesktop, { hasKeyring }: { hasKeyring: boolean }) {
	// The keyring's library finds the bus by itself.
	vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", desktop.env.DBUS_SESSION_BUS_ADDRESS);
	const bus = new SessionBus(sessionBusAddress(desktop.env), desktop.log);
	ends.push(desktop.close, async () => bus.close());
	await bus.connect();
	if (hasKeyring) {
		await new Promise<void>((resolve) => {
			bus.watchName("org.freedesktop.secrets", (isThere) => isThere && resolve());
		});
	}
	const keychain = createKeychain({ platform: "linux", bus, log: desktop.log });
	await keychain.prepare();
	return { keychain, bus };
}

test("secrets are kept, and a locked keyring is not taken for an empty one", async () => {
	const desktop = await startTestDesktop();
	await desktop.startBus();
	desktop.run("gnome-keyring-daemon", ["--foreground", "--unlock", "--components=secrets"], "test");
	const { keychain, bus } = await openKeychain(desktop, { hasKeyring: true });

	expect(keychain.get("Corvalen", "key")).toBeNull();
	keychain.set("Corvalen", "key", "gehéim");
	expect(keychain.get("Corvalen", "key")).toBe("gehéim");
	keychain.remove("Corvalen", "key");
	expect(keychain.get("Corvalen", "key")).toBeNull();

	await bus.call({
		destination: "org.freedesktop.secrets",
		path: "/org/freedesktop/secrets",
		interface: "org.freedesktop.Secret.Service",
		member: "Lock",
		signature: "ao",
		body: [["/org/freedesktop/secrets/collection/login"]],
	});
	await vi.waitFor(() => expect(() => keychain.get("Corvalen", "key")).toThrow("The keychain is locked"));
});

test("a keyring that was never set up, and a system without any, are unreadable and not empty", async () => {
	const desktop = await startTestDesktop();
	const { keychain } = await openKeychain(desktop, { hasKeyring: false });
	expect(() => keychain.get("Corvalen", "key")).toThrow("There is no session bus");

	await desktop.startBus();
	await vi.waitFor(() => expect(() => keychain.get("Corvalen", "key")).toThrow("not been set up"), 5000);
	expect(() => keychain.set("Corvalen", "key", "x")).toThrow("not been set up");
});
