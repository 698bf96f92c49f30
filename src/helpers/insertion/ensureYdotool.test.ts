import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import type { MessageBoxOptions } from "#types/shell.ts";
import { ensureYdotool, getYdotoolStatus } from "./ensureYdotool.ts";

const SERVICE = "usr/lib/systemd/user/ydotoold.service";
const DEVICE = "dev/uinput";
const RULE = "etc/udev/rules.d/70-uinput.rules";
/** The daemon runs once it was started by the name that this system knows. */
const systemctl = (service: string) =>
	`case "$*" in "--user start ${service}") : > $HOME/up;; *"is-active ${service}") [ -e $HOME/up ] && echo active;; esac`;

/** A system with these programs and files, and nothing else. */
function installSystem(programs: Record<string, string>, files: Record<string, string> = {}) {
	const root = temporaryFolder();
	const write = (path: string, text: string, mode = 0o644) => {
		mkdirSync(dirname(join(root, path)), { recursive: true });
		writeFileSync(join(root, path), text, { mode });
	};
	for (const [name, body] of Object.entries(programs)) write(`tools/${name}`, `#!/bin/sh\n${body}\n`, 0o755);
	for (const [path, text] of Object.entries(files)) write(path, text);
	const env = { PATH: join(root, "tools"), HOME: root, WAYLAND_DISPLAY: "wayland-0" };
	return { root, env, platform: "linux" };
}
const INSTALLED = { ydotool: "", ydotoold: "", groups: "echo me input" };

test("what is there is found", async () => {
	const files = {
		[SERVICE]: "",
		[DEVICE]: "",
		[RULE]: 'KERNEL=="uinput"',
		"etc/os-release": 'A=b\nID="nixos"\n',
	};
	const system = installSystem({ ...INSTALLED, pgrep: "echo 7", xsel: "" }, files);
	const everything = {
		isLinux: true,
		isWayland: true,
		hasYdotool: true,
		hasYdotoold: true,
		daemonRunning: true,
		hasService: true,
		hasUinput: true,
		hasUdevRule: true,
		hasGroup: true,
		isNixOS: true,
		allGood: true,
		isKde: true,
		hasXclip: false,
		hasXsel: true,
	};
	const env = { ...system.env, XDG_CURRENT_DESKTOP: "KDE" };
	expect(await getYdotoolStatus({ ...system, env })).toEqual(everything);
	const nothing = Object.fromEntries(Object.keys(everything).map((name) => [name, false]));
	expect(await getYdotoolStatus({ ...system, env, platform: "darwin" })).toEqual(nothing);
	expect(await getYdotoolStatus(installSystem({}))).toEqual({ ...nothing, isLinux: true, isWayland: true });
});

const pasting = (available: boolean) => ({ checkPasteTools: async () => ({ available }) });
const NO_UINPUT = "- /dev/uinput is not accessible.";
test.each<[string, Record<string, string>, Record<string, string>, string[]]>([
	["everything is there", { ...INSTALLED, pgrep: "echo 7" }, { [DEVICE]: "" }, []],
	["only the daemon was missing", { ...INSTALLED, systemctl: systemctl("ydotoold") }, { [SERVICE]: "" }, []],
	["it has another name", { ...INSTALLED, systemctl: systemctl("ydotool") }, { [SERVICE]: "" }, []],
	[
		"the daemon doesn't start",
		INSTALLED,
		{ [SERVICE]: "", [DEVICE]: "" },
		["- ydotoold service exists but is not running."],
	],
	[
		"nothing is installed",
		{},
		{},
		[
			"- ydotool is not installed.",
			"- ydotoold (daemon) is not installed.",
			NO_UINPUT,
			"- Your user is not in the 'input' group.",
		],
	],
	["nobody starts the daemon", INSTALLED, {}, [NO_UINPUT, "- No systemd service found for ydotoold."]],
])("under Wayland, where %s", async (_case, programs, files, expected) => {
	const shown: MessageBoxOptions[] = [];
	const dialogs = { message: async (box: MessageBoxOptions) => shown.push(box) };
	const system = installSystem(programs, files);
	await ensureYdotool(dialogs, pasting(false), {
		...system,
		env: { PATH: system.env.PATH, HOME: system.root },
	}); // not under X11
	expect(shown).toEqual([]);
	await ensureYdotool(dialogs, pasting(false), system);
	const issues = shown.flatMap(({ detail }) => detail?.split("\n\n").filter((part) => part.startsWith("- ")));
	expect(issues).toEqual(expected.map((issue) => expect.stringContaining(issue)));
	expect(shown).toHaveLength(expected.length > 0 ? 1 : 0);
});

test("whoever can paste by another way isn't bothered", async () => {
	const message = vi.fn<() => Promise<number>>(async () => 0);
	await ensureYdotool({ message }, pasting(true), installSystem({}));
	expect(message).not.toHaveBeenCalled();
});

test("commands stand in the notice as they have to be typed", async () => {
	let detail = "";
	const message = async (box: MessageBoxOptions) => ((detail = box.detail ?? ""), 0);
	await ensureYdotool({ message }, pasting(false), installSystem({}));
	expect(detail).toContain(
		`\n  echo 'KERNEL=="uinput", GROUP="input", MODE="0660", TAG+="uaccess"' | sudo tee /etc/udev/rules.d/70-uinput.rules\n`,
	);
});
