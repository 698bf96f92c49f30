// speechProgram.mjs FILE: installs and builds what speech needs, and keeps its state in FILE. Started by
// prepareSpeech.
import { constants, setPriority } from "node:os";
import { setTimeout as pause } from "node:timers/promises";
import {
	canInstall,
	cureFor,
	ENGINE,
	FFMPEG,
	forWindow,
	HELPERS,
	installPackages,
	missingPackages,
} from "./debian.mjs";
import { areSourcesThere, buildEngine, ensureEngine, isEngineBuilt } from "./engine.mjs";
import { areHelpersThere, ensureHelpers } from "./helpers.mjs";
import { packagesForSpeech, writeState } from "./speech.mjs";
import { say } from "./tools.mjs";

const POLL_MS = 500;

const [file] = process.argv.slice(2);
const starter = process.ppid;
const isStarterThere = () => process.ppid === starter;
process.stdout.on("error", () => {}); // nobody reads it any more
setPriority(constants.priority.PRIORITY_LOW);

/** The application shows it, and says it in the terminal. */
const report = (engine, problem) => isStarterThere() && writeState(file, { engine, problem });

async function demand(wanted) {
	const isMissing = () => missingPackages(wanted).length > 0;
	// What the window waits for is installed first, and may bring these too.
	while (isMissing() && isStarterThere() && missingPackages(forWindow()).length > 0) await pause(POLL_MS);
	const tellHow = () => {
		throw new Error(`It needs more programs: ${cureFor(packagesForSpeech())}`);
	};
	if (!isMissing()) return;
	if (canInstall()) await installPackages(wanted).catch(tellHow);
	else tellHow();
}

async function prepareHelpers() {
	if (!areHelpersThere()) await demand(HELPERS);
	ensureHelpers(say);
}

async function prepareEngine() {
	// The application looks for it when the engine is there.
	const hasFfmpeg = demand(FFMPEG).catch(() => {});
	if (!isEngineBuilt()) {
		await demand(ENGINE);
		while (!areSourcesThere()) {
			if (!isStarterThere()) throw new Error("The packages were not installed.");
			await pause(POLL_MS);
		}
		await buildEngine();
	}
	await hasFfmpeg;
	await ensureEngine();
}

await Promise.all([
	prepareEngine().then(
		() => report("ready"),
		({ message }) => report("failed", message),
	),
	prepareHelpers().catch(({ message }) => say(`Pasting works better with our own helper. ${message}`)),
]);
