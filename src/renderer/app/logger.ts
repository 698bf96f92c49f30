import { LOG_LEVELS, type LogEntry, type LogLevel, parseLogLevel } from "#utils/app/logLevel.ts";
import type { Log } from "#utils/lib/log.ts";
import { bridge } from "./bridge.ts";

/* oxlint-disable no-console -- the one place where a window's entries may reach its own console */
const consoleOf: Partial<Record<LogLevel, (...args: unknown[]) => void>> = {
	warn: (...args) => console.warn(...args),
	error: (...args) => console.error(...args),
	fatal: (...args) => console.error(...args),
};
const writeToConsole = ({ level, scope, message, meta }: LogEntry & { level: LogLevel }): void => {
	const write = consoleOf[level] ?? ((...args: unknown[]) => console.log(...args));
	const text = `[${level.toUpperCase()}]${scope ? `[${scope}]` : ""} ${message}`;
	if (meta === undefined) write(text);
	else write(text, meta);
};
/* oxlint-enable no-console */

type LogBridge = Pick<typeof bridge, "getLogLevel" | "log">;

/** Entries go to the main process's log; nobody waits for them, and logging never fails its caller. */
export function createLogger(bridge: LogBridge): Log & Record<"fatal", Log["error"]> {
	let level: Promise<LogLevel> | null = null;
	const askLevel = async (): Promise<LogLevel> => {
		try {
			return parseLogLevel(await bridge.getLogLevel()) ?? "info";
		} catch {
			return "info";
		}
	};
	const send = async (entry: LogEntry & { level: LogLevel }): Promise<void> => {
		level ??= askLevel();
		if (LOG_LEVELS[entry.level] < LOG_LEVELS[await level]) return;
		try {
			await bridge.log({ ...entry, source: "renderer" });
		} catch {
			writeToConsole(entry);
		}
	};
	const at = (name: LogLevel) => (message: string, meta?: unknown, scope?: string) =>
		void send({ level: name, message: String(message), meta: plain(meta), scope });
	return {
		trace: at("trace"),
		debug: at("debug"),
		info: at("info"),
		warn: at("warn"),
		error: at("error"),
		fatal: at("fatal"),
	};
}

/** An error would reach the main process as an empty record. */
const plain = (meta: unknown): unknown =>
	meta instanceof Error ? { message: meta.message, stack: meta.stack } : meta;

export const logger = createLogger(bridge);
