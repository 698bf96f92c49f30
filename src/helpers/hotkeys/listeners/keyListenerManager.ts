/*
 * Runs a helper program for a single hotkey and turns its lines READY, KEY_DOWN and KEY_UP into
 * events. A subclass supplies the program's description; start() finds the binary and launches it
 * with the key as its argument, and handleOutputLine() translates what it prints. `isKeyDown`
 * remembers a press, so that _ended() can supply the release when the program ends first. Unlike
 * an exit with an error, an exit with code 0 is quiet, and nothing here starts the program again.
 */
import { EventEmitter } from "node:events";
import { type AppFolders, resolveHelperBinary } from "#helpers/app/processes/helperPrograms.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { type ListenerEnd, type ListenerProcess, startListenerProcess } from "./listenerProcess.ts";

interface KeyListenerEvents {
	/** The program is watching. */
	ready: [];
	"key-down": [hotkey: HotkeyString];
	"key-up": [hotkey: HotkeyString];
	/** The program may not read the keyboard. */
	"permission-denied": [];
	/** The program isn't there. */
	unavailable: [error: Error];
	/** At most once for each start. */
	error: [error: Error];
}
interface ListenerProgram {
	system: "Windows" | "Linux";
	/** Nothing runs on another platform. */
	isSupported: boolean;
	fileNames: string[];
}

/** Watches one hotkey with a program that hears its press and its release. */
export abstract class KeyListenerManager extends EventEmitter<KeyListenerEvents> {
	/**
	 * Keeps its value when the program ends by itself, so start() looks at `process` as well
	 * before it takes the key as watched.
	 */
	protected currentKey: HotkeyString | null = null;
	/**
	 * stop() resets this without emitting "key-up"; only an end that _ended() sees supplies the
	 * missing release.
	 */
	protected isKeyDown = false;
	private process: ListenerProcess | null = null;
	private hasReportedError = false;

	constructor(
		private readonly program: ListenerProgram,
		private readonly folders: AppFolders,
		protected readonly log: Log,
	) {
		super();
		this.on("error", () => {}); // without a listener this event would end the application
	}

	isAvailable(): boolean {
		return this.resolveListenerBinary() !== null;
	}
	resolveListenerBinary(): string | null {
		return resolveHelperBinary(this.program.fileNames, this.folders);
	}

	start(key: HotkeyString = "`"): void {
		const { system, isSupported } = this.program;
		// A second start with "F8" leaves the running program alone; one with "F9" replaces it.
		if (!isSupported || (this.process && this.currentKey === key)) return;
		this.stop();
		const path = this.resolveListenerBinary();
		if (!path) {
			// The former program is stopped by now, so after this event no key is watched.
			this.emit("unavailable", new Error(`${system} key listener binary not found`));
			return;
		}
		this.hasReportedError = false;
		this.currentKey = key;
		this.process = startListenerProcess(path, [key], {
			// The key is the one this process was started with, whatever `currentKey` holds when
			// the line arrives.
			line: (line) => this.handleOutputLine(line, key),
			complaint: (text) => this.log.debug("Native stderr output", text, "ptt"),
			end: (how) => this._ended(how, key),
		});
	}

	stop(): void {
		if (this.process) this.log.debug("Stopping key listener", this.currentKey, "ptt");
		this.process?.stop();
		this.process = null;
		this.currentKey = null;
		this.isKeyDown = false;
	}

	handleOutputLine(line: string, key: HotkeyString): void {
		if (line === "READY") this.emit("ready");
		else if (line === "KEY_DOWN") {
			this.isKeyDown = true;
			this.emit("key-down", key);
		} else if (line === "KEY_UP") {
			this.isKeyDown = false;
			this.emit("key-up", key);
		} else this.log.debug("Unknown output of the key listener", line, "ptt");
	}

	reportError(error: Error): void {
		if (this.hasReportedError) return;
		// Set before the program is stopped, so that its end can't be reported as a second error.
		this.hasReportedError = true;
		this.process?.stop();
		this.process = null;
		this.log.warn("Error occurred", errorMessage(error), "ptt");
		this.emit("error", error);
	}

	/**
	 * If F8 is down and the program exits with code 1, listeners get "key-up" for F8 first and
	 * then "error".
	 */
	private _ended(how: ListenerEnd, key: HotkeyString): void {
		this.process = null;
		if (this.isKeyDown) this.handleOutputLine("KEY_UP", key); // nobody else will report the release
		if ("error" in how) this.reportError(how.error);
		else if (how.code !== 0) {
			const { code, signal } = how;
			const { system } = this.program;
			this.reportError(new Error(`${system} key listener exited with code ${code} signal ${signal}`));
		}
	}
}
