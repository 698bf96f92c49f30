import type { LogLevel } from "#types/diagnostics.ts";

export type { LogEntry, LogLevel } from "#types/diagnostics.ts";

/** From talkative to grave. */
export const LOG_LEVELS: Readonly<Record<LogLevel, number>> = {
	trace: 10,
	debug: 20,
	info: 30,
	warn: 40,
	error: 50,
	fatal: 60,
};

export function parseLogLevel(value: unknown): LogLevel | null {
	const name = typeof value === "string" ? value.toLowerCase() : "";
	return Object.hasOwn(LOG_LEVELS, name) ? (name as LogLevel) : null;
}

/** The level from the command line holds everywhere; one from the environment is capped in production. */
export function resolveLogLevel(
	argv: readonly string[],
	env: Record<string, string | undefined>,
	isProduction: boolean,
): LogLevel {
	const fromCommandLine = parseLogLevel(commandLineLevel(argv));
	if (fromCommandLine) return fromCommandLine;
	const fromEnvironment = parseLogLevel(env.CORVALEN_LOG_LEVEL || env.LOG_LEVEL);
	if (!fromEnvironment) return "info";
	return isProduction && LOG_LEVELS[fromEnvironment] < LOG_LEVELS.info ? "info" : fromEnvironment;
}

/** Only the first occurrence counts, even if it names no level. */
function commandLineLevel(argv: readonly string[]): string | undefined {
	for (const [index, argument] of argv.entries()) {
		if (argument === "--log-level" && argv[index + 1]) return argv[index + 1];
		if (argument.startsWith("--log-level=")) return argument.split("=")[1];
	}
	return undefined;
}
