/*
 * Captures what macOS plays through a helper program, and remembers whether the user allowed it.
 * The probe behind requestAccess and the real capture run the same helper with the same arguments,
 * and both pass its status lines to _learn, which keeps the answer in memory and in a file of the
 * data folder. A start lets a running probe finish first. Stopping ends the capture, not a probe.
 */
import { readFileSync } from "node:fs";
import { release } from "node:os";
import { join } from "node:path";
import { replaceFile } from "#helpers/app/configuration/replaceFile.ts";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { makeExecutable, readLines, resolveHelperBinary } from "#helpers/app/processes/helperPrograms.ts";
import { findMachFault, type MachFault } from "#helpers/app/processes/machFile.ts";
import { killProcess, startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import {
	CaptureChild,
	type CaptureSinks,
	parseStatusLine,
	type StatusLine,
	statusError,
} from "./captureChild.ts";

const START_TIMEOUT_MS = 3000;
/**
 * Far longer than the limit for a start, because the user may have the system's question before
 * them meanwhile.
 */
const REQUEST_TIMEOUT_MS = 60_000;
const ARGUMENTS = ["--sample-rate", "24000", "--chunk-ms", "100"];
const FAILED = "macOS audio tap failed";

type TapStatus = "granted" | "denied" | "unknown";
interface TapNeeds {
	app: Pick<ShellApp, "appPath" | "resourcesPath" | "dataPath">;
	platform?: string;
	/** Of Darwin: 23.2 came with macOS 14.2, the first that can do it. */
	kernel?: string;
	arch?: string;
	log?: Pick<Log, "warn">;
}

/** What the computer plays, on macOS, which asks the user itself when the helper first runs. */
export class AudioTapManager {
	private permissionStatus: TapStatus;
	private probe: Promise<boolean> | null = null;
	private readonly statusFile: string;
	private readonly log: Pick<Log, "warn">;
	private readonly capture: CaptureChild;

	constructor(private readonly needs: TapNeeds) {
		this.log = needs.log ?? debugLogger;
		this.statusFile = join(needs.app.dataPath, ".system-audio-permission");
		this.permissionStatus = this._readStatus();
		this.capture = new CaptureChild({
			name: "macOS audio tap",
			startTimeoutMs: START_TIMEOUT_MS,
			texts: {
				timedOut: "Timed out starting macOS audio tap. Check System Audio permissions.",
				failed: FAILED,
			},
			onLine: (line) => this._learn(line),
			log: this.log,
		});
	}

	isSupported(): boolean {
		const { platform = process.platform, kernel = release() } = this.needs;
		// "23.2.0" gives 23 and 2 and passes, "23.1.0" doesn't, and "24.0.0" passes by its major
		// number alone. A part that isn't a number counts as 0.
		const [major = 0, minor = 0] = kernel.split(".").map((part) => Number.parseInt(part, 10) || 0);
		return platform === "darwin" && (major > 23 || (major === 23 && minor >= 2));
	}
	getPermissionStatus(): TapStatus {
		return this.capture.isActive() ? "granted" : this.permissionStatus;
	}

	/** Running the helper is how macOS is asked. All who ask meanwhile get the same answer. */
	async requestAccess(): Promise<boolean> {
		if (!this.isSupported()) return false;
		if (this.capture.isActive()) return true;
		// Cleared after success and failure alike, so a later request runs the helper again. A
		// throw from _prepareBinary arrives as a rejection too, since the probe is async.
		this.probe ??= this._probeForAccess().finally(() => {
			this.probe = null;
		});
		return this.probe;
	}

	async start(sinks: CaptureSinks, isWanted: () => boolean): Promise<boolean> {
		if (!this.isSupported()) return false;
		await this.probe?.catch(() => {}); // its outcome is asked for by the start itself
		// Asked only now, because the probe may have taken up to a minute and the recording may be
		// over.
		if (!isWanted()) return false;
		await this.capture.start(this._prepareBinary(), ARGUMENTS, sinks);
		return true;
	}
	stop(): Promise<void> {
		return this.capture.stop();
	}

	/**
	 * The first event decides: a start line gives true, an error line or a failed launch rejects,
	 * an exit or the time limit gives false. Later calls of resolve and reject have no effect.
	 * Whatever the outcome, the helper is killed.
	 */
	private async _probeForAccess(): Promise<boolean> {
		// The sound is ignored, since only the status lines matter here; a pipe that nobody reads
		// could fill and block the helper.
		const child = startProcess(this._prepareBinary(), ARGUMENTS, { stdio: ["ignore", "ignore", "pipe"] });
		return new Promise<boolean>((resolve, reject) => {
			const limit = setTimeout(() => resolve(false), REQUEST_TIMEOUT_MS);
			child.once("error", reject);
			child.once("close", () => {
				clearTimeout(limit);
				resolve(false);
			});
			readLines(child.stderr, (text) => {
				const line = parseStatusLine(text);
				// Stored before the promise settles, so whoever gets the answer also finds the new
				// status.
				if (line) this._learn(line);
				if (line?.type === "start") resolve(true);
				if (line?.type === "error") reject(statusError(line, FAILED));
			});
		}).finally(() => killProcess(child));
	}

	private _learn({ type, code }: StatusLine): void {
		if (type === "start") this._store("granted");
		// Other errors leave the status as it was: a helper can fail without the user having
		// refused.
		if (type === "error" && code === "permission_denied") this._store("denied");
	}
	private _store(status: TapStatus): void {
		// Memory comes first, so a failed write costs only what the next launch would have known.
		this.permissionStatus = status;
		try {
			replaceFile(this.statusFile, status);
		} catch (error) {
			this.log.warn("The permission for system audio isn't kept", { error: errorMessage(error) }, "meeting");
		}
	}
	private _readStatus(): TapStatus {
		try {
			const text = readFileSync(this.statusFile, "utf8").trim();
			return text === "granted" || text === "denied" ? text : "unknown";
		} catch {
			return "unknown";
		}
	}

	private _prepareBinary(): string {
		const path = resolveHelperBinary(["macos-audio-tap"], this.needs.app);
		if (!path) throw new Error("macOS audio tap binary not found. Build the helpers before packaging.");
		const { arch = process.arch } = this.needs;
		let fault: MachFault | null = null;
		try {
			fault = findMachFault(path, arch);
		} catch (error) {
			// A check that can't be made is no proof of a fault, so the start goes on with a
			// warning. Only a fault that was found stops it.
			const meta = { error: errorMessage(error) };
			this.log.warn("[AudioTapManager] Could not verify binary architecture", meta, "meeting");
		}
		if (fault && "magic" in fault)
			throw new Error("macOS audio tap binary is not a valid 64-bit Mach-O file.");
		if (fault)
			throw new Error(
				`macOS audio tap binary architecture mismatch: binary does not match ${arch}. ` +
					"Try reinstalling, or rebuild the helper for this processor.",
			);
		makeExecutable(path);
		return path;
	}
}
