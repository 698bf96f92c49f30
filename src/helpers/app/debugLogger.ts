import { appendFileSync, mkdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { withoutRefusals } from "#shell/messages/serverReplies.ts";
import type { ShellApp } from "#types/shell.ts";
import {
	LOG_LEVELS,
	type LogEntry,
	type LogLevel,
	parseLogLevel,
	resolveLogLevel,
} from "#utils/app/logLevel.ts";
import { errorCode } from "#utils/lib/errorMessage.ts";
import type { Log } from "#utils/lib/log.ts";
import { isProductionChannel } from "./appChannel.ts";
import { terminal } from "./terminal.ts";

type LogHost = Pick<ShellApp, "isReady" | "dataPath" | "appPath" | "resourcesPath" | "shellVersion">;

/**
 * The one log of the main process; windows forward their entries to it.
 * Below info, entries also go to a file, which users send to others: no level gets keys, dictated words or notes.
 */
export class DebugLogger implements Log {
	private level: LogLevel;
	private host: LogHost | null = null;
	/** A file is wanted, but the data folder isn't known yet. */
	private isFilePending: boolean;
	private path: string | null = null;

	constructor(
		private readonly argv: readonly string[] = process.argv,
		private readonly env: NodeJS.ProcessEnv = process.env,
		private readonly output: typeof terminal = terminal,
		private readonly now: () => Date = () => new Date(),
	) {
		this.level = this.resolveLogLevel();
		this.isFilePending = this.isEnabled();
	}

	/** The log file lies in the data folder, which only the shell knows. */
	attachShell(host: LogHost): void {
		this.host = host;
	}

	trace(message: string, meta?: unknown, scope?: string, source?: string): void {
		this.write("trace", message, meta, scope, source);
	}
	debug(message: string, meta?: unknown, scope?: string, source?: string): void {
		this.write("debug", message, meta, scope, source);
	}
	info(message: string, meta?: unknown, scope?: string, source?: string): void {
		this.write("info", message, meta, scope, source);
	}
	warn(message: string, meta?: unknown, scope?: string, source?: string): void {
		this.write("warn", message, meta, scope, source);
	}
	/** Takes anything, like the console: a text, an error, a record with details. */
	error(...values: unknown[]): void {
		this.write("error", `ERROR: ${this.formatArgs(values)}`);
	}

	/** An entry of a window, unchecked as it came. */
	logEntry(entry: Partial<LogEntry> | null | undefined): void {
		if (typeof entry !== "object" || entry === null) return;
		this.write(
			parseLogLevel(entry.level) ?? "info",
			String(entry.message ?? ""),
			entry.meta,
			entry.scope ? String(entry.scope) : undefined,
			entry.source ? String(entry.source) : "renderer",
		);
	}

	getLevel(): LogLevel {
		return this.level;
	}
	/** Whether debug logging is on. */
	isEnabled(): boolean {
		return LOG_LEVELS[this.level] <= LOG_LEVELS.debug;
	}
	shouldLog(level: string): boolean {
		return LOG_LEVELS[parseLogLevel(level) ?? "info"] >= LOG_LEVELS[this.level];
	}
	getLogPath(): string | null {
		return this.path;
	}

	resolveLogLevel(): LogLevel {
		return resolveLogLevel(this.argv, this.env, isProductionChannel(this.env));
	}
	/** The configuration files may have named another level since. A file once open stays open. */
	refreshLogLevel(): void {
		const level = this.resolveLogLevel();
		if (level === this.level) return;
		this.level = level;
		if (this.isEnabled()) {
			this.isFilePending = true;
			this.ensureFileLogging();
		}
	}

	ensureFileLogging(): void {
		if (!this.isFilePending || this.path || !this.host?.isReady()) return;
		this.isFilePending = false;
		const { dataPath, appPath, resourcesPath, shellVersion } = this.host;
		this.path = join(dataPath, "logs", `debug-${this.now().toISOString().replaceAll(/[:.]/g, "-")}.log`);
		this.debug("Debug logging enabled", { logFile: this.path });
		this.info("System Info", {
			platform: process.platform,
			nodeVersion: process.version,
			shellVersion,
			appPath,
			dataPath,
			resourcesPath,
			isDevelopment: this.env.NODE_ENV === "development",
		});
	}

	write(level: string, title: string, details?: unknown, scope?: string, source?: string): void {
		if (!this.shouldLog(level)) return;
		const message = withoutRefusals(title);
		const meta = withoutRefusals(details);
		this.ensureFileLogging();
		const known = parseLogLevel(level) ?? "info";
		const tags = `[${known.toUpperCase()}]${scope ? `[${scope}]` : ""}${source ? `[${source}]` : ""}`;
		const stream = known === "error" || known === "fatal" ? "error" : known === "warn" ? "warn" : "log";
		this.output[stream](`${tags} ${message}`, ...(meta === undefined ? [] : [meta]));
		const more = this.formatMeta(meta);
		this._append(`[${this.now().toISOString()}] ${tags} ${message}${more && ` ${more}`}\n`);
	}

	formatMeta(meta: unknown): string {
		if (meta === undefined) return "";
		if (typeof meta === "string") return meta;
		const plainForm = () => String(meta as string);
		try {
			return JSON.stringify(this.serializeValue(meta), null, 2) ?? plainForm();
		} catch {
			return plainForm(); // a record that contains itself
		}
	}
	formatArgs(values: readonly unknown[]): string {
		return values
			.map((value) => (typeof value === "object" && value !== null ? this.formatMeta(value) : String(value)))
			.join(" ");
	}
	/** JSON would leave nothing of an error: its fields aren't enumerable. */
	serializeValue(value: unknown): unknown {
		if (!(value instanceof Error)) return value;
		const { name, message, stack } = value;
		const code = errorCode(value);
		return Object.assign({ name, message }, code && { code }, stack && { stack }, value);
	}

	/**
	 * Written at once: the lines that matter most are the last ones before a crash. By name, since people empty the folder
	 * before they try again what went wrong.
	 */
	private _append(line: string): void {
		if (!this.path) return;
		try {
			mkdirSync(dirname(this.path), { recursive: true });
			appendFileSync(this.path, line, { mode: 0o600 });
		} catch (error) {
			this.path = null;
			this.output.error("The log file can't be written any more:", error);
		}
	}
}

/** Every module of the main process writes to this one. */
export const debugLogger = new DebugLogger();
