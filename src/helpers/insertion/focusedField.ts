import { type AppFolders, resolveHelperBinary } from "#helpers/app/processes/helperPrograms.ts";
import { askTool, type RunTool } from "#shell/processes/runTool.ts";

/** A busy program tells too late: words aren't to wait for it. */
const LIMIT_MS = 400;

/** The name of the field that has the keyboard, where its program describes its fields. */
export async function findFocusedField(folders: AppFolders, run: RunTool): Promise<string | null> {
	const names = [`linux-text-monitor-${process.arch}`, "linux-text-monitor"];
	const program = resolveHelperBinary(names, folders);
	return program && askTool(run, program, ["--focused"], { timeoutMs: LIMIT_MS });
}
