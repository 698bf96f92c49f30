/*
 * Maps what the desktop tests run or read to the Debian package that brings it, and hands the
 * whole table to the installer of packages. A key is either the name of a command or, where a
 * package brings data or a header, the full path of a file.
 */
import { ensureDebianPackages } from "./setup.mjs";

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

export function ensureTestPrograms(reason) {
	// Debian packages mean nothing on other systems, so there the call does nothing and answers
	// undefined.
	if (process.platform === "linux") ensureDebianPackages(PROGRAMS, reason);
}
