import type { ChildProcess } from "node:child_process";
import { type FSWatcher, readdirSync, readFileSync, watch } from "node:fs";
import { join } from "node:path";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import { type AppFolders, readLines } from "#helpers/app/processes/helperPrograms.ts";
import { findSoundHelper } from "#helpers/meetings/capture/linuxPortalAudioManager.ts";
import { hasEnded, startProcess } from "#shell/processes/startProcess.ts";
import type { ShellApp } from "#types/shell.ts";
import { attempt } from "#utils/lib/attempt.ts";

/** A sound server is back within seconds. One that its user has to install first is wanted as soon as it runs. */
const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 30_000;
/** It leaves several files when it begins, and is there a moment later. */
const BEGINS_MS = 1000;

/** Whatever plays and records for the browser with this profile, on Linux. */
function findSoundProcesses(profile: string): number[] {
	return readdirSync("/proc").flatMap((name) => {
		if (!/^\d+$/.test(name)) return [];
		try {
			const line = readFileSync(join("/proc", name, "cmdline"), "utf8").split(/[\0 ]--/);
			const isOurs = line.includes(`user-data-dir=${profile}`);
			return isOurs && line.includes("utility-sub-type=audio.mojom.AudioService") ? [Number(name)] : [];
		} catch {
			return []; // it has ended meanwhile
		}
	});
}

/**
 * When the sound server begins anew, the browser keeps its dead connection and finds no device any more. It starts
 * another process for sound as soon as the old one is gone.
 */
export class BrowserSound {
	private timer: NodeJS.Timeout | undefined;
	/** The sound server may also come up after the browser, which doesn't find it then either. */
	private hadSound = true;
	private server: FSWatcher | null = null;
	private begins: NodeJS.Timeout | undefined;
	/** Ends with its sound server, or with us. */
	private moves: ChildProcess | null = null;

	constructor(
		private readonly app: AppFolders & Pick<ShellApp, "dataPath">,
		/**
		 * The sound server has begun anew, or has led a recording from a source that is gone to another one. The browser notices
		 * neither, unless a window looks.
		 */
		private readonly onServer: () => void,
		private readonly platform: string = process.platform,
		private readonly env: NodeJS.ProcessEnv = process.env,
	) {}

	/** Whether the windows find anything that plays or records. */
	follow(hasSound: boolean): void {
		const isGone = this.hadSound && !hasSound;
		this.hadSound = hasSound;
		if (hasSound && !this.server && this.platform === "linux") this.server = this._watchServer();
		if (hasSound && this.platform === "linux") this._watchMoves();
		if (hasSound) clearTimeout(this.timer);
		else if (isGone && this.platform === "linux") this._restart();
	}
	/** PulseAudio, or PipeWire in its place. Null where there is none. */
	private _watchServer(): FSWatcher | null {
		const { PULSE_RUNTIME_PATH, XDG_RUNTIME_DIR = "" } = this.env;
		try {
			const folder = PULSE_RUNTIME_PATH || join(XDG_RUNTIME_DIR, "pulse");
			const server = watch(folder, { persistent: false }, () => {
				clearTimeout(this.begins);
				this.begins = setTimeout(() => this._greetServer(), BEGINS_MS).unref();
			});
			return server.on("error", () => {
				server.close();
				this.server = null;
			});
		} catch {
			return null;
		}
	}
	private _watchMoves(): void {
		const program = this.moves && !hasEnded(this.moves) ? null : findSoundHelper(this.app);
		if (!program) return;
		this.moves = startProcess(program, ["watch"], { stdio: ["ignore", "pipe", "ignore"] });
		this.moves.on("error", ({ message }) =>
			debugLogger.warn("Nothing watches the sound server", { message }),
		);
		readLines(this.moves.stdout, this.onServer);
	}
	private _greetServer(): void {
		if (!this.hadSound) {
			this._endDeadSound();
			this._restart(); // where it needs longer to begin
		}
		this.onServer();
	}
	private _restart(pauseMs = FIRST_PAUSE_MS): void {
		clearTimeout(this.timer);
		this.timer = setTimeout(() => {
			this._endDeadSound();
			this._restart(Math.min(2 * pauseMs, LONGEST_PAUSE_MS));
		}, pauseMs).unref();
	}
	private _endDeadSound(): void {
		attempt(debugLogger, "The browser's sound could not be started again", () => {
			for (const pid of findSoundProcesses(join(this.app.dataPath, "browser"))) process.kill(pid);
		});
	}
}
