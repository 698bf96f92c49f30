/*
 * Runs the application on a test desktop that calls itself GNOME and drives it with key presses
 * from xdotool. The test walks to the hotkey field with Tab, leaves it with Escape, comes back and
 * chooses a key, then looks for it both in the panel and in gsettings. Quitting has to empty the
 * list of custom keybindings again.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startApp } from "#testing/testApp.ts";
import { startDesktop, type TestDesktop, until } from "#testing/testDesktop.ts";

const KEYS = "org.gnome.settings-daemon.plugins.media-keys";
const FOLDER = "/org/gnome/settings-daemon/plugins/media-keys/custom-keybindings";

let desktop: TestDesktop;
beforeAll(async () => {
	desktop = await startDesktop();
	Object.assign(desktop.env, { XDG_CURRENT_DESKTOP: "GNOME", GSETTINGS_BACKEND: "keyfile" });
});
afterAll(() => desktop.end());

test("on GNOME a hotkey is chosen with the keyboard alone, and leaves the desktop with the application", async () => {
	// The keyfile backend keeps settings below XDG_CONFIG_HOME, with ~/.config as the default.
	// Pointed at that folder, the application writes where a `gsettings` without the variable
	// reads.
	const app = await startApp({ desktop, env: { XDG_CONFIG_HOME: `${desktop.env.HOME}/.config` } });
	const panel = <T>(expression: string) => app.page<T>("controlPanelWindow", expression);
	const shown = (selector: string) =>
		panel<string>(`document.querySelector(${JSON.stringify(selector)})?.textContent`);
	const gsettings = (schema: string, key: string) => desktop.run("gsettings", "get", schema, key);
	const binding = () => gsettings(`${KEYS}.custom-keybinding:${FOLDER}/orvasi/`, "binding");
	const press = async (keys: string) => {
		// The listener has to be there before the key is sent, or a quick release would be missed
		// and the wait below would not end.
		await panel(
			"isUp = false; addEventListener('keyup', () => (isUp = true), { capture: true, once: true })",
		);
		await desktop.run("xdotool", "key", keys);
		await until(() => panel("isUp")); // the page has heard it
	};

	await until(async () => (await binding()) === "'F8'");
	await until(() => shown(".titlebar"));
	await app.main(({ made }) => made.windowManager.sendToControlPanel("show-settings", "hotkeys"));
	await until(() => shown(".settings .hotkey:not([data-capturing])"));
	await until(() => panel("document.hasFocus()"), "the keyboard in the panel");
	// How many stops lie before the field is left open: Tab is pressed until it listens.
	await until(async () => {
		await press("Tab");
		return shown(".settings .hotkey[data-capturing]");
	});
	await press("Escape"); // out of habit
	await until(() => shown(".settings .hotkey:not([data-capturing])"), "the end of listening");
	await panel("document.querySelector('.settings .hotkey').focus()");
	await press("BackSpace"); // to clear the field: no program could correct a letter any more
	await press("ctrl+alt+k");
	await until(async () => (await binding()) === "'<Control><Alt>k'");
	await until(async () => (await shown(".settings .hotkey")).startsWith("Ctrl+Alt+K"));

	expect(await app.quit()).toBe(0);
	// An empty list of strings, as gsettings prints it.
	expect(await gsettings(KEYS, "custom-keybindings")).toBe("@as []");
});
