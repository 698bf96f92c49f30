import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Environment } from "#utils/app/releaseChannel.ts";

/** What the build put beside the page of a packaged application: channel, service addresses, public client keys. */
export function readRuntimeEnv(appPath: string): Environment {
	try {
		const values: unknown = JSON.parse(
			readFileSync(join(appPath, "dist", "page", "runtime-env.json"), "utf8"),
		);
		const texts = Object.entries(values ?? {}).filter(([, value]) => typeof value === "string");
		return Object.fromEntries(texts) as Environment;
	} catch {
		return {}; // a run from the sources has none
	}
}
