import { EventEmitter } from "node:events";
import { setTimeout as sleep } from "node:timers/promises";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { type AppFolders, isExecutable, resolveHelperBinary } from "#helpers/app/processes/helperPrograms.ts";
import { askTool, type RunTool, runTool } from "#shell/processes/runTool.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import { FieldWatch, type WatcherProgram } from "./fieldWatch.ts";
import { MacField } from "./macField.ts";
import type { Wait } from "./paste/pastePlatform.ts";

const FIND_FRONTMOST =
	"ObjC.import('AppKit'); $.NSWorkspace.sharedWorkspace.frontmostApplication.processIdentifier";
// 2: also over the application that is in front.
const activateScript = (pid: number) =>
	`ObjC.import('AppKit'); const app = $.NSRunningApplication.runningApplicationWithProcessIdentifier(${pid}); ` +
	`app.isNil() ? "not_found" : (app.activateWithOptions(2), "ok")`;

const WATCH_MS = 30_000;
const PROGRAMS: Partial<Record<string, readonly string[]>> = {
	linux: [`linux-text-monitor-${process.arch}`, "linux-text-monitor", "linux-text-monitor.py"],
	win32: ["windows-text-monitor.exe"],
	darwin: ["macos-text-monitor"],
};

export interface TextEdited {
	/** As it was pasted. */
	originalText: string;
	/** All that the field holds now. */
	newFieldValue: string;
}

/**
 * Knows the application that the user works in, and what becomes of a text that was pasted into it. On macOS our own
 * windows take its place in front, so it is remembered when a dictation begins.
 */
export class TextEditMonitor extends EventEmitter<{ "text-edited": [edit: TextEdited] }> {
	/** Null when nothing was captured, and always outside macOS. */
	lastTargetPid: number | null = null;
	private watch: FieldWatch | null = null;

	constructor(
		private readonly folders: AppFolders,
		private readonly platform: string = process.platform,
		private readonly run: RunTool = runTool,
		private readonly wait: Wait = sleep,
	) {
		super();
	}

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

	/** Tells of each change to the field that has just got this text. One field at a time: the last paste counts. */
	startMonitoring(
		originalText: string,
		timeoutMs = WATCH_MS,
		{ targetPid = null }: { targetPid?: number | null } = {},
	): void {
		this.stopMonitoring();
		const watch = new FieldWatch(originalText, timeoutMs, (newFieldValue) =>
			this.emit("text-edited", { originalText, newFieldValue }),
		);
		this.watch = watch;
		const watching = this.platform === "darwin" ? this._watchOnMac(watch, targetPid) : this._watch(watch);
		watching.catch((error: unknown) => {
			if (!watch.signal.aborted) debugLogger.debug("Corrections can't be seen", errorMessage(error), "edits");
			watch.stop();
		});
	}
	stopMonitoring(): void {
		this.watch?.stop();
		this.watch = null;
	}

	/** Null where none is shipped, or it may not run. */
	resolveBinary(): WatcherProgram | null {
		const path = resolveHelperBinary(PROGRAMS[this.platform] ?? [], this.folders);
		if (path?.endsWith(".py")) return { command: "python3", args: [path] };
		return path && isExecutable(path) ? { command: path, args: [] } : null;
	}

	private async _watch(watch: FieldWatch): Promise<void> {
		const program = this.resolveBinary();
		if (!program) return watch.stop();
		watch.startClock();
		await watch.listenTo(program);
	}
	private async _watchOnMac(watch: FieldWatch, pid: number | null): Promise<void> {
		if (pid === null) return watch.stop();
		const field = new MacField(pid, this.run, this.wait);
		await field.prepare(watch);
		const program = this.resolveBinary();
		if (program) {
			watch.startClock();
			if (await watch.listenTo({ ...program, args: [String(pid)] })) return;
		}
		await field.poll(watch);
	}

	private _ask(script: string, timeoutMs: number): Promise<string | null> {
		return askTool(this.run, "osascript", ["-l", "JavaScript", "-e", script], { timeoutMs });
	}
}
