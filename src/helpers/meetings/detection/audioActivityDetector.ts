/*
 * Turns the output of a native helper program into two events, a call began and a call ended. Each
 * line is parsed into a start or stop of one process, matched to a known application, and checked
 * against sign-in and the last dismissal before it is offered. Calls are counted by process but
 * offered by application. That state belongs to the running listener and is dropped when it ends,
 * while the time of the last dismissal stays.
 */
import type { ChildProcess } from "node:child_process";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { type AppFolders, readLines, resolveHelperBinary } from "#helpers/app/processes/helperPrograms.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import type { CallDetectedEvent } from "#types/meetings.ts";
import type { Log } from "#utils/lib/log.ts";
import {
	type MicListenerEvent,
	parseMicListenerLine,
	resolveCallApp,
	resolveCallDetection,
} from "#utils/meetings/callDetectionPolicy.ts";

/** Programs that say who uses the microphone. On Windows one knows by its input that this application still runs. */
const LISTENERS: Readonly<Record<string, { program: string; input: "ignore" | "pipe" }>> = {
	darwin: { program: "macos-mic-listener", input: "ignore" },
	win32: { program: "windows-mic-listener.exe", input: "pipe" },
};
const scope = "meeting";

interface DetectorNeeds {
	app: AppFolders;
	/** Asked each time: an account may have signed out. */
	isSignedIn(): boolean;
	platform?: string;
	log?: Pick<Log, "debug" | "info" | "warn">;
}
export interface CallEvents {
	onCall(call: CallDetectedEvent): void;
	onCallEnded(app: string): void;
}

/** Notices that a known application opens the microphone. It never listens itself. */
export class AudioActivityDetector {
	private events: CallEvents | null = null;
	private listener: ChildProcess | null = null;
	private lastDismissedAt: number | null = null;
	/** One call may open the microphone several times: the application, by process. */
	private readonly calls = new Map<number, string>();
	/** Once in each call. */
	private readonly offered = new Set<string>();
	private readonly log: NonNullable<DetectorNeeds["log"]>;

	constructor(private readonly needs: DetectorNeeds) {
		this.log = needs.log ?? debugLogger;
	}

	start(events: CallEvents): void {
		// The events stay set when no listener could start or when it has exited, so a further
		// start does nothing until stop has been called.
		if (this.events) return;
		this.events = events;
		const { platform = process.platform, app } = this.needs;
		// An unlisted platform leaves the program undefined and is logged quietly. A listed one
		// whose program isn't found gets a warning.
		const { program, input } = LISTENERS[platform] ?? {};
		const path = program && resolveHelperBinary([program], app);
		if (!path || !input) {
			const level = program ? "warn" : "debug"; // some systems have none
			this.log[level]("Call detection unavailable — no native mic listener could start", { platform }, scope);
			return;
		}
		const args = ["--exclude-pid", String(process.pid)];
		const listener = startProcess(path, args, { stdio: [input, "pipe", "pipe"], windowsHide: true });
		this.listener = listener;
		// Lines and exits can still arrive from a process that was stopped or replaced. Comparing
		// with the current listener keeps them away from the state of its successor.
		const isOurs = () => this.listener === listener;
		readLines(listener.stdout, (line) => {
			const event = isOurs() && parseMicListenerLine(line);
			if (event) this._follow(event);
		});
		readLines(listener.stderr, (line) => this.log.debug(`${program} stderr`, { line }, scope));
		const onEnd = (why: object) => {
			// A process may report both an error and an exit. The first one clears the listener,
			// so the second is ignored and there is one warning.
			if (!isOurs()) return;
			this.log.warn(`${program} exited`, why, scope); // one that is broken would only break again
			this._forget();
		};
		listener.on("error", ({ message }) => onEnd({ message }));
		listener.on("exit", (code) => onEnd({ code }));
	}
	stop(): void {
		const { listener } = this;
		this.events = null;
		// Comes before the kill, so that the exit that follows is no longer ours and isn't logged
		// as a failure.
		this._forget();
		killProcess(listener);
	}
	private _forget(): void {
		this.listener = null;
		this.calls.clear();
		this.offered.clear();
	}

	/** Nobody is asked about any call for a while. */
	dismiss(): void {
		this.lastDismissedAt = Date.now();
	}

	private _follow(event: MicListenerEvent): void {
		const { pid } = event;
		if (event.type === "stop") return this._end(pid);
		const { identity } = event;
		const app = resolveCallApp(identity);
		if (!app) return this.log.debug("Mic opened by an app outside the allowlist", { identity }, scope);
		const { key, appName, adHoc = false } = app;
		// Noted before the decision, so that the end of a call is reported even if it was never
		// offered. A refused call isn't added to the offered ones, so the next time its
		// application opens the microphone it may still be offered.
		this.calls.set(pid, key);
		const reason = resolveCallDetection({
			signedIn: this.needs.isSignedIn(),
			lastDismissedAt: this.lastDismissedAt,
			now: Date.now(),
		});
		this.log.info("Call detected", { app: key, pid, reason }, scope);
		if (reason !== "allowed" || this.offered.has(key)) return;
		this.offered.add(key);
		this.events?.onCall({ app: key, appName, adHoc, identity, pid, detectedAt: Date.now() });
	}
	private _end(pid: number): void {
		const app = this.calls.get(pid);
		this.calls.delete(pid);
		// The process is removed first, so this looks at the others. If 1 and 2 both belong to
		// teams, the stop of 1 still finds teams under 2 and says nothing; the stop of 2 ends the
		// call. An unknown process has no application and is ignored.
		if (app === undefined || [...this.calls.values()].includes(app)) return;
		this.offered.delete(app);
		this.log.info("Call ended", { app, pid }, scope);
		this.events?.onCallEnded(app);
	}
}
