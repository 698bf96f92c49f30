import { expect, test } from "vitest";
import { createTranslator } from "#locales/createTranslator.ts";
import { chooseLinuxPasteTarget } from "./linuxPasteTarget.ts";
import { describePasteFailure, describePasteTools, orderPasteTools } from "./linuxPasteTools.ts";
import { getLinuxSessionInfo } from "./linuxSession.ts";

const { t } = createTranslator({ returnEmptyString: false });
const X11 = { XDG_SESSION_TYPE: "x11", DISPLAY: ":0", XDG_CURRENT_DESKTOP: "GNOME" };
const GNOME = { XDG_SESSION_TYPE: "Wayland", DISPLAY: ":0", XDG_CURRENT_DESKTOP: "ubuntu:GNOME" };
const GNOME_PURE = { ...GNOME, DISPLAY: "" };
const SWAY = { WAYLAND_DISPLAY: "wayland-1", SWAYSOCK: "/run/sway" };
const OTHER = { WAYLAND_DISPLAY: "wayland-1", XDG_CURRENT_DESKTOP: "Enlightenment" };

test.each([
	[["firefox", "firefox-bin"], X11, "ctrl+v", false],
	[["Gnome-terminal-server"], X11, "ctrl+shift+v", false],
	[["org.wezfurlong.wezterm"], X11, "ctrl+shift+v", false],
	[["Xfce4-terminal", "lxterminal"], X11, "ctrl+shift+v", false],
	[["st-256color"], X11, "ctrl+shift+v", false],
	[["steam", "jetbrains-studio"], X11, "ctrl+v", false],
	[["kgx", "org.gnome.Console"], X11, "ctrl+shift+v", false],
	[["UXTerm"], X11, "shift+Insert", false],
	[["URxvt"], X11, "shift+Insert", false],
	[["konsole"], X11, "shift+Insert", true],
	[["Emacs"], X11, "shift+Insert", false],
	[["Gvim"], X11, "shift+Insert", false],
	[["konsole"], GNOME, "shift+Insert", false],
	[[], X11, "ctrl+v", false],
	[[], SWAY, "shift+Insert", false],
])("%j pastes with the right keys", (signals, env, pasteKeys, skipsFastPaste) => {
	const target = chooseLinuxPasteTarget({ signals, windowId: 7 }, getLinuxSessionInfo(env));
	expect(target).toMatchObject({ pasteKeys, skipsFastPaste });
});

const ALL = { xdotool: true, wtype: true, ydotool: true };
const NONE = { xdotool: false, wtype: false, ydotool: false };

test.each([
	["X11", X11, ["xdotool", "ydotool"]],
	["GNOME", GNOME, ["ydotool", "xdotool"]],
	["GNOME without XWayland", GNOME_PURE, ["ydotool"]],
	["sway", SWAY, ["wtype", "ydotool"]],
])("tools that can press keys on %s, the best first", (_case, env, expected) => {
	expect(orderPasteTools(getLinuxSessionInfo(env), ALL)).toEqual(expected);
});

const bare = { usable: NONE, hasNativeBinary: false, hasUinput: false };
const xdotool = { ...NONE, xdotool: true };
test.each([
	["nothing on X11", X11, {}, { available: false, method: null, recommendedInstall: "xdotool" }],
	["nothing on sway", SWAY, {}, { available: false, recommendedInstall: "wtype" }],
	["wtype on sway", SWAY, { usable: { ...NONE, wtype: true } }, { method: "wtype", tools: ["wtype"] }],
	["our program on X11", X11, { hasNativeBinary: true }, { available: true, method: "xtest" }],
	[
		"our program for X11 windows alone",
		GNOME,
		{ hasNativeBinary: true },
		{ available: true, method: "xtest", recommendedInstall: "usermod -aG input $USER" },
	],
	["a virtual keyboard", GNOME, { hasNativeBinary: true, hasUinput: true }, { method: "uinput" }],
	["tools on GNOME", GNOME, { usable: ALL }, { method: "xdotool", tools: ["xdotool", "ydotool"] }],
	["no way for our program", GNOME_PURE, { hasNativeBinary: true }, { available: false }],
])("%s", (_case, env, change, expected) => {
	const session = getLinuxSessionInfo(env);
	expect(describePasteTools({ ...bare, session, ...change })).toMatchObject(expected);
});

test.each([
	["X11", X11, NONE, "failed on X11. Please install xdotool"],
	[
		"GNOME without XWayland",
		GNOME_PURE,
		xdotool,
		"requires xdotool (with XWayland) or ydotool (with ydotoold",
	],
	["GNOME without tools", GNOME, NONE, "requires xdotool (recommended) or ydotool"],
	["GNOME with a tool", GNOME, xdotool, "Clipboard copied, but paste simulation failed. Please paste"],
	["sway without tools", SWAY, NONE, "requires wtype (recommended for your compositor)"],
	["another compositor", OTHER, ALL, "failed on Wayland"],
])("a failure on %s says what would help", (_case, env, usable, expected) => {
	const session = getLinuxSessionInfo(env);
	expect(describePasteFailure(session, { usable, hasYdotool: false }, [], t)).toContain(expected);
});

test("a failure names the stopped daemon and what was tried", () => {
	const attempts = ["xdotool", "xdotool type"].map((tool) => ({ tool, args: [], error: "no" }));
	const tools = { usable: NONE, hasYdotool: true };
	expect(describePasteFailure(getLinuxSessionInfo(X11), tools, attempts, t).split("\n\n").slice(1)).toEqual([
		"Note: ydotool is installed but the ydotoold daemon is not running. Start it with: systemctl --user enable --now ydotoold",
		"Attempted tools: xdotool (no), xdotool type (no)",
	]);
});
