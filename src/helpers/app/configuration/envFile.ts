import { readFileSync } from "node:fs";

const HEADER = "# Corvalen Environment Variables";
export const LOG_LEVEL_VARIABLE = "CORVALEN_LOG_LEVEL";
const LOG_LEVEL_LINE = `${LOG_LEVEL_VARIABLE}=`;

/** One `NAME=value` a line, which Unicode's own line signs don't end. Quotes around a value and a comment behind it are dropped; `a#b` stays whole. */
function parseEnvFile(text: string): Map<string, string> {
	const values = new Map<string, string>();
	for (const line of text.split(/\r?\n/)) {
		const [, name, value] = /^\s*([A-Za-z_][\w.-]*)\s*=(.*)$/s.exec(line) ?? [];
		if (name !== undefined && value !== undefined) values.set(name, parseValue(value));
	}
	return values;
}

function parseValue(written: string): string {
	const quoted = /^\s*(["'])(.*)\1\s*(?:\s#.*)?$/s.exec(written);
	return quoted?.[2] ?? written.replace(/\s+#.*$/s, "").trim();
}

/** A line break would start an assignment of its own, and this file overrules the environment at the next start. */
export const canBeWritten = (value: string): boolean => !/[\r\n\0]/.test(value);

/** Values stand as they are; only one that would be read back differently gets quotes. */
export function formatEnvFile(values: Iterable<readonly [string, string]>): string {
	const lines = Array.from(
		values,
		([name, value]) => `${name}=${parseValue(value) === value ? value : `"${value}"`}\n`,
	);
	return `${HEADER}\n${lines.join("")}`;
}

/** A file that can't be read is passed over: the application starts without it. */
export function readEnvFile(path: string): Map<string, string> {
	try {
		return parseEnvFile(readFileSync(path, "utf8"));
	} catch {
		return new Map();
	}
}

export function loadEnvFile(path: string, env: NodeJS.ProcessEnv, options: { overrides: boolean }): void {
	for (const [name, value] of readEnvFile(path)) {
		if (options.overrides || env[name] === undefined) env[name] = value;
	}
}

/** The text with the level line of the debug switch set; without such a line, switching off changes nothing. */
export function setLogLevelLine(text: string, isDebug: boolean): string {
	const lines = text.split("\n");
	const index = lines.findIndex((line) => line.trim().startsWith(LOG_LEVEL_LINE));
	if (index >= 0) lines[index] = LOG_LEVEL_LINE + (isDebug ? "debug" : "info");
	else if (isDebug) {
		if (lines.at(-1) !== "") lines.push("");
		lines.push("# Debug logging setting", `${LOG_LEVEL_LINE}debug`);
	}
	return lines.join("\n");
}
