// What commands need that work on a desktop of their own: virtual screen, sound, voice, and our tools from src/testing.
import { join } from "node:path";
import { ensureDebianPackages } from "./setup/debian.mjs";
import { prepare, root } from "./setup.mjs";

/** Program or file → Debian package: the desktop that tests, pictures and trial runs happen on. */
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
	wish: "tk",
	dunst: "dunst",
	"gnome-keyring-daemon": "gnome-keyring",
	"dbus-launch": "dbus-x11",
	pulseaudio: "pulseaudio",
	pactl: "pulseaudio-utils",
	"speech-dispatcher": "speech-dispatcher",
	"/usr/lib/speech-dispatcher-modules/sd_espeak-ng": "speech-dispatcher-espeak-ng",
	picom: "picom",
	i3lock: "i3lock",
	wmctrl: "wmctrl",
	xclip: "xclip",
	xterm: "xterm",
	"xfce4-panel": "xfce4-panel",
	gsettings: "libglib2.0-bin",
	"/usr/libexec/at-spi-bus-launcher": "at-spi2-core",
	"/usr/share/glib-2.0/schemas/org.gnome.settings-daemon.plugins.media-keys.gschema.xml":
		"gnome-settings-daemon-common",
	gcc: "gcc",
	openssl: "openssl",
	"/usr/include/X11/extensions/XTest.h": "libxtst-dev",
	"/usr/include/pulse/pulseaudio.h": "libpulse-dev",
	"/usr/include/speex/speex_echo.h": "libspeexdsp-dev",
	"/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf": "fonts-noto-color-emoji",
	"/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc": "fonts-noto-cjk",
	import: "imagemagick",
};

export async function ensureTestPrograms(reason) {
	if (process.platform === "linux") await ensureDebianPackages(PROGRAMS, reason);
}

/** Brings everything up to date and loads a module of src/testing. */
export async function loadTool(file, reason) {
	await Promise.all([ensureTestPrograms(reason), prepare()]);
	process.chdir(root);
	// An exit takes the virtual desktop with it, a signal alone would not.
	process.once("SIGINT", () => process.exit(130));
	process.once("SIGTERM", () => process.exit(143));
	const { runnerImport } = await import("vite");
	const options = { configFile: false, logLevel: "error" };
	return (await runnerImport(join(root, "src", "testing", file), options)).module;
}
