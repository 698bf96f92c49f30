/*
 * Rewrites the level line in the data folder's `.env`, then brings the running logger into line
 * and reports the state it really has.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { isProductionChannel } from "#helpers/app/appChannel.ts";
import type { DebugLogger } from "#helpers/app/debugLogger.ts";
import type { Result } from "#types/result.ts";
import { attempt } from "#utils/lib/attempt.ts";
import { setLogLevelLine } from "./envFile.ts";
import { replaceFile } from "./replaceFile.ts";

/** Turns debug logging on or off, now and for the next start. A level on the command line still wins. */
export function setDebugLogging(
	enabled: boolean,
	dataPath: string,
	logger: Pick<DebugLogger, "refreshLogLevel" | "isEnabled" | "getLogPath" | "error">,
	env: NodeJS.ProcessEnv = process.env,
): Result<{ enabled: boolean; logPath: string | null }> {
	if (enabled && isProductionChannel(env)) {
		return { success: false, error: "Debug logging is unavailable in production builds." };
	}
	return attempt(logger, "Failed to set debug logging", () => {
		const path = join(dataPath, ".env");
		replaceFile(path, setLogLevelLine(existsSync(path) ? readFileSync(path, "utf8") : "", enabled));
		// Comes after the file is replaced, so a failed write leaves the running level alone, and
		// before the refresh, so the logger finds the new level.
		env.CORVALEN_LOG_LEVEL = enabled ? "debug" : "info";
		logger.refreshLogLevel();
		return { success: true as const, enabled: logger.isEnabled(), logPath: logger.getLogPath() };
	});
}
