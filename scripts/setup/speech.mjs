// What speech needs, prepared beside the running application, which fetches the model itself. Its state is part of the
// record `SpeechSetup` of src/types/speechReadiness.ts.
import { spawn } from "node:child_process";
import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { ENGINE, FFMPEG, HELPERS, missingPackages } from "./debian.mjs";
import { areHelpersThere } from "./helpers.mjs";
import { languageEngine } from "./languageEngine.mjs";
import { speechEngine } from "./speechEngine.mjs";
import { read, root } from "./tools.mjs";

/** Of the engines one after the other writes, each its own part. */
export function writeState(file, change) {
	mkdirSync(dirname(file), { recursive: true });
	const next = `${file}.${process.pid}`;
	writeFileSync(next, JSON.stringify({ ...JSON.parse(read(file) || "{}"), ...change }));
	renameSync(next, file);
}

/** Debian packages that are still to be installed. Nobody needs a compiler for what is compiled. */
export const packagesForSpeech = () =>
	missingPackages({ ...FFMPEG, ...(!speechEngine.isBuilt() && ENGINE), ...(!areHelpersThere() && HELPERS) });

/**
 * Begins with what is missing and returns at once. Whoever quits the application early doesn't lose what has begun:
 * it is another process, of its own group.
 */
export function prepareSpeech() {
	if (process.env.CI) return; // nobody speaks there
	const file = join(root, "dist", `speech-setup-${process.pid}.json`);
	process.env.CORVALEN_SETUP_STATE = file;
	const forget = () => rmSync(file, { force: true });
	forget(); // another process may have had our number
	process.once("exit", forget);
	const stateOf = (engine) => (engine.isThere() ? "ready" : "building");
	const engine = stateOf(speechEngine);
	writeState(file, { engine, language: { engine: stateOf(languageEngine) } }); // built once the application asks for it
	if (engine === "ready" && areHelpersThere() && packagesForSpeech().length === 0) return;
	const program = join(root, "scripts", "setup", "speechProgram.mjs");
	const child = spawn(process.execPath, [program, file], {
		detached: true,
		stdio: ["ignore", "pipe", "ignore"],
	});
	child.stdout.pipe(process.stdout, { end: false }); // a pipe of its own: whoever reads ours needn't wait for its end
	child.stdout.unref();
	child.unref();
}
