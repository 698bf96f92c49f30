import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { askTool, type RunTool } from "#shell/processes/runTool.ts";
import type { Commands } from "./commands.ts";

const MARKER = `ACTIVE_CLASS_${process.pid}`;
const SCRIPT = `const active = workspace.activeWindow; print("${MARKER}:" + (active ? active.resourceClass : ""));\n`;
const LATEST_LINES = ["--identifier=kwin_wayland_wrapper", "--since=3 seconds ago", "-n", "5"];
const AS_PRINTED = ["--no-pager", "-o", "cat"];
/** Until what the script printed stands in the journal. */
const JOURNAL_DELAY_MS = 30;

let scriptPath: string | null = null;
function writeScript(): string {
	if (scriptPath) return scriptPath;
	const folder = mkdtempSync(join(tmpdir(), "corvalen-kwin-"));
	const path = join(folder, `kwin-active-class-${process.pid}.js`);
	writeFileSync(path, SCRIPT, { flag: "wx", mode: 0o600 });
	process.once("exit", () => rmSync(dirname(path), { recursive: true, force: true }));
	scriptPath = path;
	return path;
}

/** KDE tells only its own scripts which window is active, and these can only print: into the journal. */
export async function detectKdeWindowClass(
	run: RunTool,
	commands: Commands,
	wait: (milliseconds: number) => Promise<unknown>,
): Promise<string | null> {
	const id = commands.commandExists("kdotool") && (await askTool(run, "kdotool", ["getactivewindow"]));
	const found = id && (await askTool(run, "kdotool", ["getwindowclassname", id]));
	if (found) return found;

	const bus = ["qdbus6", "qdbus-qt6", "qdbus"].find((name) => commands.commandExists(name));
	if (!bus) return null;
	const ask = (...args: string[]) => askTool(run, bus, ["org.kde.KWin", ...args]);
	const script = await ask("/Scripting", "loadScript", writeScript());
	if (!script) return null;
	try {
		await ask(`/Scripting/Script${script}`, "run");
		await wait(JOURNAL_DELAY_MS);
		// Without a journal that is kept, the lines of a user's programs land in that of the system.
		for (const whose of [["--user"], []]) {
			const lines =
				(await askTool(run, "journalctl", [...whose, ...LATEST_LINES, ...AS_PRINTED]))?.split("\n") ?? [];
			const names = lines.map((line) => line.split(`${MARKER}:`)[1]?.trim());
			const latest = names.findLast(Boolean);
			if (latest) return latest;
		}
		return null;
	} finally {
		await ask(`/Scripting/Script${script}`, "stop");
	}
}
