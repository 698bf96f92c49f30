import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Whatever tests and their programs leave in the system's folder for such things goes with the test run. */
export default function setup(): () => void {
	const folder = mkdtempSync(join(tmpdir(), "corvalen-"));
	const remove = () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
	process.env.TMPDIR = folder;
	process.once("exit", remove); // also when the run is broken off
	return remove;
}
