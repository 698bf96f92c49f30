/*
 * Runs a macOS helper program and turns the lines it prints into events for the Globe key,
 * modifiers and mouse buttons. start() checks the binary, launches it and passes its lines to
 * _readLine(), which emits the events and notes in `held` what is still down. When the program
 * ends or is stopped, _releaseHeld() emits the up events that are still owed, so a listener isn't
 * left with a key that seems pressed. An exit with code 0 leads to a delayed new start, up to a
 * limit; failures go through reportError(), which stops everything before it emits.
 */
import { EventEmitter } from "node:events";
import { debugLogger } from "#helpers/app/debugLogger.ts";
import {
	type AppFolders,
	makeExecutable,
	resolveHelperBinary,
} from "#helpers/app/processes/helperPrograms.ts";
import { findMachFault, type MachFault } from "#helpers/app/processes/machFile.ts";
import type { HotkeyString } from "#types/hotkeys.ts";
import { isMouseButtonHotkey } from "#utils/hotkeys/hotkeyForms.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { type ListenerEnd, type ListenerProcess, startListenerProcess } from "./listenerProcess.ts";

const MAX_RESTART_ATTEMPTS = 3;
const RESTART_DELAY_MS = 1000;
const RESTART_RESET_MS = 10_000;

interface GlobeKeyEvents {
	"globe-down": [];
	"globe-up": [];
	"right-modifier-down": [name: string];
	"right-modifier-up": [name: string];
	/** "command", "control", "option", "shift" or "fn". */
	"modifier-up": [name: string];
	"mouse-button-down": [name: string];
	"mouse-button-up": [name: string];
	error: [error: Error];
}
/**
 * The text before the colon in a printed line, and the event it becomes. FN_DOWN and FN_UP are
 * handled apart because they carry no name.
 */
const NAMED_EVENTS = {
	RIGHT_MOD_DOWN: "right-modifier-down",
	RIGHT_MOD_UP: "right-modifier-up",
	MODIFIER_UP: "modifier-up",
	MOUSE_BUTTON_DOWN: "mouse-button-down",
	MOUSE_BUTTON_UP: "mouse-button-up",
} as const;

/**
 * Hears what no shortcut of macOS reports: the Globe key, right-hand modifiers alone and the extra mouse buttons.
 * The program that listens ends by itself after sleep and is then started again.
 */
export class GlobeKeyManager extends EventEmitter<GlobeKeyEvents> {
	private process: ListenerProcess | null = null;
	private restart: NodeJS.Timeout | undefined;
	private uptime: NodeJS.Timeout | undefined;
	private restartCount = 0;
	/**
	 * Cleared only when start() has passed its checks, so repeated starts with the same missing
	 * binary report it once.
	 */
	private hasReportedError = false;
	/**
	 * Given to the program as arguments when it starts, so a change takes effect only with a new
	 * process.
	 */
	private suppressedMouseButtons: HotkeyString[] = [];
	/** What was reported as pressed and not let go yet, by the event that reports its end. */
	private readonly held = new Map<string, () => void>();

	constructor(
		private readonly folders: AppFolders,
		private readonly platform: string = process.platform,
		private readonly log: Log = debugLogger,
		private readonly arch: string = process.arch,
	) {
		super();
		this.on("error", () => {}); // without a listener this event would end the application
	}

	start(): void {
		if (this.platform !== "darwin") {
			this.log.debug("Skipped — not macOS", undefined, "hotkey");
			return;
		}
		if (this.process) return;
		// A start by hand takes the place of a restart that is still waiting.
		clearTimeout(this.restart);
		const path = this.resolveListenerBinary();
		// Null means ready to run. The processor check comes first, and makeExecutable() is tried
		// only on a file that passes it.
		const problem = path
			? (this._checkArchMismatch(path) ?? tryToMakeExecutable(path))
			: "macOS Globe listener binary not found. Build the native helpers before packaging.";
		if (!path || problem) {
			this.reportError(new Error(problem ?? ""));
			return;
		}
		this.hasReportedError = false;
		this.process = startListenerProcess(path, this.suppressedMouseButtons, {
			line: (line) => this._readLine(line),
			complaint: (text) => {
				if (text.includes("Failed to create event monitor")) this.reportError(new Error(text));
				else this.log.warn("Non-fatal stderr output", text, "hotkey");
			},
			end: (how) => this._ended(how),
		});
		clearTimeout(this.uptime);
		// A run that ends sooner has this timer cleared in _ended(), so its restart still counts
		// against the limit.
		this.uptime = setTimeout(() => {
			this.restartCount = 0; // each sleep later on has its restarts again
		}, RESTART_RESET_MS);
	}

	stop(): void {
		clearTimeout(this.restart);
		clearTimeout(this.uptime);
		this.process?.stop();
		this.process = null;
		this._releaseHeld();
	}

