import { askTool, type RunTool, runTool } from "#shell/processes/runTool.ts";

const FIND_FRONTMOST =
	"ObjC.import('AppKit'); $.NSWorkspace.sharedWorkspace.frontmostApplication.processIdentifier";
// 2: also over the application that is in front.
const activateScript = (pid: number) =>
	`ObjC.import('AppKit'); const app = $.NSRunningApplication.runningApplicationWithProcessIdentifier(${pid}); ` +
	`app.isNil() ? "not_found" : (app.activateWithOptions(2), "ok")`;

/**
 * Knows the application that the user works in. On macOS our own windows take its place in front, so it is
 * remembered when a dictation begins.
 */
export class TextEditMonitor {
	/** Null when nothing was captured, and always outside macOS. */
	lastTargetPid: number | null = null;

	constructor(
		private readonly platform: string = process.platform,
		private readonly run: RunTool = runTool,
	) {}

	/** At the press of the hotkey, before the overlay shows. Finishes in the background; a failure forgets the last one. */
	captureTargetPid(): void {
		if (this.platform !== "darwin") return;
		void this._ask(FIND_FRONTMOST, 2000).then((answer) => {
			const pid = Number(answer);
			this.lastTargetPid = Number.isInteger(pid) && pid > 0 ? pid : null;
		});
	}

	/** True only when the application is in front again. */
	async activateTargetPid(): Promise<boolean> {
		if (this.platform !== "darwin" || this.lastTargetPid === null) return false;
		return (await this._ask(activateScript(this.lastTargetPid), 1000)) === "ok";
	}

	private _ask(script: string, timeoutMs: number): Promise<string | null> {
		return askTool(this.run, "osascript", ["-l", "JavaScript", "-e", script], { timeoutMs });
	}
}
