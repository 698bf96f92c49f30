import { CALL_DETECTION_APPS, type CallDetectionApp } from "#config/callDetectionApps.ts";
import { TIMEOUTS } from "#helpers/app/processes/processUtils.ts";
import { askTool, type RunTool, runTool } from "#shell/processes/runTool.ts";

interface ProcessList {
	tool: [name: string, ...args: string[]];
	/** `names`: a process on each line, in lower case. */
	isRunning(app: CallDetectionApp, names: readonly string[]): boolean;
}
/** Elsewhere names say too little: the program of a call can't be told from one that idles under a known name. */
const LISTS: Readonly<Record<string, ProcessList>> = {
	darwin: {
		tool: ["ps", "-Axco", "comm="],
		isRunning: ({ processName }, names) => names.some((name) => name.includes(processName)),
	},
	win32: {
		tool: ["tasklist", "/FO", "CSV", "/NH"],
		isRunning: ({ exeNames }, names) =>
			names.some((line) => exeNames.some((exe) => line.startsWith(`"${exe}"`))),
	},
};

/** The applications for calls that run now. It names the one that a recording's line is pasted into, and nothing more. */
export async function findRunningCallApps(
	platform: string = process.platform,
	run: RunTool = runTool,
): Promise<Pick<CallDetectionApp, "appName">[]> {
	const list = LISTS[platform];
	if (!list) return [];
	const [tool, ...args] = list.tool;
	const answer = (await askTool(run, tool, args, { timeoutMs: TIMEOUTS.QUICK_CHECK })) ?? "";
	const names = answer.toLowerCase().split(/\r?\n/);
	return CALL_DETECTION_APPS.filter((app) => list.isRunning(app, names));
}
