import { type TestDesktop, until } from "./testDesktop.ts";

/** An open keyring. Whoever spoke to it too early would have the session bus start a second one, which is locked. */
export async function startKeyring(desktop: TestDesktop): Promise<void> {
	const keyring = "gnome-keyring-daemon --foreground --unlock --components=secrets";
	desktop.start("sh", "-c", `printf test | exec ${keyring}`);
	const whetherOwned = ["--dest=org.freedesktop.DBus", "/", "org.freedesktop.DBus.NameHasOwner"];
	const name = "string:org.freedesktop.secrets";
	await until(async () => {
		const answer = await desktop.run("dbus-send", "--print-reply", ...whetherOwned, name);
		return answer.includes("true");
	}, "the keyring");
}
