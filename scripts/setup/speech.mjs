// What speech needs, prepared beside the running application, which fetches the model itself. Its state is part of the
// record `SpeechSetup` of src/types/speechReadiness.ts.
import { spawn } from "node:child_process";
import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { ENGINE, FFMPEG, HELPERS, missingPackages } from "./debian.mjs";
import { isEngineBuilt, isEngineThere } from "./engine.mjs";
import { areHelpersThere } from "./helpers.mjs";
import { root } from "./tools.mjs";

export function writeState(file, state) {
	mkdirSync(dirname(file), { recursive: true });
	const next = `${file}.${process.pid}`;
	writeFileSync(next, JSON.stringify(state));
	renameSync(next, file);
}

export const currentState = () => ({ engine: isEngineThere() ? "ready" : "building" });

/** Debian packages that are still to be installed. Nobody needs a compiler for what is compiled. */
export const packagesForSpeech = () =>
	missingPackages({ ...FFMPEG, ...(!isEngineBuilt() && ENGINE), ...(!areHelpersThere() && HELPERS) });

/**
 * Begins with what is missing and returns at once. Whoever quits the application early doesn't lose what has begun:
 * it is another process, of its own group.
 */
export function prepareSpeech() {
	if (process.env.CI) return; // nobody speaks there
	const file = join(root, "dist", `speech-setup-${process.pid}.json`);
	process.env.CORVALEN_SETUP_STATE = file;
	process.once("exit", () => rmSync(file, { force: true }));
	const state = currentState();
	writeState(file, state);
	if (state.engine === "ready" && areHelpersThere() && packagesForSpeech().length === 0) return;
	const program = join(root, "scripts", "setup", "speechProgram.mjs");
	const child = spawn(process.execPath, [program, file], {
		detached: true,
		stdio: ["ignore", "pipe", "ignore"],
	});
	child.stdout.pipe(process.stdout, { end: false }); // a pipe of its own: whoever reads ours needn't wait for its end
	child.stdout.unref();
	child.unref();
}
