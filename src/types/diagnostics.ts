/** What windows and the main process tell each other about the log, and about what pasting needs. */
export type LogLevel = "trace" | "debug" | "info" | "warn" | "error" | "fatal";
/** An entry that a window forwards to the main log. */
export interface LogEntry {
	/** A name that is no level counts as info. */
	level: string;
	message: string;
	meta?: unknown;
	scope?: string;
	source?: string;
}
export interface DebugState {
	enabled: boolean;
	logPath: string | null;
	logLevel: string;
}

export type YdotoolStatus = Record<
	| "isLinux"
	| "isWayland"
	| "hasYdotool"
	| "hasYdotoold"
	| "daemonRunning"
	| "hasService"
	| "hasUinput"
	| "hasUdevRule"
	| "hasGroup"
	| "isNixOS"
	| "allGood"
	| "isKde"
	| "hasXclip"
	| "hasXsel",
	boolean
>;
