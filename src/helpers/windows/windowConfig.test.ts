/*
 * Builds the window options for several desktops and compares the window types, the level at which
 * a floating window is raised, and the developer tools. A fake shell supplies the window, so no
 * real one opens.
 */
import { expect, test, vi } from "vitest";
import { fakeShell } from "#testing/fakeShell.ts";
import { createWindowConfig } from "./windowConfig.ts";

const wayland = (desktop: string) => ({ XDG_SESSION_TYPE: "wayland", XDG_CURRENT_DESKTOP: desktop });

// The Windows row carries Wayland variables on purpose: outside Linux they must change nothing.
test.each([
	["darwin", {}, "panel", "panel", "floating"],
	["win32", wayland("GNOME"), "normal", "normal", "pop-up-menu"],
	["linux", { XDG_CURRENT_DESKTOP: "GNOME" }, "toolbar", "toolbar", "screen-saver"],
	["linux", wayland("ubuntu:GNOME"), "normal", "toolbar", "floating"],
	["linux", wayland("KDE"), "normal", "normal", "screen-saver"],
	["linux", wayland("sway"), "toolbar", "toolbar", "screen-saver"],
])("what floats on %s %j", (platform, environment, overlayType, noticeType, level) => {
	const config = createWindowConfig(platform, environment);
	expect(config.MAIN_WINDOW_CONFIG.type).toBe(overlayType);
	expect(config.NOTIFICATION_WINDOW_CONFIG.type).toBe(noticeType);
	const window = fakeShell().windows.create(config.NOTIFICATION_WINDOW_CONFIG);
	const setAlwaysOnTop = vi.spyOn(window, "setAlwaysOnTop");
	config.setupAlwaysOnTop(window);
	// Only the first call and its first two arguments count, as macOS passes a third and may call
	// twice.
	expect(setAlwaysOnTop.mock.calls[0]?.slice(0, 2)).toEqual([true, level]);
});

// Just the exact text "true" switches them on; "1" doesn't.
test.each([
	[{ CORVALEN_DEVTOOLS: "true" }, true],
	[{ CORVALEN_DEVTOOLS: "1" }, false],
	[{ NODE_ENV: "development" }, true],
])("developer tools with %j: %s", (environment, devTools) => {
	const { CONTROL_PANEL_CONFIG, MAIN_WINDOW_CONFIG } = createWindowConfig("linux", environment);
	expect([CONTROL_PANEL_CONFIG.devTools, MAIN_WINDOW_CONFIG.devTools]).toEqual([devTools, devTools]);
});
