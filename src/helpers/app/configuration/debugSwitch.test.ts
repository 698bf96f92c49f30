/*
 * Flips the debug switch against a real `.env` file in a temporary folder and checks the answer,
 * the file's text and the log folder. Each flip gets a new logger and environment, so only the
 * files in `dataPath` carry over from one flip to the next within a test.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { DebugLogger } from "#helpers/app/debugLogger.ts";
import { temporaryFolder } from "#testing/temporaryFolder.ts";
import { setDebugLogging } from "./debugSwitch.ts";

const quiet = { log: () => {}, warn: () => {}, error: () => {} };
let dataPath: string;
beforeEach(() => {
	dataPath = temporaryFolder();
});
function flip(enabled: boolean, { channel = "staging", argv = [] as string[] } = {}) {
	const env: NodeJS.ProcessEnv = { CORVALEN_CHANNEL: channel };
	const logger = new DebugLogger(argv, env, quiet);
	const host = { isReady: () => true, appPath: "", resourcesPath: null, shellVersion: "1", dataPath };
	logger.attachShell(host);
	return setDebugLogging(enabled, dataPath, logger, env);
}

// Columns: the file before, the switch, the file after. An empty text splits into one empty line,
// so no separator is added and the result starts with a single line break; `A=1` without an end
// first gets a blank line.
test.each([
	["no file", null, true, "\n# Debug logging setting\nCORVALEN_LOG_LEVEL=debug"],
	["a last line without an end", "A=1", true, "A=1\n\n# Debug logging setting\nCORVALEN_LOG_LEVEL=debug"],
	["a level line", "  CORVALEN_LOG_LEVEL=info\nA=1\n", true, "CORVALEN_LOG_LEVEL=debug\nA=1\n"],
	["a level line to lower", "CORVALEN_LOG_LEVEL=debug", false, "CORVALEN_LOG_LEVEL=info"],
	["nothing to switch off", "A=1\n", false, "A=1\n"],
])("the next start finds the choice in the .env file: %s", (_case, before, enabled, after) => {
	if (before !== null) writeFileSync(join(dataPath, ".env"), before);
	expect(flip(enabled)).toMatchObject({ success: true, enabled });
	expect(existsSync(join(dataPath, "logs"))).toBe(enabled);
	expect(readFileSync(join(dataPath, ".env"), "utf8")).toBe(after);
});

test("production refuses to switch on, a level on the command line stays, a failure changes nothing", () => {
	expect(flip(true, { channel: "production" })).toEqual({
		success: false,
		error: "Debug logging is unavailable in production builds.",
	});
	expect(existsSync(join(dataPath, ".env"))).toBe(false);
	expect(flip(false, { channel: "production" })).toMatchObject({ success: true });
	// The save succeeds, yet the answer reports the logger's real state, which the argument holds
	// at `warn`.
	expect(flip(true, { argv: ["--log-level=warn"] })).toMatchObject({ success: true, enabled: false });
	// A folder under the temporary name makes replacing `.env` fail.
	mkdirSync(join(dataPath, ".env.tmp"));
	expect(flip(true)).toMatchObject({ success: false });
});
