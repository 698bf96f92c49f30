import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { isProductionChannel } from "#helpers/app/appChannel.ts";
import type { DebugLogger } from "#helpers/app/debugLogger.ts";
import type { Result } from "#types/result.ts";
import { errorMessage } from "#utils/lib/errorMessage.ts";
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
	try {
		const path = join(dataPath, ".env");
		replaceFile(path, setLogLevelLine(existsSync(path) ? readFileSync(path, "utf8") : "", enabled));
	} catch (error) {
		logger.error("Failed to set debug logging:", error);
		return { success: false, error: errorMessage(error) };
	}
	env.CORVALEN_LOG_LEVEL = enabled ? "debug" : "info";
	logger.refreshLogLevel();
	return { success: true, enabled: logger.isEnabled(), logPath: logger.getLogPath() };
}
