/*
 * Holds what people have to type or do so that pasting works on Wayland, and runs none of it:
 * everything here is text. One function puts together install commands for a single tool, system
 * by system, and a table holds longer guides under the name of the thing that is lacking. Titles
 * and descriptions are translation keys, while commands and their labels are literal. The order of
 * steps within a guide matters, since later commands rely on what earlier ones created. Guides
 * also build on each other: "service" writes and enables the unit, and "daemon" starts it.
 */
import type { ParseKeys } from "i18next";

// ---- tools that press keys

const INSTALL = {
	debianUbuntuMint: "sudo apt install",
	debianUbuntu: "sudo apt install",
	fedoraRhel: "sudo dnf install",
	archLinux: "sudo pacman -S",
} as const;
/** How to install a tool, system by system: first the one whose users need it most. */
export function pasteToolCommands(tool: string) {
	// The two Debian names lead to the same command and differ only as keys: wtype is listed
	// without Mint, and with Fedora first. `as const` keeps the names literal, so that they can
	// index INSTALL below; as plain strings they would not compile.
	const systems =
		tool === "wtype"
			? (["fedoraRhel", "debianUbuntu", "archLinux"] as const)
			: (["debianUbuntuMint", "fedoraRhel", "archLinux"] as const);
	// For "wtype" the first entry is { system: "fedoraRhel", command: "sudo dnf install wtype" }.
	// The tool's name goes in unchanged, so this fits only packages that are called the same on
	// all the systems listed.
	return systems.map((system) => ({ system, command: `${INSTALL[system]} ${tool}` }));
}

/** For the configuration of NixOS. */
export const NIXOS_MODULE_SNIPPET = `programs.ydotool.enable = true;
hardware.uinput.enable = true;
users.users.<you>.extraGroups = [ "ydotool" "uinput" ];`;

/**
 * The `a` matters: without it, `-G` replaces the user's other supplementary groups instead of
 * adding one. The group is the one that the udev rule under `uinputRule` gives the device to, so
 * the two must name the same. A session that is already running doesn't gain the new group; it
 * takes a new login.
 */
export const INPUT_GROUP_COMMAND = "sudo usermod -aG input $USER";

// ---- step by step

export interface GuideStep {
	/**
	 * A translation key, not the words themselves.
	 */
	title: ParseKeys;
	/**
	 * Left out where the title says enough, as in the first step of `group`.
	 */
	desc?: ParseKeys;
	/**
	 * Missing where there is nothing to type, as for the reboot in `uinputReload`. Labels are not
	 * translated. A command may be a mere shell comment, as for Fedora under `ydotoold`: pasted
	 * into a terminal, it does nothing.
	 */
	cmds?: readonly { cmd: string; label?: string }[];
}
/**
 * Leave this without a type annotation. As a literal it lets the templates below keep literal
 * types under `as const`, which can then be checked against ParseKeys; widened to string, they
 * would lose that.
 */
const text = "settingsPage.general.waylandPaste.guide";
/**
 * A label for the commands that use apt.
 */
const DEBIAN = "Ubuntu / Pop!_OS / Debian";
const ARCH = "Arch Linux";
/**
 * Reloading makes udev read its rule files again, but a device that exists already keeps its
 * permissions until an event applies the rules to it, hence the trigger. `&&` holds the trigger
 * back if reloading fails.
 */
const RELOAD_RULES = "sudo udevadm control --reload-rules && sudo udevadm trigger /dev/uinput";
/**
 * The other commands address the unit as ydotoold, the name that CREATE_SERVICE gives it, so this
 * label explains why the one beside it differs.
 */
const ARCH_SERVICE = "Arch Linux (service is named ydotool.service)";
/**
 * Needs the directory that the step before it makes; the shell can't redirect into a folder that
 * doesn't exist. The quotes around the first EOF keep the shell from expanding anything in the
 * text. The last EOF must stay at the very start of its line: indented to match the code, it would
 * no longer end the input. `>` replaces a unit of that name. systemd learns of the new file
 * through the daemon-reload in the next step.
 */
