// Programs and headers that the system's packages bring.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { alone, cache, findProgram, run, stop, timed } from "./tools.mjs";

const BROWSERS = [
	"chromium",
	"chromium-browser",
	"google-chrome-stable",
	"google-chrome",
	"microsoft-edge-stable",
	"brave-browser",
];
/**
 * A path in CORVALEN_BROWSER counts without a look at the disk; ensureWindow() has already stopped
 * if nothing is there.
 */
const hasBrowser = () => Boolean(process.env.CORVALEN_BROWSER) || findProgram(...BROWSERS) !== null;
export const hasScreen = () => Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** Program or file → Debian package. */
export const COMPILER = { python3: "python3", make: "make", "g++": "g++", cmake: "cmake" };
/**
 * A function, since the answer changes while the program runs: once ensureScreen() has set
 * DISPLAY, Xvfb and openbox are no longer wanted.
 */
export const forWindow = () => ({
	...(!hasBrowser() && { chromium: "chromium" }),
	...(!hasScreen() && { Xvfb: "xvfb", openbox: "openbox" }),
});
export const ENGINE = { make: "make", "g++": "g++", cmake: "cmake" };
export const LANGUAGE_ENGINE = { ...ENGINE, git: "git" };
export const HELPERS = {
	"g++": "g++",
	"/usr/include/X11/extensions/XTest.h": "libxtst-dev",
	"/usr/include/pulse/pulseaudio.h": "libpulse-dev",
	"/usr/include/speex/speex_echo.h": "libspeexdsp-dev",
};
export const FFMPEG = { ffmpeg: "ffmpeg" };

/**
 * Names with a leading slash are files, such as headers, and must exist at that very place; others
 * are looked up as programs.
 */
const isThere = (name) => (name.startsWith("/") ? existsSync(name) : findProgram(name) !== null);
export function missingPackages(wanted) {
	const missing = Object.entries(wanted).filter(([name]) => !isThere(name));
	return [...new Set(missing.map(([, pack]) => pack))];
}

const hasApt = () => findProgram("apt-get") !== null;
const isRoot = () => process.getuid?.() === 0;
export const canInstall = () => hasApt() && isRoot();
/**
 * Both shown to people and run by sh as it stands, so package names must need no quoting.
 */
const aptLine = (packages) => `apt-get install -y --no-install-recommends ${packages.join(" ")}`;
/** For people, who get all of them with one command. */
export const cureFor = (packages) =>
	hasApt()
		? `${isRoot() ? "" : "sudo "}${aptLine(packages)}`
		: `Install ${packages.join(", ")} with your system's packages; README.md names them.`;

/**
 * The promise is kept rather than a flag, so that installations in the same process share one
 * update of apt's lists, even while it is still running.
 */
let updated;
export async function installPackages(wanted) {
	const environment = { env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" } };
	const isDone = () => missingPackages(wanted).length === 0;
	await alone(join(cache, "apt.lock"), isDone, () => {
		// Looked up here and not before the lock, so that apt is given only what is missing by
		// now.
		const missing = missingPackages(wanted);
		return timed(`Installed ${missing.join(", ")}`, async () => {
			updated ??= run("apt-get", ["update", "-qq"], environment);
			await updated;
			await run("sh", ["-c", aptLine(missing)], environment);
		});
	});
}

/** What the command can't go on without. */
export async function ensureDebianPackages(wanted, reason) {
	if (missingPackages(wanted).length === 0) return;
	if (!canInstall()) {
		// Wider than what was asked for, so that one command cures it all: if xclip is wanted and
		// cmake and ffmpeg are missing too, all three are named.
		const everything = { ...wanted, ...COMPILER, ...forWindow(), ...HELPERS, ...FFMPEG };
		const missing = missingPackages(everything);
		stop(`${reason} Missing: ${missing.join(", ")}.`, cureFor(missing));
	}
	await installPackages(wanted).catch((error) => {
		// Looked up again after the failure, so that the advice leaves out whatever did get
		// installed.
		stop(`${reason} It could not be installed:\n${error.message}`, cureFor(missingPackages(wanted)));
	});
}