	/** These buttons reach no other program. */
	setSuppressedMouseButtons(buttons: readonly HotkeyString[] = []): void {
		// Keeps only mouse buttons and drops a name that comes again in other letter case; the
		// first spelling stays.
		const wanted = buttons.filter(
			(button, index) =>
				isMouseButtonHotkey(button) &&
				buttons.findIndex((other) => other.toLowerCase() === button.toLowerCase()) === index,
		);
		// Order counts: the same buttons in another order give a different joined text and restart
		// the program.
		if (wanted.join() === this.suppressedMouseButtons.join()) return;
		this.suppressedMouseButtons = wanted;
		if (!this.process) return;
		this.stop();
		this.start();
	}

	/** One failure is told between two starts; the program is ended with it. */
	reportError(error: Error): void {
		if (this.hasReportedError) return;
		this.hasReportedError = true;
		// This also cancels a waiting restart and emits the up events, so listeners hear of the
		// releases before the error.
		this.stop();
		this.log.error("GlobeKeyManager error", error.message, "hotkey");
		this.emit("error", error);
	}

	resolveListenerBinary(): string | null {
		return resolveHelperBinary(["macos-globe-listener"], this.folders);
	}

	/** Why the program can't run on this processor. A file that can't be examined is given a try. */
	private _checkArchMismatch(path: string): string | null {
		let fault: MachFault | null;
		try {
			fault = findMachFault(path, this.arch);
		} catch (error) {
			this.log.warn("The Globe listener can't be examined", errorMessage(error), "hotkey");
			return null;
		}
		if (!fault) return null;
		if ("magic" in fault)
			return `Globe listener binary is not a valid 64-bit Mach-O file (magic: ${fault.magic})`;
		return (
			`Globe listener binary architecture mismatch: binary is ${fault.builtFor}, but this Mac requires ${this.arch}. ` +
			"The app may have been built incorrectly. Reinstall it, or build the helper for this processor."
		);
	}

	private _readLine(line: string): void {
		if (line === "FN_DOWN") {
			// Noted before the event goes out, so that a handler that calls stop() still gets its
			// globe-up.
			this.held.set("FN", () => this.emit("globe-up"));
			this.emit("globe-down");
		}
		if (line === "FN_UP") {
			this.held.delete("FN");
			this.emit("globe-up");
		}
		// "MODIFIER_UP: Shift" gives the prefix "MODIFIER_UP" and the name "Shift", which is
		// emitted as "shift". Further colons stay in the name. A line without a colon, such as
		// FN_DOWN, has an empty name and goes no further.
		const [prefix = "", ...rest] = line.split(":");
		const name = rest.join(":").trim();
		if (!name || !Object.hasOwn(NAMED_EVENTS, prefix)) return;
		const event = NAMED_EVENTS[prefix as keyof typeof NAMED_EVENTS];
		if (event === "right-modifier-down") this.held.set(name, () => this.emit("right-modifier-up", name));
		else if (event === "mouse-button-down") this.held.set(name, () => this.emit("mouse-button-up", name));
		else this.held.delete(name);
		this.emit(event, event === "modifier-up" ? name.toLowerCase() : name);
	}

	/** Nobody will report it any more, and a microphone may hang on it. */
	private _releaseHeld(): void {
		// Copied and cleared before the calls, so a handler that calls stop() finds nothing left
		// and no release is emitted twice.
		const releases = [...this.held.values()];
		this.held.clear();
		for (const release of releases) release();
	}

	private _ended(how: ListenerEnd): void {
		this.process = null;
		this._releaseHeld();
		clearTimeout(this.uptime);
		if ("error" in how) return this.reportError(how.error);
		const { code, signal } = how;
		// These two signals count as a wish to end the program: no restart and no error. With
		// another signal, a code of null is not 0 either and is reported.
		if (signal === "SIGINT" || signal === "SIGTERM") return;
		if (code !== 0)
			return this.reportError(new Error(`Globe key listener exited with code ${code} signal ${signal}`));
		// With exits in quick succession the count goes 1, 2, 3, each time with a new start a
		// second later. The fourth exit finds 3 < 3 false and ends in the error below.
		if (this.restartCount < MAX_RESTART_ATTEMPTS) {
			this.restartCount += 1;
			const attempt = `${this.restartCount}/${MAX_RESTART_ATTEMPTS}`;
			this.log.warn(`Unexpected exit (code 0), restarting (attempt ${attempt})`, undefined, "hotkey");
			this.restart = setTimeout(() => this.start(), RESTART_DELAY_MS);
			return;
		}
		this.log.error("GlobeKeyManager exhausted restart attempts", { attempts: this.restartCount }, "hotkey");
		const given = `Globe key listener keeps exiting unexpectedly (${MAX_RESTART_ATTEMPTS} restarts failed).`;
		this.reportError(new Error(`${given} Try restarting Corvalen.`));
	}
}

/**
 * Hands the failure back as text instead of throwing, so that start() can treat it like a wrong
 * processor.
 */
function tryToMakeExecutable(path: string): string | null {
	try {
		makeExecutable(path);
		return null;
	} catch {
		return `macOS Globe listener is not executable and chmod failed: ${path}`;
	}
}