const CREATE_SERVICE = `cat > ~/.config/systemd/user/ydotoold.service << 'EOF'
[Unit]
Description=ydotoold - ydotool daemon
After=graphical-session.target
PartOf=graphical-session.target

[Service]
ExecStart=/usr/bin/ydotoold
Restart=on-failure
RestartSec=1s

[Install]
WantedBy=graphical-session.target
EOF`;

/** What to do for each thing that pasting on Wayland needs. */
export const PASTE_GUIDES = {
	ydotool: [
		{
			title: `${text}.ydotool.step1Title`,
			desc: `${text}.ydotool.step1Desc`,
			cmds: [
				{ label: DEBIAN, cmd: "sudo apt install ydotool" },
				{ label: "Fedora", cmd: "sudo dnf install ydotool" },
				{ label: ARCH, cmd: "sudo pacman -S ydotool" },
				{ label: "openSUSE", cmd: "sudo zypper install ydotool" },
			],
		},
		{
			title: `${text}.ydotool.step2Title`,
			desc: `${text}.ydotool.step2Desc`,
			cmds: [{ cmd: "which ydotool" }],
		},
	],
	ydotoold: [
		{
			title: `${text}.ydotoold.step1Title`,
			desc: `${text}.ydotoold.step1Desc`,
			cmds: [
				{ label: DEBIAN, cmd: "sudo apt install ydotoold" },
				{ label: "Fedora", cmd: "# Already included in the ydotool package" },
				{ label: ARCH, cmd: "# Included in the ydotool package" },
			],
		},
	],
	uinputRule: [
		{
			title: `${text}.uinput.step1Title`,
			desc: `${text}.uinput.step1Desc`,
			cmds: [
				{
					cmd: `echo 'KERNEL=="uinput", GROUP="input", MODE="0660", TAG+="uaccess"' | sudo tee /etc/udev/rules.d/70-uinput.rules`,
				},
			],
		},
		{
			title: `${text}.uinput.step2Title`,
			desc: `${text}.uinput.step2Desc`,
			cmds: [{ cmd: RELOAD_RULES }],
		},
	],
	/** The rule is there and doesn't work yet. */
	uinputReload: [
		{
			title: `${text}.uinput.ruleFoundTitle`,
			desc: `${text}.uinput.ruleFoundDesc`,
			cmds: [{ cmd: RELOAD_RULES }],
		},
		{ title: `${text}.uinput.rebootTitle`, desc: `${text}.uinput.rebootDesc` },
	],
	group: [
		{ title: `${text}.group.step1Title`, cmds: [{ cmd: INPUT_GROUP_COMMAND }] },
		{ title: `${text}.group.step2Title`, desc: `${text}.group.step2Desc` },
	],
	service: [
		{ title: `${text}.service.step1Title`, cmds: [{ cmd: "mkdir -p ~/.config/systemd/user" }] },
		{
			title: `${text}.service.step2Title`,
			desc: `${text}.service.step2Desc`,
			cmds: [{ cmd: CREATE_SERVICE }],
		},
		{
			title: `${text}.service.step3Title`,
			cmds: [{ cmd: "systemctl --user daemon-reload && systemctl --user enable ydotoold" }],
		},
	],
	daemon: [
		{
			title: `${text}.daemon.step1Title`,
			desc: `${text}.daemon.step1Desc`,
			cmds: [
				{ cmd: "systemctl --user enable ydotoold && systemctl --user start ydotoold" },
				{ label: ARCH_SERVICE, cmd: "systemctl --user enable --now ydotool.service" },
			],
		},
		{
			title: `${text}.daemon.step2Title`,
			cmds: [
				{ cmd: "systemctl --user status ydotoold" },
				{ label: ARCH, cmd: "systemctl --user status ydotool.service" },
			],
		},
	],
	xclip: [
		{
			title: `${text}.xclip.step1Title`,
			cmds: [{ cmd: "sudo dnf install xclip  # Fedora" }, { cmd: "sudo apt install xclip  # Debian/Ubuntu" }],
		},
	],
} as const satisfies Record<string, readonly GuideStep[]>;
