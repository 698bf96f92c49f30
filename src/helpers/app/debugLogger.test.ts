/*
 * Checks how the level is chosen, when the log file opens, how entries look in it and what happens
 * when it can't be written. Each logger gets its own arguments, environment, output and a clock
 * that stands still, so file names and time stamps can be compared exactly.
 */
import { readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { DebugLogger } from "./debugLogger.ts";

const moment = new Date("2026-01-02T03:04:05.678Z");

function startLogger({ argv = [], env = {} }: { argv?: string[]; env?: NodeJS.ProcessEnv }) {
	const printed: unknown[][] = [];
	// All three streams end in one list, in the order of printing.
	const print = (...values: unknown[]) => void printed.push(values);
	const output = { log: print, warn: print, error: print };
	const logger = new DebugLogger(argv, env, output, () => moment);
	const host = {
		isReady: () => true,
		dataPath: temporaryFolder(),
		appPath: "/app",
		resourcesPath: null,
		shellVersion: "1",
	};
	return { logger, host, printed, text: () => readFileSync(logger.getLogPath() ?? "", "utf8") };
}

// The first source that is present decides, even if its word is no level: "loud" and "foo" give
// info and don't pass the choice on. The cap at info holds for the environment in production, not
// for the command line.
test.each([
	["the command line, also in production", ["--log-level=TRACE"], {}, "trace"],
	["the next argument", ["--log-level", "warn"], {}, "warn"],
	["only the first switch", ["--log-level=loud", "--log-level=debug"], {}, "info"],
	["a last switch without value", ["--log-level"], { LOG_LEVEL: "error" }, "error"],
	["debug from the environment, capped", [], { CORVALEN_LOG_LEVEL: "debug" }, "info"],
	["debug on staging", [], { CORVALEN_LOG_LEVEL: "debug", CORVALEN_CHANNEL: "staging" }, "debug"],
	["a word that names no level", [], { CORVALEN_LOG_LEVEL: "foo", LOG_LEVEL: "error" }, "info"],
])("level: %s", (_case, argv, env, expected) => {
	expect(startLogger({ argv, env }).logger.getLevel()).toBe(expected);
});

test("the file opens once the data folder is known and stays open when the level rises", () => {
	const env: NodeJS.ProcessEnv = { CORVALEN_LOG_LEVEL: "debug", CORVALEN_CHANNEL: "staging" };
	const { logger, host, text } = startLogger({ env });
	// Without a shell there is no data folder, so this line is only printed and never reaches the
	// file.
	logger.debug("too early for the file");
	expect(logger.getLogPath()).toBeNull();
	logger.attachShell(host);
	// attachShell opens nothing itself; this entry does. As it names no source, it is marked as
	// the renderer's.
	logger.logEntry({ level: "WARN", message: "Slow", meta: { ms: 5 }, scope: "notes" });
	expect(readdirSync(join(host.dataPath, "logs"))).toEqual(["debug-2026-01-02T03-04-05-678Z.log"]);
	expect(text()).toContain('[2026-01-02T03:04:05.678Z] [WARN][notes][renderer] Slow {\n  "ms": 5\n}\n');
	// The logger holds this very object, so refreshLogLevel sees the change.
	env.CORVALEN_LOG_LEVEL = "info";
	logger.refreshLogLevel();
	logger.debug("hidden");
	// Only undefined counts as no details; null is written out.
	logger.info("still written", null);
	expect(text()).toMatch(/still written null\n$/);
	expect(text()).not.toContain("hidden");
	// The folder is made again before each line, so logging survives its removal.
	rmSync(join(host.dataPath, "logs"), { recursive: true });
	logger.info("after the folder was emptied");
	expect(text()).toContain("emptied");
});

test("errors are written with name, message and their own fields, whatever they are mixed with", () => {
	const { logger, printed } = startLogger({});
	// A stack differs from machine to machine; without a value it is left out of the record.
	const failure = Object.assign(new Error("no space"), { code: "ENOSPC", path: "/x", stack: undefined });
	logger.error("Saving failed:", failure, 3);
	const record = { name: "Error", message: "no space", code: "ENOSPC", path: "/x" };
	// The record is compared as text, so the order of its fields matters, too.
	expect(printed).toEqual([[`[ERROR] ERROR: Saving failed: ${JSON.stringify(record, null, 2)} 3`]]);
});

test("a full disk ends the log file, says so once and goes on", () => {
	const { logger, host, printed } = startLogger({ argv: ["--log-level=debug"] });
	logger.attachShell(host);
	// The file has to be opened first: a request still pending would open a new one after the
	// failure.
	logger.ensureFileLogging();
	// On Linux each write to this device fails as if the disk were full. Object.assign gets past
	// the private modifier.
	Object.assign(logger, { path: "/dev/full" });
	logger.info("one");
	logger.info("two");
	expect(printed.filter(([text]) => String(text).includes("can't be written"))).toHaveLength(1);
	expect(printed.at(-1)).toEqual(["[INFO] two"]);
});
