import { constants, existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { i18nMain } from "#helpers/app/i18nMain.ts";
import { askTool, createRunTool } from "#shell/processes/runTool.ts";
import type { YdotoolStatus } from "#types/diagnostics.ts";
import type { ShellDialogs } from "#types/shell.ts";
import { getLinuxSessionInfo } from "#utils/insertion/linuxSession.ts";
import { inBackground } from "#utils/lib/inBackground.ts";
import { Commands, hasAccess } from "./paste/commands.ts";

const LIMIT_MS = 5000;
const START_LIMIT_MS = 10_000;
const DAEMONS = ["ydotoold", "ydotool"]; // systems name its service differently
const SERVICES = DAEMONS.map((name) => `/usr/lib/systemd/user/${name}.service`);
const RULES = ["/etc/udev/rules.d", "/usr/lib/udev/rules.d", "/lib/udev/rules.d"];

interface Machine {
	platform?: string;
	env?: NodeJS.ProcessEnv;
	/** Where the system's own files begin. */
	root?: string;
}

const readOrEmpty = (path: string): string => {
	try {
		return readFileSync(path, "utf8");
	} catch {
		return ""; // not there, or not for us
	}
};
const listOrEmpty = (folder: string): string[] => {
	try {
		return readdirSync(folder).map((name) => join(folder, name));
	} catch {
		return [];
	}
};

/** What `ydotool` needs to press keys under Wayland, and what of it is there. Looked up anew each time. */
export async function getYdotoolStatus({
	platform = process.platform,
	env = process.env,
	root = "/",
}: Machine = {}): Promise<YdotoolStatus> {
	const isLinux = platform === "linux";
	const isKde = isLinux && Boolean(env.XDG_CURRENT_DESKTOP?.toLowerCase().includes("kde"));
	const commands = new Commands(env);
	const has = (name: string) => isLinux && commands.commandExists(name);
	const at = (path: string) => join(root, path);
	const ask = async (program: string, ...args: string[]) =>
		isLinux ? await askTool(createRunTool(env), program, args, { timeoutMs: LIMIT_MS }) : null;

	const [groups, ...daemons] = await Promise.all([
		ask("groups"),
		...DAEMONS.map(async (name) => (await ask("systemctl", "--user", "is-active", name)) === "active"),
		ask("pgrep", "-x", "ydotoold").then(Boolean),
	]);
	const services = [...SERVICES.map(at), join(env.HOME ?? "", ".config/systemd/user/ydotoold.service")];
	const rules = isLinux ? RULES.flatMap((folder) => listOrEmpty(at(folder))) : [];
	const found = {
		hasYdotool: has("ydotool"),
		hasYdotoold: has("ydotoold"),
		daemonRunning: daemons.includes(true),
		hasUinput: isLinux && hasAccess(at("/dev/uinput"), constants.W_OK),
		hasGroup: groups?.includes("input") === true,
	};
	return {
		isLinux,
		isWayland: isLinux && getLinuxSessionInfo(env).isWayland,
		...found,
		hasService: isLinux && services.some((path) => existsSync(path)),
		hasUdevRule: rules.some((path) => path.endsWith(".rules") && readOrEmpty(path).includes("uinput")),
		isNixOS:
			isLinux && (existsSync(at("/etc/NIXOS")) || /^ID="?nixos"?$/m.test(readOrEmpty(at("/etc/os-release")))),
		allGood: !Object.values(found).includes(false),
		isKde,
		hasXclip: isKde && has("xclip"),
		hasXsel: isKde && has("xsel"),
	};
}

type Issue = "ydotool" | "ydotoold" | "uinput" | "group" | "service" | "daemon";
const ISSUES: readonly [name: Issue, isThere: (status: YdotoolStatus) => boolean][] = [
	["ydotool", ({ hasYdotool }) => !hasYdotool],
	["ydotoold", ({ hasYdotoold }) => !hasYdotoold],
	["uinput", ({ hasUinput }) => !hasUinput],
	["group", ({ hasGroup }) => !hasGroup],
	["service", ({ hasYdotoold, hasService }) => hasYdotoold && !hasService],
	["daemon", ({ hasYdotoold, hasService, daemonRunning }) => hasYdotoold && hasService && !daemonRunning],
];

/** Once at the start: under Wayland, a paste may depend on a daemon. It is started where that is all that is missing. */
export async function ensureYdotool(
	dialogs: Pick<ShellDialogs, "message">,
	clipboardManager: { checkPasteTools(): Promise<{ available: boolean }> },
	machine: Machine = {},
): Promise<void> {
	const { platform = process.platform, env = process.env } = machine;
	if (platform !== "linux" || !getLinuxSessionInfo(env).isWayland) return;
	let status = await getYdotoolStatus(machine);
	debugLogger.debug("ydotool check", status, "clipboard");
	for (const name of DAEMONS) {
		if (status.daemonRunning || !status.hasYdotoold || !status.hasService) break;
		const start = ["--user", "start", name];
		await askTool(createRunTool(env), "systemctl", start, { timeoutMs: START_LIMIT_MS });
		status = await getYdotoolStatus(machine);
		if (status.daemonRunning) return debugLogger.debug(`${name} daemon started`, undefined, "clipboard");
	}
	const { hasYdotool, hasYdotoold, daemonRunning, hasUinput } = status;
	if (hasYdotool && hasYdotoold && daemonRunning && hasUinput) return;
	if ((await clipboardManager.checkPasteTools()).available) return; // by another way

	const issues = ISSUES.filter(([, isThere]) => isThere(status)).map(([name]) => name);
	debugLogger.warn("ydotool setup incomplete", { issues: issues.length }, "clipboard");
	const list = issues.map((name) => i18nMain.t(`dialog.waylandPaste.issues.${name}`)).join("\n\n");
	const box = dialogs.message({
		type: "warning",
		title: i18nMain.t("dialog.waylandPaste.title"),
		message: i18nMain.t("dialog.waylandPaste.message"),
		detail: i18nMain.t("dialog.waylandPaste.detail", { issues: list }),
		isUnasked: true,
	});
	inBackground(debugLogger, "The notice of ydotool", box);
}
