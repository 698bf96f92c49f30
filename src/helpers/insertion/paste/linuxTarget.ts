/*
 * Finds out which window is in front on Linux and hands the clues to `chooseLinuxPasteTarget`,
 * which picks the target. The window class is asked of the shell first, then of KWin on KDE or
 * `hyprctl` on Hyprland, and these two only while no class is known. The name of the window's
 * process joins it as a second clue. A question that fails leaves its clue out.
 */
import { readFile } from "node:fs/promises";
import { askTool, type RunTool } from "#shell/processes/runTool.ts";
import type { Shell } from "#types/shell.ts";
import { chooseLinuxPasteTarget, type LinuxPasteTarget } from "#utils/insertion/linuxPasteTarget.ts";
import type { LinuxSessionInfo } from "#utils/insertion/linuxSession.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import type { Commands } from "./commands.ts";
import { detectKdeWindowClass } from "./kwinWindowClass.ts";
import type { Wait } from "./pastePlatform.ts";

export interface TargetNeeds {
	shell: Pick<Shell, "input">;
	session: LinuxSessionInfo;
	run: RunTool;
	commands: Commands;
	wait: Wait;
	log: Log;
}

/** Which window will receive the text. What can't be found out stays open: a paste never fails for it. */
export async function detectLinuxTarget(needs: TargetNeeds): Promise<LinuxPasteTarget> {
	const { shell, session, run, commands, wait, log } = needs;
	const orNull = (question: string) => (error: unknown) => {
		log.warn(`${question} failed`, { error: errorMessage(error) }, "clipboard");
		return null;
	};
	const window = shell.input.isAvailable()
		? await shell.input.activeWindow().catch(orNull("Window detection"))
		: null;
	// The last class name counts. An empty one is as good as none and lets the fallbacks below
	// run.
	let windowClass = window?.classNames.at(-1) ?? null;
	if (!windowClass && session.isKde)
		windowClass = await detectKdeWindowClass(run, commands, wait).catch(orNull("KWin script fallback"));
	if (!windowClass && session.isHyprland)
		windowClass = await detectHyprlandWindowClass(run).catch(orNull("hyprctl window detection"));
	// Some terminals show no class now and then; their program still tells what they are.
	const program = window?.pid ? await readFile(`/proc/${window.pid}/comm`, "utf8").catch(() => null) : null;
	// The kernel ends `comm` with a line break, hence the trim. No class and "kitty\n" give
	// ["kitty"]; nothing known gives an empty list.
	const signals = [windowClass, program?.trim()].filter((signal): signal is string => Boolean(signal));
	return chooseLinuxPasteTarget({ signals, windowId: window?.id ?? null }, session);
}

async function detectHyprlandWindowClass(run: RunTool): Promise<string | null> {
	// `askTool` gives null for a failed or silent `hyprctl`, which is parsed as "null" and ends as
	// no class. Output that isn't JSON throws, and the caller logs it.
	const answer: unknown = JSON.parse((await askTool(run, "hyprctl", ["activewindow", "-j"])) ?? "null");
	const found = answer instanceof Object && "class" in answer ? answer.class : null;
	return typeof found === "string" ? found : null;
}
