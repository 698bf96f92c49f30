import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/**
 * Whatever tests and their programs leave in the system's folder for such things goes with the test run: at its very end,
 * since applications are still running at the one that vitest tells of.
 */
export default function setup(): void {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-"));
	process.env.TMPDIR = folder;
	process.once("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
}
