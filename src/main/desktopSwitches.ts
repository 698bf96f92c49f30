import { spawn } from "node:child_process";
import type { ShellApp } from "#types/shell.ts";
import type { ReleaseChannel } from "#utils/app/releaseChannel.ts";

const X11_SWITCH = "--ozone-platform=x11";
const WINDOWS_APP_ID = "com.orvasi.corvalen";

/** On these desktops global hotkeys and windows above all others need X11, which Wayland offers beside itself. */
export function needsX11(argv: readonly string[], env: NodeJS.ProcessEnv): boolean {
	if (env.XDG_SESSION_TYPE !== "wayland" || argv.includes(X11_SWITCH)) return false;
	return /kde|gnome|ubuntu|unity|cosmic/.test((env.XDG_CURRENT_DESKTOP ?? "").toLowerCase());
}

/** Leaves the start to a copy of this process that uses X11. */
export function relaunchOnX11(): void {
	if (process.platform !== "linux" || !needsX11(process.argv, process.env)) return;
	const args = [...process.execArgv, ...process.argv.slice(1), X11_SWITCH];
	spawn(process.execPath, args, { detached: true, stdio: "inherit" }).unref();
	process.exit(0);
}

/** What desktop and browser must know before there is a window. */
export function setDesktopSwitches(app: ShellApp, channel: ReleaseChannel): void {
	if (app.platform === "win32") {
		app.setUserModelId(channel === "production" ? WINDOWS_APP_ID : `${WINDOWS_APP_ID}.${channel}`);
	}
	if (app.platform !== "linux") return;
	app.appendSwitch("gtk-version", "3");
	app.appendSwitch("disable-gpu-compositing");
	// Windows are placed and dressed through X; the browser would choose Wayland by itself.
	if (process.env.DISPLAY) app.appendSwitch("ozone-platform", "x11");
	app.setDesktopEntry("corvalen.desktop");
}
