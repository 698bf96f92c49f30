// speechProgram.mjs FILE: installs, builds and fetches what speech needs, and keeps its state in FILE. Started by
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
import { fetchModel, isModelThere, isNetworkFault, model, receivedOf } from "./model.mjs";
import { currentState, packagesForSpeech, writeState } from "./speech.mjs";
import { alone, say, timed } from "./tools.mjs";

const POLL_MS = 500;
const OFFLINE_MS = 30_000;

const [file] = process.argv.slice(2);
const starter = process.ppid;
const isStarterThere = () => process.ppid === starter;
process.stdout.on("error", () => {}); // nobody reads it any more
setPriority(constants.priority.PRIORITY_LOW);

const state = currentState();
const problems = {};
/** The application shows it, and says it in the terminal. */
function report(part, value, problem) {
	problems[part] = problem;
	Object.assign(state, { [part]: value, problem: problems.engine ?? problems.model });
	if (isStarterThere()) writeState(file, state);
}
/** What one part lacks doesn't keep the others waiting. */
const attempt = (part, work) =>
	work().then(
		() => report(part, "ready"),
		({ message }) => report(part, "failed", message),
	);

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

async function prepareModel() {
	const watch = setInterval(() => {
		const received = receivedOf(model.target);
		if (received <= state.received) return;
		state.received = received;
		report("model", "fetching");
	}, POLL_MS);
	const fetching = () => timed("Fetched the speech model", fetchUntilThere);
	await alone(`${model.target}.lock`, isModelThere, fetching).finally(() => clearInterval(watch));
}

async function fetchUntilThere() {
	for (;;) {
		const before = receivedOf(model.target);
		try {
			return await fetchModel(model);
		} catch (error) {
			if (!isNetworkFault(error) || !isStarterThere()) throw error;
		}
		if (receivedOf(model.target) === before) {
			report("model", "offline");
			const end = Date.now() + OFFLINE_MS;
			while (isStarterThere() && Date.now() < end) await pause(POLL_MS);
		}
		await pause(POLL_MS);
	}
}

await Promise.all([
	attempt("model", prepareModel),
	attempt("engine", prepareEngine),
	prepareHelpers().catch(({ message }) => say(`Pasting works better with our own helper. ${message}`)),
]);
