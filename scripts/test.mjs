// npm test: everything a fresh clone needs, then all checks and tests; ends with the sum of both test runs.
import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import {
	ensureBrowser,
	ensureBuild,
	ensureDebianPackages,
	ensureNode,
	ensurePackages,
	root,
	say,
} from "./setup.mjs";

const PROGRAMS = {
	Xvfb: "xvfb",
	openbox: "openbox",
	xdotool: "xdotool",
	xprop: "x11-utils",
	xset: "x11-xserver-utils",
	ffmpeg: "ffmpeg",
	flite: "flite",
	pocketsphinx_continuous: "pocketsphinx",
	"/usr/share/pocketsphinx/model/en-us": "pocketsphinx-en-us",
	dunst: "dunst",
	"gnome-keyring-daemon": "gnome-keyring",
	"dbus-launch": "dbus-x11",
	pulseaudio: "pulseaudio",
	pactl: "pulseaudio-utils",
	picom: "picom",
	wmctrl: "wmctrl",
	xclip: "xclip",
	xterm: "xterm",
	"xfce4-panel": "xfce4-panel",
	gsettings: "libglib2.0-bin",
	"/usr/share/glib-2.0/schemas/org.gnome.settings-daemon.plugins.media-keys.gschema.xml":
		"gnome-settings-daemon-common",
	gcc: "gcc",
	"/usr/include/X11/extensions/XTest.h": "libxtst-dev",
	"/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf": "fonts-noto-color-emoji",
	"/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc": "fonts-noto-cjk",
	import: "imagemagick",
};

ensureNode();
if (process.platform === "linux") ensureDebianPackages(PROGRAMS, "The tests use real programs.");
ensurePackages();
ensureBrowser();

const reports = mkdtempSync(join(tmpdir(), "corvalen-test-"));
const failed = [];
const step = (name, command, args) => {
	say(`\n— ${name}`);
	const result = spawnSync(command, args, { cwd: root, stdio: "inherit" });
	if (result.status !== 0) failed.push(name);
};
const tests = (project) =>
	step(`${project} tests`, "npx", [
		"vitest",
		"run",
		"--project",
		project,
		"--reporter=default",
		"--reporter=json",
		`--outputFile.json=${join(reports, `${project}.json`)}`,
	]);

step("format", "npx", ["biome", "check"]);
step("lint", "npm", ["run", "--silent", "lint"]);
step("types", "npm", ["run", "--silent", "types"]);
step("unused code", "npx", ["knip"]);
tests("fast");
ensureBuild();
tests("real");

const sum = { passed: 0, failed: 0 };
for (const project of ["fast", "real"]) {
	try {
		const report = JSON.parse(readFileSync(join(reports, `${project}.json`), "utf8"));
		sum.passed += report.numPassedTests;
		sum.failed += report.numFailedTests;
	} catch (error) {
		failed.push(`${project} tests (no report: ${error.message})`);
	}
}
if (failed.length > 0) say(`\nFailed: ${failed.join(", ")}`);
say(`\n${sum.passed} passed, ${sum.failed} failed`);
process.exit(failed.length > 0 || sum.failed > 0 ? 1 : 0);
